/*
 * Checks what Undo does with an e-mail that waits to be sent, when its answer is lost or comes
 * late. A form with a held part is put on the device before the frame mounts, so that
 * useTellHeldAgain finds it and shows the toast. The network is replaced by a stub of fetch, and
 * the outcome is read from writtenForms and composing.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { wipeUnsent } from '#web/foundation/device/unsent.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { composeNewEmail, composing } from './composing.ts';
import { useTellHeldAgain } from './held-emails.tsx';
import { newForm, writtenForms } from './unsent-email.ts';

afterEach(() => {
  composing.set(null);
  act(wipeUnsent);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function Frame() {
  useTellHeldAgain('ann');
  return null;
}

/**
 * A function, so that the ten seconds count from the call, after a test has set its timers.
 */
const waiting = () => ({
  text: 'We come at ten.',
  held: {
    holdId: 'h',
    sendAt: new Date(Date.now() + 10_000).toISOString(),
    to: ['helen@mail.example'],
    isScheduled: false,
  },
});
const showFrame = () =>
  render(
    <ToastProvider>
      <Frame />
    </ToastProvider>,
  );

test('words that were taken back are not forgotten because the answer to Undo was lost', async () => {
  vi.useFakeTimers();
  // The first request fails and later ones succeed, each with a Response of its own.
  const fetched = vi.fn().mockRejectedValueOnce(new TypeError('offline'));
  fetched.mockImplementation(() => Promise.resolve(new Response(null, { status: 204 })));
  vi.stubGlobal('fetch', fetched);
  newForm('ann', waiting());
  showFrame();
  fireEvent.click(screen.getByText('Undo'));
  await act(() => vi.advanceTimersByTimeAsync(5000));
  // Still held, so it is not listed among the written forms.
  expect(writtenForms('ann')).toEqual([]);
  // This reaches 15 seconds. The e-mail was due at 10, and with a second of grace the timer fires
  // at 11, finds it taken back and asks again instead of dropping it. That is the second request.
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(fetched).toHaveBeenCalledTimes(2);
  expect(writtenForms('ann').map(({ store }) => store.get().text)).toEqual(['We come at ten.']);
  // It does not come between the person and what they do by now.
  expect(composing.get()).toBeNull();
});

test('an undone e-mail does not take the place of one that its writer has begun meanwhile', async () => {
  const answer = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', () => answer.promise);
  const undone = newForm('ann', waiting());
  showFrame();
  fireEvent.click(screen.getByText('Undo'));
  composeNewEmail('ann', { to: ['tom@mail.example'] });
  // Set while the answer is still out. undo compares it with what was open at the click, and so
  // offers Open in a toast instead of replacing it.
  const begun = composing.get();
  await act(async () => answer.resolve(new Response(null, { status: 204 })));
  expect(composing.get()).toBe(begun);
  fireEvent.click(screen.getByText('Open'));
  expect(composing.get()?.form.store).toBe(undone.store);
});
