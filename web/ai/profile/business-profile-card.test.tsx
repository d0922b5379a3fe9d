/*
 * Runs the profile card against a faked server that holds back its answer to a save. In that gap
 * the test types into a second field, and before the save it changes the stored profile as a
 * colleague would. Neither change may get lost.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import type { BusinessProfile } from '#shared/rules/qimo-setup.ts';
import { EMPTY_PROFILE } from '#shared/vocabulary/qimo-setup.ts';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { BusinessProfileCard } from './business-profile-card.tsx';

afterEach(() => {
  act(wipeDevice);
  vi.unstubAllGlobals();
});

test('saving keeps what a colleague changed, and what is typed meanwhile', async () => {
  const times = { updatedAt: new Date().toISOString(), updatedBy: 'Ben' };
  // What the server holds. The card first loads it with the region Kent.
  let stored: BusinessProfile = { ...EMPTY_PROFILE, strengths: 'Fast', region: 'Kent' };
  // Keeps the save open until the test calls `answer`.
  const { promise: answered, resolve: answer } = Promise.withResolvers<void>();
  vi.stubGlobal('fetch', async (_: string, { method, body }: { method: string; body: string }) => {
    // Stored before the wait, so the test can look at what was sent while the card still takes the
    // save as running.
    if (method === 'PUT') {
      stored = JSON.parse(body) as BusinessProfile;
      await answered;
    }
    return Response.json({ profile: { ...stored, ...times } });
  });
  const me = { membership: { id: 'ann', permissions: [] } } as unknown as Me;
  render(
    <QueryClientProvider client={appQueryCache}>
      <MeProvider me={me} refresh={async () => {}}>
        <ToastProvider>
          <BusinessProfileCard />
        </ToastProvider>
      </MeProvider>
    </QueryClientProvider>,
  );
  const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name });
  const type = (name: string, value: string) => fireEvent.change(field(name), { target: { value } });
  await screen.findByText('Business name');
  // Changed behind the card's back, after it has loaded. The expected Sussex below shows that a
  // save does not write back the Kent that the card had read.
  stored = { ...stored, region: 'Sussex' };
  type('Business name', 'Marlow');
  fireEvent.click(screen.getByRole('button', { name: 'Save' }));
  await waitFor(() =>
    expect(stored).toEqual({ ...EMPTY_PROFILE, businessName: 'Marlow', strengths: 'Fast', region: 'Sussex' }),
  );
  // Typed while the save is still running, so it was not part of what was sent.
  type('Your customers', 'Schools');
  await act(async () => answer());
  await screen.findByText('Saved');
  // The first value now comes from the saved profile, the second from the edit that is still
  // unsent.
  expect([field('Business name').value, field('Your customers').value]).toEqual(['Marlow', 'Schools']);
  // Still enabled, because the customers are left to save.
  expect(screen.getByRole('button', { name: 'Save' })).toHaveProperty('disabled', false);
});
