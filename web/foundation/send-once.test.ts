/*
 * Plays a person pressing send, with a server that loses or refuses answers, and checks the keys
 * that reach it. One `form` keeps its attempts from press to press, so the order of the sends in a
 * test matters: each starts from what the one before left.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { ApiError, askAs } from './api.ts';
import { NO_ATTEMPTS, sendOnce } from './send-once.ts';
import { createStore } from './store.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const lost = new ApiError(0, 'network', 'Lost');
const refused = new ApiError(422, 'invalid', 'No');
const hasGone = new ApiError(409, 'sent', 'The first one has gone');

/** A form, and what the server gets of it. `failures`: of one request after the other. */
function form() {
  const attempts = createStore(NO_ATTEMPTS);
  return async (text: string, ...failures: ApiError[]) => {
    const got: Attempt[] = [];
    const sending = sendOnce(attempts, { text }, async ({ clientKey, insteadOf }) => {
      got.push({ clientKey, insteadOf });
      // The request is already in `got`, hence the minus one. Past the end of `failures` a request
      // succeeds.
      const failure = failures[got.length - 1];
      if (failure) throw failure;
    }).catch(() => {});
    // Lets the waits between repeated requests run out; without it `sending` would hang on the
    // fake clock.
    await vi.runAllTimersAsync();
    await sending;
    return got;
  };
}

test('a lost answer is asked for again under the same key, by itself and at the next press', async () => {
  const send = form();
  // Three requests from the first press and two from the second make one `first` and four in
  // `again`.
  const [first, ...again] = [...(await send('Lunch?', lost, lost, lost)), ...(await send('Lunch?', lost))];
  expect(again).toEqual([first, first, first, first]);
  const [next] = await send('Lunch?');
  expect(next?.clientKey).not.toBe(first?.clientKey);
  expect(next?.insteadOf).toEqual([]);
});

test('what was made in one organization is not made in another, and goes under its key once its maker is back', async () => {
  const send = form();
  askAs('ann');
  const lostThere = send('Lunch?', lost, lost);
  askAs('ann at the florist');
  const [first, ...more] = await lostThere;
  expect(more).toEqual([]);
  askAs('ann');
  expect(await send('Lunch?')).toEqual([first]);
});

test('other words take the place of what may have arrived, and of nothing else', async () => {
  const send = form();
  const [first] = await send('Lunch?', lost, lost, lost);
  const [second] = await send('Dinner?', refused);
  expect(second?.insteadOf).toEqual([first?.clientKey]);
  const [third] = await send('Supper?', lost, lost, lost);
  expect(third?.insteadOf).toEqual([first?.clientKey]);
  // The refused second key was dropped, the lost third one kept. `sent` then empties the list, so
  // the next Tea replaces nothing.
  expect((await send('Tea?', hasGone))[0]?.insteadOf).toEqual([first?.clientKey, third?.clientKey]);
  expect((await send('Tea?', lost, lost, lost))[0]?.insteadOf).toEqual([]);
  const [cake] = await send('Cake?', lost, lost, lost);
  // Past the ten minutes the same words still keep their key; only other words, as Breakfast
  // below, start afresh.
  vi.advanceTimersByTime(11 * MINUTE_MS);
  expect((await send('Cake?', lost, lost, lost))[0]).toEqual(cake);
  vi.advanceTimersByTime(11 * MINUTE_MS);
  expect((await send('Breakfast?'))[0]?.insteadOf).toEqual([]);
});
