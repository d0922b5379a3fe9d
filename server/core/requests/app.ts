import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import { type Context, Hono } from 'hono';
import { compress } from 'hono/compress';
import { pagePolicy } from '#shared/page-policy.ts';
import { joinPaths, tvPath } from '#shared/vocabulary/boards.ts';
import { presentationPaths } from '#shared/vocabulary/presentations.ts';
import type { Domain } from '../domain.ts';
import { LARGE_ANSWER } from '../routes.ts';
import { rememberBody } from './bodies.ts';
import { rememberCaller } from './callers.ts';
import { holdersOfApp } from './holders.ts';
import { pageSources } from './page-sources.ts';
import { isFromPhone, letPhonesRead } from './phone-pages.ts';

/** What the web server knows of where a request comes from. */
type Connection = { incoming?: { socket: { remoteAddress?: string } } };

/** What other websites load to show a chat bubble. */
const EMBED_SCRIPT = '/lc/embed';

/** The names of built files hold their content's hash. Websites load the script with each of their pages. */
function keptFor(path: string): string {
  if (path.startsWith('/assets/')) return 'max-age=31536000, immutable';
  return path === EMBED_SCRIPT ? 'max-age=3600' : 'no-cache';
}

/** Everything the server answers: the areas' routes, and the built web application for all other paths. */
export function createApp(domains: readonly Domain[], pages: string) {
  const app = new Hono<{ Bindings: Connection | undefined; Variables: { holders?: readonly string[] } }>();
  app.use((c, next) => (isFromPhone(c.req.raw) ? letPhonesRead(c, next) : next()));
  // Files and streams of events go as they are.
  app.use('/api/*', compress({ threshold: LARGE_ANSWER, contentTypeFilter: /^application\/json/ }));
  for (const { method, path, answer } of domains.flatMap(({ routes = [] }) => routes)) {
    app.on(method, path, (c) => {
      rememberCaller(c.req.raw, c.env?.incoming?.socket.remoteAddress);
      rememberBody(c.req.raw, c.env?.incoming);
      return answer(c.req.raw, c.req.param() as Record<string, string>);
    });
  }
  // The desktop app, which has the pages itself, asks before it shows them.
  app.get('/api/page-sources', (c) => c.json(pageSources()));
  app.all('/api/*', (c) =>
    c.json({ error: { code: 'not_found', message: 'There is nothing at this address.', details: [] } }, 404),
  );

  app.use(compress());
  app.use(async (c, next) => {
    await next();
    const holders = c.get('holders') ?? holdersOfApp();
    c.header('content-security-policy', pagePolicy(pageSources(), holders));
    c.header('x-content-type-options', 'nosniff');
    c.header('referrer-policy', 'same-origin');
    if (c.res.ok) c.header('cache-control', keptFor(c.req.path));
  });
  // Browsers run no script whose type they are not told, and this one has no ending.
  app.get(EMBED_SCRIPT, serveStatic({ root: pages, path: `${EMBED_SCRIPT}.js`, precompressed: true }));
  app.get('*', serveStatic({ root: pages, precompressed: true }));
  const startWith = (name: string) => (c: Context) => {
    const start = join(pages, name);
    if (/\.\w+$/.test(c.req.path) || !existsSync(start)) return c.text('Not found', 404);
    return c.html(readFileSync(start, 'utf8'));
  };
  for (const path of [...joinPaths, tvPath, ...Object.values(presentationPaths)])
    app.get(path, startWith('join.html'));
  for (const { path, file, holders } of domains.flatMap(({ pages = [] }) => pages)) {
    const start = startWith(file);
    app.get(path, (c) => {
      c.set('holders', holders(c.req.param() as Record<string, string>));
      return start(c);
    });
  }
  // A path without a file of its own is a place inside the application.
  app.get('*', startWith('index.html'));
  return app;
}
