import { afterEach, expect, test, vi } from 'vitest';
import type { BoardStore } from './board-store.ts';
import { connectBoardStream } from './board-stream.ts';
import { FIRST_STATE } from './state.ts';

afterEach(() => vi.restoreAllMocks());

test('a tab that nobody looks at gives its connection back, and catches up later', () => {
  const opened: { url: string; isOpen: boolean }[] = [];
  vi.stubGlobal(
    'EventSource',
    class {
      readonly stream: (typeof opened)[number];
      constructor(url: string) {
        this.stream = { url, isOpen: true };
        opened.push(this.stream);
      }
      addEventListener(): void {}
      close(): void {
        this.stream.isOpen = false;
      }
    },
  );
  let seq = 4;
  const store = {
    getState: () => ({ ...FIRST_STATE, board: {}, status: 'live', seq }),
    subscribe: () => () => {},
  } as unknown as BoardStore;
  const hide = (isHidden: boolean) => {
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden);
    document.dispatchEvent(new Event('visibilitychange'));
  };

  const stream = connectBoardStream(store, 'key');
  hide(true);
  expect(opened.map(({ isOpen }) => isOpen)).toEqual([false]);
  seq = 9;
  hide(false);
  expect(opened.map(({ isOpen }) => isOpen)).toEqual([false, true]);
  expect(opened[1]?.url).toContain('lastEventId=9');
  stream.close();
  expect(opened[1]?.isOpen).toBe(false);
});
