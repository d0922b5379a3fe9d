import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  cacheDir: '.cache/vitest',
  test: {
    isolate: false,
    // A busy machine takes its time; a test that passes does not wait longer for it.
    testTimeout: 20_000,
    expect: { poll: { timeout: 5000 } },
    setupFiles: ['tests/support/fresh-start.ts'],
    projects: [
      {
        extends: true,
        test: {
          name: 'code',
          environment: 'node',
          include: ['{packages,server,scripts,src}/**/*.test.ts'],
          // The package itself would go and fetch the program.
          alias: { electron: fileURLToPath(new URL('tests/support/electron.ts', import.meta.url)) },
          globalSetup: 'tests/support/unit-data.ts',
        },
      },
      {
        extends: true,
        test: {
          name: 'pages',
          environment: 'jsdom',
          include: ['web/**/*.test.{ts,tsx}'],
          setupFiles: ['tests/support/jsdom.ts'],
          // Pages go on for a moment after a test, and the next file's would hear of it: of a timer, a full device, a made-up phone.
          isolate: true,
        },
      },
    ],
  },
});
