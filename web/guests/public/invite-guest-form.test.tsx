/*
 * Opens the invitation form twice against a stubbed server, with one channel gone in between, and
 * checks that the rest of the unsent form survives and can be sent.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { InviteGuestForm } from './invite-guest-form.tsx';

test('a channel that has gone since somebody began an invitation is not in their way', async () => {
  // The stub reads this variable at each request, so assigning a shorter list later is enough to
  // make a channel disappear.
  let channels = ['tea', 'yard'];
  const sent: unknown[] = [];
  vi.stubGlobal('fetch', async (path: string, { method, body }: RequestInit) => {
    if (method === 'POST') sent.push(JSON.parse(body as string));
    if (!path.endsWith('/chat/channels')) return Response.json({ data: [] });
    return Response.json({ data: channels.map((id) => ({ id, title: id, kind: 'channel', guests: 0 })) });
  });
  // Each opening gets a new `QueryClient`. With a shared one the second form could start from the
  // cached list that still has both channels.
  const open = () =>
    render(
      <QueryClientProvider client={new QueryClient()}>
        <MeProvider
          me={{ user: {}, membership: { permissions: [] } } as unknown as Me}
          refresh={async () => {}}
        >
          <ToastProvider>
            <InviteGuestForm id="invite" channelId="tea" onSent={() => {}} />
          </ToastProvider>
        </MeProvider>
      </QueryClientProvider>,
    );
  const before = open();
  fireEvent.change(screen.getByLabelText('Their email address'), { target: { value: 'gus@mail.example' } });
  fireEvent.click(await screen.findByRole('checkbox', { name: 'yard' }));
  // One is chosen through `channelId`, the other by the click.
  screen.getByText('2 chosen');
  before.unmount();
  channels = ['tea'];
  open();
  // Both ids come back with the unsent form, and the missing one is dropped as soon as the list
  // has loaded. Until then it still counts, hence the waiting `findByText`.
  await screen.findByText('1 chosen');
  fireEvent.click(screen.getByRole('button', { name: 'Send invitation' }));
  // The address was typed only into the first form, so finding it here shows that it was kept.
  await vi.waitFor(() => expect(sent).toMatchObject([{ email: 'gus@mail.example', channelIds: ['tea'] }]));
  vi.unstubAllGlobals();
});
