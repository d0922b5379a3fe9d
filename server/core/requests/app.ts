import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import { type Context, Hono } from 'hono';
import { compress } from 'hono/compress';
import { pagePolicy } from '#shared/page-policy.ts';
import { joinPaths, tvPath } from '#shared/vocabulary/boards.ts';
import type { Domain } from '../domain.ts';
import { settings } from '../settings.ts';
import { rememberCaller } from './callers.ts';
import { pageSources } from './page-sources.ts';

/** What the web server knows of where a request comes from. */
type Connection = { incoming?: { socket: { remoteAddress?: string } } };

/** Smaller ones fit into a few packets anyway. */
const LARGE_ANSWER = 8 * 1024;

/** Everything the server answers: the areas' routes, and the built web application for all other paths. */
export function createApp(domains: readonly Domain[], pages: string) {
  const app = new Hono<{ Bindings: Connection | undefined }>();
  // Files and streams of events go as they are.
  app.use('/api/*', compress({ threshold: LARGE_ANSWER, contentTypeFilter: /^application\/json/ }));
  for (const { method, path, answer } of domains.flatMap(({ routes = [] }) => routes)) {
    app.on(method, path, (c) => {
      rememberCaller(c.req.raw, c.env?.incoming?.socket.remoteAddress);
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
    c.header('content-security-policy', pagePolicy(pageSources(), settings.embedAncestors));
    c.header('x-content-type-options', 'nosniff');
    c.header('referrer-policy', 'same-origin');
    // The names of built files hold their content's hash.
    if (c.res.ok)
      c.header(
        'cache-control',
        c.req.path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
      );
  });
  app.get('*', serveStatic({ root: pages, precompressed: true }));
  const startWith = (name: string) => (c: Context) => {
    const start = join(pages, name);
    if (/\.\w+$/.test(c.req.path) || !existsSync(start)) return c.text('Not found', 404);
    return c.html(readFileSync(start, 'utf8'));
  };
  for (const path of [...joinPaths, tvPath]) app.get(path, startWith('join.html'));
  // A path without a file of its own is a place inside the application.
  app.get('*', startWith('index.html'));
  return app;
}
