import { expect, test, vi } from 'vitest';
import { LONGEST_SILENCE_MS, shareStream } from './shared-stream.ts';

test('a page that began slowly and took the stream from itself goes on hearing it', async () => {
  vi.useFakeTimers();
  const open = new Set<object>();
  vi.stubGlobal(
    'EventSource',
    class {
      constructor() {
        open.add(this);
      }
      addEventListener = () => {};
      close = () => open.delete(this);
    },
  );
  const asked: { grant: () => unknown; lose: () => void }[] = [];
  const request = (_: string, __: LockOptions, grant: () => unknown) => {
    const { promise, reject } = Promise.withResolvers();
    asked.push({ grant, lose: () => reject(new DOMException('Stolen', 'AbortError')) });
    return promise;
  };
  vi.stubGlobal('navigator', { locks: { request } });
  const nothing = () => {};
  const end = shareStream('ann', {
    onStatus: nothing,
    onOpen: nothing,
    onEvent: nothing,
    onMissed: nothing,
    onDoubt: nothing,
  });
  // Before the browser could tell it that it has the lock, it asks for it as for that of a page that stands still.
  vi.advanceTimersByTime(LONGEST_SILENCE_MS);
  const [first, second] = asked;
  first?.grant();
  second?.grant();
  first?.lose();
  await vi.advanceTimersByTimeAsync(0);
  expect(open.size).toBe(1);
  end();
  expect(open.size).toBe(0);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
