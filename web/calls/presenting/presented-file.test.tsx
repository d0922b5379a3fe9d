/*
 * Drives the component with a faked clock and a fetch that settles only when its signal aborts. It
 * expects the loading text at 10 seconds, the failure notice by 40 seconds, and a second fetch
 * after the button is pressed.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { PresentedFile } from './presented-file.tsx';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a file whose answer never comes is given up, and tried again when somebody asks for it', async () => {
  vi.useFakeTimers();
  const fetched = vi.fn(
    (_: string, { signal }: RequestInit) =>
      new Promise<Response>((_resolve, reject) => {
        signal?.addEventListener('abort', () => reject(new Error('It was ended.')));
      }),
  );
  vi.stubGlobal('fetch', fetched);
  render(<PresentedFile callId="call" fileId="file" page={0} ink={null} closeness={1} onPages={() => {}} />);
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(screen.queryByText('Getting the file ready…')).not.toBeNull();
  await act(() => vi.advanceTimersByTimeAsync(30_000));
  expect(screen.queryByText('The file could not be opened.')).not.toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }));
  // Advancing by nothing still lets pending promises and effects run, so the second request has
  // begun before the checks.
  await act(() => vi.advanceTimersByTimeAsync(0));
  expect(screen.queryByText('Getting the file ready…')).not.toBeNull();
  expect(fetched).toHaveBeenCalledTimes(2);
});
