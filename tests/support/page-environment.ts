/** Unit tests of pages get their page from `jsdom.ts`, a new one for each file. */
import type { Environment } from 'vitest/runtime';

export default {
  name: 'page',
  viteEnvironment: 'client',
  setup: () => ({ teardown: () => {} }),
} satisfies Environment;
