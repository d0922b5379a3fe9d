/** Builds the script that other websites load, and serves it while one edits. */
import type { Plugin } from 'vite';
import { singleScript } from './single-script.ts';

/** Visitors come with browsers that are some years old. */
const script = () => singleScript('web/visitors/embed/embed.ts', 'es2017');

export const embedScript: Plugin = {
  name: 'embed-script',
  async generateBundle() {
    this.emitFile({ type: 'asset', fileName: 'lc/embed.js', source: await script() });
  },
  configureServer({ middlewares }) {
    middlewares.use((request, answer, next) => {
      const path = request.url ?? '';
      if (path === '/lc/embed') {
        answer.setHeader('content-type', 'text/javascript');
        script().then((text) => answer.end(text), next);
        return;
      }
      if (path.startsWith('/lc/')) request.url = '/visitors.html';
      next();
    });
  },
};
