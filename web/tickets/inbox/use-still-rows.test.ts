/*
 * Drives the hook through one long visit of the pointer: rows that change under it keep their
 * places and take their new content, until the hold ends. It ends here in three ways, by 1500 ms
 * without a move, by leaving, and by a change of list. The steps share one rendered hook, so each
 * starts from what the one before left.
 */
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useStillRows } from './use-still-rows.ts';

// The hold ends by a timeout, so the test must own the clock to step past it.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

type Props = { rows: { id: string; subject: string }[]; list: string | undefined };
const tickets = (names: string, subject = 'Leak') => names.split(' ').map((id) => ({ id, subject }));

test('under a hand that moves no ticket comes or goes, but each tells what is new of it', () => {
  const initialProps: Props = { rows: tickets('boiler tap'), list: 'mine' };
  const { result, rerender } = renderHook(({ rows, list }: Props) => useStillRows(rows, list), {
    initialProps,
  });
  const shown = () => result.current.rows.map(({ id }) => id).join(' ');
  const move = () => act(() => result.current.move());
  move();
  rerender({ rows: tickets('meter boiler', 'Flood'), list: 'mine' });
  expect(shown()).toBe('boiler tap');
  // The new rows no longer have the tap, so its last known subject stays, while the boiler takes
  // its new one.
  expect(result.current.rows.map(({ subject }) => subject)).toEqual(['Flood', 'Leak']);
  act(() => void vi.advanceTimersByTime(1500));
  expect(shown()).toBe('meter boiler');

  move();
  rerender({ rows: tickets('boiler'), list: 'mine' });
  expect(shown()).toBe('meter boiler');
  act(() => result.current.leave());
  expect(shown()).toBe('boiler');

  move();
  rerender({ rows: tickets('fan'), list: 'everyone’s' });
  expect(shown()).toBe('fan');

  // On the way to another view.
  rerender({ rows: tickets('fan'), list: undefined });
  // Without a list a move holds nothing, so the next list shows its own rows at once.
  move();
  rerender({ rows: tickets('pump'), list: 'done' });
  expect(shown()).toBe('pump');
});
