import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

/** What other files' pages in the same process would hear of, or answer: a made-up phone, a window about to close. */
const ALONE = [
  'web/shell/phone/**/*.test.ts',
  'web/calls/store/phone.test.ts',
  'web/foundation/dictation/dictation.test.ts',
];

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
          exclude: ALONE,
        },
      },
      {
        extends: true,
        test: {
          name: 'alone',
          environment: 'jsdom',
          include: ALONE,
          setupFiles: ['tests/support/jsdom.ts'],
          // Capacitor knows the phone of its first page alone.
          isolate: true,
        },
      },
    ],
  },
});
