/*
 * Signs out right after the first render, while the dialog's code is still on its way, and expects
 * the question to hold the sign-out until it is cancelled.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { maySignOut, tellAllAreThere } from '#web/foundation/device/before-sign-out.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { SoundQuestion } from './frame.tsx';
import { hasRecorded } from './state.ts';

vi.mock('./recorder/waiting-sound.ts', () => ({ hasWaitingSound: async () => true }));

test('whoever signs out before the question about waiting sound has been fetched is asked all the same', async () => {
  hasRecorded.set(true);
  render(
    <ToastProvider>
      <SoundQuestion onThere={tellAllAreThere} />
    </ToastProvider>,
  );
  // Not awaited yet: the promise settles through the click below.
  const goes = maySignOut();
  fireEvent.click(await screen.findByRole('button', { name: 'Cancel' }));
  expect(await goes).toBe(false);
});
