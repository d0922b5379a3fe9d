/**
 * Test files of one worker follow each other in the same process, which saves most of their time. Each starts with
 * modules of its own all the same: what another file mocked or left in them is not there.
 */
import { afterAll, vi } from 'vitest';

vi.resetModules();

afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
