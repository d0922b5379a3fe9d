/**
 * Builds the desktop shell: `dist/desktop/main.js`, the main process, and `dist/desktop/preload.cjs`, which a
 * sandboxed page takes as one CommonJS file. Both run on Electron and on `desktop-runtime/`.
 */
import { mkdir } from 'node:fs/promises';
import sharp from 'sharp';
import { defineConfig, type EnvironmentOptions, type Plugin } from 'vite';

const script = (entry: string, format: 'es' | 'cjs', file: string): EnvironmentOptions => ({
  consumer: 'server',
  resolve: { noExternal: true, external: ['electron'] },
  build: {
    outDir: 'dist/desktop',
    emptyOutDir: false,
    target: 'node24',
    minify: false,
    rolldownOptions: { input: entry, output: { format, entryFileNames: file, codeSplitting: false } },
  },
});

/** The app's icon as the system takes it. */
const icon: Plugin = {
  name: 'icon',
  applyToEnvironment: ({ name }) => name === 'main',
  async closeBundle() {
    await mkdir('dist/build', { recursive: true });
    await sharp('app/www/brand/varno-logo-light.svg', { density: 600 })
      .resize(512, 512)
      .png()
      .toFile('dist/build/icon.png');
  },
};

export default defineConfig({
  cacheDir: '.cache/vite',
  publicDir: false,
  plugins: [icon],
  builder: {
    buildApp: async (builder) => {
      const { main, preload } = builder.environments;
      await Promise.all([main && builder.build(main), preload && builder.build(preload)]);
    },
  },
  environments: {
    main: script('src/main.ts', 'es', 'main.js'),
    preload: script('src/preload.ts', 'cjs', 'preload.cjs'),
  },
});
