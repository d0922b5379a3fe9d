/** Builds the browser's push worker and its words, which stand at the root of the web application's files. */
import type { Plugin } from 'vite';
import { SERVER_TABLES } from '../packages/varno-shared/src/i18n-server/tables.ts';
import { singleScript } from './single-script.ts';

const KEYS = ['New in Halvo Varno', 'Open Halvo Varno to read it.', '{name} in {conversation}'];

/** What reads the same as in English is left out. */
function words(): string {
  const tables = Object.entries(SERVER_TABLES).map(([language, table]) => [
    language,
    Object.fromEntries(KEYS.filter((key) => table[key] !== key).map((key) => [key, table[key]])),
  ]);
  return `globalThis.VARNO_WORDS = ${JSON.stringify(Object.fromEntries(tables))};\n`;
}

const script = () => singleScript('web/notifications/worker/sw.ts', 'es2023');

export const pushWorker: Plugin = {
  name: 'push-worker',
  async generateBundle() {
    this.emitFile({ type: 'asset', fileName: 'sw.js', source: await script() });
    this.emitFile({ type: 'asset', fileName: 'sw-words.js', source: words() });
  },
  configureServer({ middlewares }) {
    middlewares.use((request, answer, next) => {
      const make = { '/sw.js': script, '/sw-words.js': async () => words() }[request.url ?? ''];
      if (!make) {
        next();
        return;
      }
      answer.setHeader('content-type', 'text/javascript');
      make().then((text) => answer.end(text), next);
    });
  },
};
