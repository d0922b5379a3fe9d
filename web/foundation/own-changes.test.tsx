/*
 * Runs `useOwnChanges` on a small list with a server whose answers are held back, so that each
 * test decides in which order given states, answers and refusals arrive. `ticking` renders the
 * hook and hands out its controls: what is ticked shows at once, and each request waits in `asked`
 * until the test answers or refuses it.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useOwnChanges } from './own-changes.ts';

type List = { revision: number; ticked: readonly string[] };
type Answering = { change: string; answer: (list: List) => void; refuse: () => void };

function ticking(given: List) {
  const asked: Answering[] = [];
  const send = (change: string) =>
    new Promise<List>((resolve, reject) => {
      asked.push({ change, answer: resolve, refuse: () => reject(new Error('No')) });
    });
  // The set makes a repeated tick harmless: a waiting `a` laid over a list that already has it
  // adds no second one.
  const tick = (list: List, change: string) => ({
    ...list,
    ticked: [...new Set([...list.ticked, change])],
  });
  const queries = new QueryClient();
  const { result, rerender } = renderHook((list: List) => useOwnChanges(list, tick, send), {
    initialProps: given,
    wrapper: ({ children }) => <QueryClientProvider client={queries}>{children}</QueryClientProvider>,
  });
  return {
    shown: () => result.current[0].ticked.join(''),
    tick: (change: string) => act(() => result.current[1](change)),
    give: rerender,
    asked,
  };
}
const list = (revision: number, ...ticked: string[]): List => ({ revision, ticked });

test('changes show at once, go one after the other, and lie over what others do', async () => {
  const { shown, tick, give, asked } = ticking(list(1));
  tick('a');
  tick('b');
  // Both show, but `b` is not sent before `a` is answered.
  expect([shown(), asked.map(({ change }) => change)]).toEqual(['ab', ['a']]);
  give(list(2, 'x'));
  expect(shown()).toBe('xab');
  await act(async () => asked[0]?.answer(list(3, 'x', 'a')));
  expect([shown(), asked.map(({ change }) => change)]).toEqual(['xab', ['a', 'b']]);
  await act(async () => asked[1]?.answer(list(4, 'x', 'a', 'b')));
  // What was read before the change comes late.
  give(list(3, 'x', 'a'));
  // Revision 3 is older than the answer with revision 4, so it is passed over.
  expect(shown()).toBe('xab');
  // Revision 5 is the newest and nothing waits any more, so it shows as it is, even without `x`
  // and `a`.
  give(list(5, 'b'));
  expect(shown()).toBe('b');
});

test('an answer that comes late takes nothing back, and a refusal does', async () => {
  const { shown, tick, give, asked } = ticking(list(1));
  tick('a');
  give(list(3, 'a', 'x'));
  // Revision 2 loses to the given 3, so `x` stays, yet the answer still takes `a` off the queue.
  await act(async () => asked[0]?.answer(list(2, 'a')));
  expect(shown()).toBe('ax');
  tick('b');
  tick('c');
  // The refusal of `b` empties the queue, so `c` disappears without ever having been sent.
  await act(async () => asked[1]?.refuse());
  expect([shown(), asked.length]).toEqual(['ax', 2]);
  tick('d');
  expect([shown(), asked.length]).toEqual(['axd', 3]);
});
