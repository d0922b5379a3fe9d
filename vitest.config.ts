import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

const PHONES = 'web/shell/phone/**/*.test.ts';

const pages = (name: string, which: { include: string[]; exclude?: string[]; isolate?: boolean }) => ({
  extends: true as const,
  test: {
    name,
    environment: './tests/support/page-environment.ts',
    setupFiles: ['tests/support/jsdom.ts'],
    // It hears of its page's window.
    server: { deps: { inline: [/@tanstack/] } },
    ...which,
  },
});

export default defineConfig({
  cacheDir: '.cache/vitest',
  test: {
    isolate: false,
    // A busy machine takes its time; a test that passes does not wait longer for it.
    testTimeout: 60_000,
    expect: { poll: { timeout: 5000 } },
    setupFiles: ['tests/support/fresh-start.ts'],
    sequence: { setupFiles: 'list' },
    projects: [
      {
        extends: true,
        test: {
          name: 'code',
          environment: 'node',
          include: ['{packages,server,scripts}/**/*.test.ts'],
          globalSetup: 'tests/support/unit-data.ts',
        },
      },
      {
        extends: true,
        test: {
          name: 'desktop',
          environment: 'node',
          include: ['src/**/*.test.ts'],
          // The package itself would go and fetch the program.
          alias: { electron: fileURLToPath(new URL('tests/support/electron.ts', import.meta.url)) },
          // They count the timers that are left, and the server's tests have some of their own.
          isolate: true,
        },
      },
      pages('pages', { include: ['web/**/*.test.{ts,tsx}'], exclude: [PHONES] }),
      // Capacitor keeps to the first phone that it meets.
      pages('phones', { include: [PHONES], isolate: true }),
    ],
  },
});
