/*
 * Steps through the life of typing marks and the gap between requests under a fake clock. The
 * tests share the module's one store of marks.
 */
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { typingRegistry, useTypingSender, useTypingWho } from './typing.ts';

const type = (membershipId: string, conversationId = 'c1', parentId?: string) =>
  typingRegistry.add({ type: 'typing', membershipId, conversationId, ...(parentId && { parentId }) });

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // Lets the pending `dropExpired` calls empty the shared store, which has to happen before the
  // real clock returns.
  vi.runAllTimers();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('marks stand in the order people began, and go when they run out, also from memory', () => {
  const { result } = renderHook(() => useTypingWho('c1'));
  act(() => {
    type('ann');
    type('ben');
    type('eve', 'c1', 'm1');
  });
  act(() => void vi.advanceTimersByTime(4000));
  // Ann's mark now runs until 10000 ms. Setting a key that a Map already has keeps its place, so
  // she stays before Ben, whose mark ends at 6000.
  act(() => type('ann'));
  expect(result.current).toEqual(['ann', 'ben']);
  act(() => void vi.advanceTimersByTime(3000));
  expect(result.current).toEqual(['ann']);
  act(() => void vi.advanceTimersByTime(4000));
  expect(result.current).toEqual([]);
  expect(typingRegistry.get().size).toBe(0);
});

test('a message ends every mark of its conversation, threads too, and of no other', () => {
  type('ann', 'c1');
  type('ben', 'c1', 'm1');
  // The key `c10|` does not begin with `c1|`, though the ids alone would match.
  type('eve', 'c10');
  typingRegistry.clearFor('c1');
  expect([...typingRegistry.get().keys()]).toHaveLength(1);
  expect(typingRegistry.who('c10')).toEqual(['eve']);
});

test('typing is told at most every three seconds, and never for blanks', () => {
  const fetch = vi.fn<typeof globalThis.fetch>(() => Promise.reject(new Error('no network')));
  vi.stubGlobal('fetch', fetch);
  const { result } = renderHook(() => useTypingSender('c1', 'm1'));
  for (const text of [' ', 'H', 'He', 'Hello']) {
    result.current(text);
    vi.advanceTimersByTime(1200);
  }
  expect(fetch).toHaveBeenCalledTimes(1);
  // `H` went out at 1200 ms; the next two came 1200 and 2400 ms later, too soon. This one comes
  // after 3600.
  result.current('Hello!');
  expect(fetch).toHaveBeenCalledTimes(2);
  expect(fetch.mock.calls[0]?.[1]?.body).toBe('{"parentId":"m1"}');
});
