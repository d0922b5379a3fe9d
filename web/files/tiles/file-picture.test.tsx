/*
 * Checks with fake timers that a failing picture stops retrying by the clock and waits for the
 * `online` event.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { LocalPicture } from './file-picture.tsx';

test('a picture that was lost comes once the network is back, however long that took', async () => {
  vi.useFakeTimers();
  render(<LocalPicture address="blob:leak" alt="Leak" />);
  const picture = () => screen.getByRole('img');
  // Eight failures use up the timed tries; from the ninth on, only the event helps.
  for (let minute = 0; minute < 10; minute += 1) {
    fireEvent.error(picture());
    await act(() => vi.advanceTimersByTimeAsync(60_000));
  }
  // Each try mounts a new `img` through its `key`, so the same element means that no try was made.
  const lost = picture();
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(picture()).toBe(lost);
  await act(async () => void dispatchEvent(new Event('online')));
  expect(picture()).not.toBe(lost);
  vi.useRealTimers();
});
