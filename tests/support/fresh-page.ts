/**
 * A page for unit tests, without a browser. Starting a process for each test file takes a second each time, so the files follow each
 * other in one. Each begins by ending the page of the file before it, with all that this still had running.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { builtinEnvironments } from 'vitest/runtime';

type Timer = ReturnType<typeof setTimeout>;
type StartTimer = (work: () => void, ms?: number) => Timer;

const process = globalThis as typeof globalThis & { endLastPage?: () => Promise<void> };

export async function openFreshPage(): Promise<void> {
  await process.endLastPage?.();
  const known = new Set(Object.keys(globalThis));
  const page = await builtinEnvironments.jsdom.setup(globalThis, { jsdom: {} });
  const { setTimeout: later, setInterval: again } = globalThis;
  const timers: Timer[] = [];
  const noting =
    (start: StartTimer) =>
    (...given: Parameters<StartTimer>) => {
      const timer = start(...given);
      timers.push(timer);
      return timer;
    };
  Object.assign(globalThis, { setTimeout: noting(later), setInterval: noting(again) });
  AbortSignal.timeout = (ms) => {
    const patience = new AbortController();
    noting(later)(() => patience.abort(new DOMException('It took too long.', 'TimeoutError')), ms);
    return patience.signal;
  };

  process.endLastPage = async () => {
    Object.assign(globalThis, { setTimeout: later, setInterval: again });
    for (const timer of timers) clearTimeout(timer);
    // React draws in turns of its own.
    await nextTurn();
    await page.teardown(globalThis);
    // What it had put on its window. The runner's own begins so.
    for (const name of Object.keys(globalThis)) {
      if (!known.has(name) && !name.startsWith('__')) Reflect.deleteProperty(globalThis, name);
    }
  };
}
