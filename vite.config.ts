import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

const server = `http://127.0.0.1:${process.env.VARNO_PORT || 4310}`;

export default defineConfig({
  root: 'web',
  publicDir: '../app/www',
  cacheDir: '../.cache/vite',
  plugins: [react()],
  build: {
    outDir: '../dist/www',
    emptyOutDir: true,
    target: 'es2023',
    reportCompressedSize: false,
    // The server lets pages load files, not fonts and pictures written into the styles.
    assetsInlineLimit: 0,
  },
  server: { proxy: { '/api': server, '/halvo-account': server } },
});
