/**
 * The first page of the phone app, which takes all others from `dist/www` along: it begins without the server, and says
 * itself what it may load, since no server does.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import type { Plugin, Rolldown } from 'vite';
import { pagePolicy } from '../packages/varno-shared/src/page-policy.ts';
import { PUBLIC_SERVER } from '../packages/varno-shared/src/vocabulary/public-server.ts';

/** GIFs and the media of calls come from where the server's settings say, which the app does not know beforehand. */
function policyFor(server: string): string {
  const connect = [server, 'https:', 'wss:'];
  const policy = pagePolicy({ connect, media: [server], pictures: [server], frames: [server] });
  // Only a server can say that.
  return policy.replace(/; frame-ancestors .*$/, '');
}

/** What only phones load before anything is drawn; found out one after the other it would take several rounds. */
function phoneChunks(files: Rolldown.OutputBundle): string[] {
  const chunks = Object.values(files).filter((file) => file.type === 'chunk');
  const wanted = chunks
    .filter(({ moduleIds }) =>
      moduleIds.some((id) => /web\/shell\/phone\/boot\.ts$|secure-storage\/dist\/esm\/native\.js$/.test(id)),
    )
    .map(({ fileName }) => fileName);
  const found = new Set(wanted);
  // A set also goes through what is added meanwhile.
  for (const name of found) {
    const file = files[name];
    if (file?.type === 'chunk') file.imports.forEach((each) => found.add(each));
  }
  return [...found];
}

export function phonePage(): Plugin {
  let server = PUBLIC_SERVER;
  return {
    name: 'phone-page',
    apply: 'build',
    configResolved: ({ env }) => {
      server = String(env.VITE_SERVER_URL || PUBLIC_SERVER).replace(/\/+$/, '');
    },
    async writeBundle(_, files) {
      const page = files['index.html'];
      if (page?.type !== 'asset') return;
      const policy = `<meta http-equiv="Content-Security-Policy" content="${policyFor(server)}" />`;
      const source = String(page.source);
      const preloads = phoneChunks(files)
        .filter((name) => !source.includes(name))
        .map((name) => `  <link rel="modulepreload" crossorigin href="/${name}">\n  `);
      const text = source
        .replace(/\n\s*<!--.*?-->/gs, '')
        .replace(/\n\s*<link\s+rel="preload".*?\/>/gs, '')
        .replace('<head>', `<head>\n    ${policy}`)
        .replace('</head>', `${preloads.join('')}</head>`);
      await mkdir('dist/phone', { recursive: true });
      await writeFile('dist/phone/index.html', text);
    },
  };
}
