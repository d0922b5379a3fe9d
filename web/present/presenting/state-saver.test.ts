/*
 * Checks the timing of the state saver with fake timers and saves that stay open until the test
 * ends them. Each save records the state at the moment it starts, so the joined list shows both
 * how many went out and what each carried.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStateSaver } from './state-saver.ts';

let state: string;
/** What is on its way, and how it ends. */
let sent: { state: string; end: (isSettled: boolean) => Promise<void> }[];
const start = () =>
  createStateSaver(() => {
    // Held open from outside, so a test decides when a save finishes and whether it was settled.
    const answer = Promise.withResolvers<boolean>();
    const end = async (isSettled: boolean) => {
      answer.resolve(isSettled);
      // Advancing by nothing still lets pending promise callbacks run, so the saver has reacted
      // before the test goes on.
      await vi.advanceTimersByTimeAsync(0);
    };
    sent.push({ state, end });
    return answer.promise;
  });
const states = () => sent.map((one) => one.state).join(' ');

beforeEach(() => {
  vi.useFakeTimers();
  sent = [];
});
afterEach(() => vi.useRealTimers());

test('a save waits for the one before it, and then takes the newest state along', async () => {
  const saver = start();
  state = 'stroke';
  saver.now();
  state = 'cleared';
  saver.now();
  state = 'next';
  saver.now();
  expect(states()).toBe('stroke');
  await sent[0]?.end(true);
  expect(states()).toBe('stroke next');
  await sent[1]?.end(true);
  expect(states()).toBe('stroke next');
});

test('small changes are saved once a second, and what waits goes along with an important one', async () => {
  const saver = start();
  state = 'black';
  saver.soon();
  // Nothing was saved before, so the first wait is 0 ms and "black" goes out at once.
  await vi.advanceTimersByTimeAsync(0);
  await sent[0]?.end(true);
  // The loop assigns the shared `state` itself. Three calls share one timer, and only "c" is there
  // when it fires.
  for (state of ['a', 'b', 'c']) saver.soon();
  await vi.advanceTimersByTimeAsync(999);
  expect(states()).toBe('black');
  await vi.advanceTimersByTimeAsync(1);
  expect(states()).toBe('black c');
  await sent[1]?.end(true);
  saver.soon();
  state = 'slide';
  saver.now();
  await sent[2]?.end(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect(states()).toBe('black c slide');
});

test('what was lost goes again, and what waits when the presenter leaves is sent', async () => {
  const saver = start();
  state = 'lost';
  saver.now();
  await sent[0]?.end(false);
  await vi.advanceTimersByTimeAsync(3000);
  expect(states()).toBe('lost lost');
  await sent[1]?.end(true);
  state = 'last';
  saver.soon();
  saver.close();
  expect(states()).toBe('lost lost last');
  // Closing sends once and allows five more tries, which makes six, at indexes 2 to 7. Ten seconds
  // exceed the wait of three, so a seventh would show up.
  for (const last of [2, 3, 4, 5, 6, 7]) {
    await sent[last]?.end(false);
    await vi.advanceTimersByTimeAsync(10_000);
  }
  expect(states()).toBe(`lost lost${' last'.repeat(6)}`);
});
