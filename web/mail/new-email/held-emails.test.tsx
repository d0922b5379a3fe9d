import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { composing } from './composing.ts';
import { useTellHeldAgain } from './held-emails.tsx';
import { newForm, writtenForms } from './unsent-email.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function Frame() {
  useTellHeldAgain('ann');
  return null;
}

test('words that were taken back are not forgotten because the answer to Undo was lost', async () => {
  vi.useFakeTimers();
  const fetched = vi.fn().mockRejectedValueOnce(new TypeError('offline'));
  fetched.mockImplementation(() => Promise.resolve(new Response(null, { status: 204 })));
  vi.stubGlobal('fetch', fetched);
  const sendAt = new Date(Date.now() + 10_000).toISOString();
  newForm('ann', {
    text: 'We come at ten.',
    held: { holdId: 'h', sendAt, to: ['helen@mail.example'], isScheduled: false },
  });
  render(
    <ToastProvider>
      <Frame />
    </ToastProvider>,
  );
  fireEvent.click(screen.getByText('Undo'));
  await act(() => vi.advanceTimersByTimeAsync(5000));
  expect(writtenForms('ann')).toEqual([]);
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(fetched).toHaveBeenCalledTimes(2);
  expect(writtenForms('ann').map(({ store }) => store.get().text)).toEqual(['We come at ten.']);
  // It does not come between the person and what they do by now.
  expect(composing.get()).toBeNull();
});
