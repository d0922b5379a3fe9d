/*
 * Follows one run of `useHeldRows` through holding, resting, holding again and leaving, with fake
 * timers in place of real waiting.
 */
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Conversation } from '#shared/records/chat.ts';
import { useHeldRows } from './use-held-rows.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const channels = ['milk', 'tea', 'vans', 'keys'].map((id) => ({ id })) as Conversation[];
/**
 * Keeps the order of `channels`, whatever the order in `ids`.
 */
const named = (ids: string) => channels.filter(({ id }) => ids.includes(id));

test('under a hand that moves no row comes or goes; what is new joins at the end once it is still', () => {
  const { result, rerender } = renderHook(
    ({ unread }) => useHeldRows({ unread: named(unread), direct: [] }, { channels }),
    { initialProps: { unread: 'tea vans' } },
  );
  const shown = () => result.current.unread.map(({ id }) => id).join(' ');
  const move = () => act(() => result.current.hold());
  move();
  // One of them is read, and another one has news.
  rerender({ unread: 'milk vans' });
  expect(shown()).toBe('tea vans');
  // Exactly the time after which the hand counts as still. `milk` joins at the end, and `tea`
  // stays though it is read.
  act(() => void vi.advanceTimersByTime(1500));
  expect(shown()).toBe('tea vans milk');
  // Holds what is shown by now, `milk` included, so `keys` has to wait in turn.
  move();
  rerender({ unread: 'milk vans keys' });
  expect(shown()).toBe('tea vans milk');
  act(() => result.current.letGo());
  // Once let go, the rows are the current ones in their own order, without `tea`.
  expect(shown()).toBe('milk vans keys');
});
