import { execFile, spawn } from 'node:child_process';
import { readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { embedScript } from './scripts/embed-script.ts';
import { firstFiles } from './scripts/first-files.ts';
import { firstScreens } from './scripts/first-screens.ts';
import { blurData, pdfData } from './scripts/package-data/package-data.ts';
import { phonePage } from './scripts/phone-page.ts';
import { pushWorker } from './scripts/push-worker.ts';

const server = `http://127.0.0.1:${process.env.VARNO_PORT || 4310}`;

/** Scripts and styles are compressed once, here, and the server finds the result beside them. */
const compressed: Plugin = {
  name: 'compressed',
  async writeBundle({ dir = '' }, files) {
    const names = Object.keys(files).filter((name) => /\.(m?js|css)$/.test(name));
    const params = { [constants.BROTLI_PARAM_QUALITY]: 10 };
    await Promise.all(
      names.map(async (name) => {
        const file = join(dir, name);
        await writeFile(`${file}.br`, await promisify(brotliCompress)(await readFile(file), { params }));
      }),
    );
  },
};

/** `web/words/en.json`, for translators: pages need no words for English. */
const englishWords: Plugin = {
  name: 'english-words',
  async writeBundle() {
    await promisify(execFile)(process.execPath, ['scripts/words.ts']);
  },
};

/** While one edits pages, the server runs beside them and starts anew when its own files change. */
const besideServer: Plugin = {
  name: 'beside-server',
  apply: 'serve',
  configureServer() {
    const child = spawn(process.execPath, ['--watch', 'server/main.ts'], {
      stdio: 'inherit',
      env: { VARNO_DEMO: '1', ...process.env },
    });
    process.once('exit', () => child.kill());
  },
};

export default defineConfig({
  root: 'web',
  publicDir: '../app/www',
  cacheDir: '../.cache/vite',
  plugins: [
    react(),
    firstScreens,
    compressed,
    englishWords,
    pdfData,
    blurData,
    pushWorker,
    embedScript,
    phonePage(),
    besideServer,
  ],
  build: {
    outDir: '../dist/www',
    emptyOutDir: true,
    target: 'es2023',
    reportCompressedSize: false,
    // Browsers that do not know it load the same files a moment later.
    modulePreload: { polyfill: false },
    // The server lets pages load files, not fonts and pictures written into the styles.
    assetsInlineLimit: 0,
    // What reads and writes PDFs is larger, and comes when somebody needs it.
    chunkSizeWarningLimit: 700,
    rolldownOptions: {
      // Whole paths: while one edits pages, others would be looked for below `web/`.
      input: ['index', 'join', 'visitors', 'help', 'listener'].map((page) => resolve('web', `${page}.html`)),
      output: {
        codeSplitting: { groups: firstFiles },
      },
    },
  },
  // Workers load parts on demand too.
  worker: { format: 'es' },
  server: { proxy: { '/api': server, '/halvo-account': server } },
});
