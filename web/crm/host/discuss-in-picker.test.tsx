/*
 * Checks where a card shared from the CRM ends up once somebody picks a conversation for it. The
 * real picker, share registry and query cache run together, while the network is replaced by a
 * table of answers. A message box is played by registering a share target, and `taken` records
 * what it gets. The two tests cover both orders: the box opens after the choice, or is there
 * before it.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { MemoryRouter, useLocation } from 'react-router';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { DiscussInPicker } from './discuss-in-picker.tsx';
import { registerCrmShareTarget, type ShareMessage } from './shared-records.ts';

/**
 * The const assertion keeps `kind` as the literal 'job', which a plain object would widen to
 * string.
 */
const card = {
  kind: 'job',
  id: 'j1',
  title: 'New boiler',
  subtitle: null,
  url: 'https://crm.example/j',
  file: null,
} as const;
/**
 * Just the token and the card; the expected message at the end of the first test adds the other
 * fields.
 */
const share = { token: 'v3.token', card };
const talk = (id: string, more: object) => ({
  id,
  can: { post: true },
  members: [],
  lastMessageAt: null,
  ...more,
});
/**
 * An existing direct conversation with sam-1. The second Sam, sam-2, has none, which is what the
 * first test turns on.
 */
const withSam = talk('d1', {
  kind: 'direct',
  title: 'Sam',
  members: [
    { membershipId: 'me', name: 'Ann' },
    { membershipId: 'sam-1', name: 'Sam' },
  ],
});

/**
 * Keyed by path without the API prefix and whatever the method, so '/chat/direct' also answers the
 * request that starts a conversation, with d2.
 */
const answers: Record<string, object> = {
  '/chat/sidebar': {
    channels: [talk('c1', { kind: 'channel', title: 'boilers' })],
    direct: [withSam],
    myWork: { notifications: 0 },
  },
  '/people': {
    data: [
      ['me', 'Ann'],
      ['sam-1', 'Sam'],
      ['sam-2', 'Sam'],
    ].map(([membershipId, name]) => ({ membershipId, name })),
  },
  '/chat/direct': talk('d2', { kind: 'direct', title: 'Sam' }),
  '/crm-link': { status: 'connected' },
};
const taken = vi.fn<(message: ShareMessage) => void>();
const close = vi.fn<() => void>();

beforeEach(() => {
  // Clears the calls that `taken` and `close` recorded, as both are shared by the tests.
  vi.resetAllMocks();
  // The cache is the app's own and outlives a test, so answers from one would otherwise be there
  // in the next.
  appQueryCache.clear();
  // A path that is not in the table gets an empty list instead of an error, so other requests made
  // by the components do no harm.
  vi.stubGlobal('fetch', async (path: string) =>
    Response.json(answers[path.replace('/api/v1', '')] ?? { data: [] }),
  );
});

/**
 * Puts the router's path on the screen, where a test can read it.
 */
const Address = () => <output aria-label="Address">{useLocation().pathname}</output>;

function show(at = '/app/inbox') {
  // Holds just the fields these tests need, hence the cast through unknown.
  const me = { user: { id: 'u1' }, membership: { id: 'me', permissions: [] }, organization: { id: 'o1' } };
  render(
    <QueryClientProvider client={appQueryCache}>
      <MemoryRouter initialEntries={[at]}>
        <ToastProvider>
          <MeProvider me={me as unknown as Me} refresh={async () => {}}>
            <DiscussInPicker share={share} onClose={close} />
            <Address />
          </MeProvider>
        </ToastProvider>
      </MemoryRouter>
    </QueryClientProvider>,
  );
}

/** A message box that opens in the conversation. */
const open = (conversationId: string) =>
  registerCrmShareTarget({ conversationId, takes: () => true, take: taken });

test('a namesake of somebody one writes with can be chosen, and the card waits for their message box', async () => {
  show();
  // The spaces and capitals are part of the test: the filter has to find "Sam" regardless.
  fireEvent.change(await screen.findByLabelText('Filter'), { target: { value: ' SAM ' } });
  // Two and not three: the conversation with sam-1, and sam-2 under People. sam-1 is not listed a
  // second time as a person.
  await waitFor(() => expect(screen.getAllByRole('button', { name: /Sam/ })).toHaveLength(2));
  expect(screen.queryByRole('button', { name: /boilers/ })).toBeNull();
  const people = screen.getByRole('region', { name: 'People' });
  // The first button under People is sam-2, so the click has to start a new conversation and lead
  // to d2.
  fireEvent.click(people.querySelector('button') as HTMLElement);
  await waitFor(() =>
    expect(screen.getByRole('status', { name: 'Address' }).textContent).toBe('/app/chat/d2'),
  );
  expect(close).toHaveBeenCalledOnce();
  // Opens the box of another conversation and closes it again at once. The waiting card must
  // neither go there nor be used up by it.
  open('d1')();
  expect(taken).not.toHaveBeenCalled();
  open('d2')();
  // The requestId is null because no message box had asked for this card.
  expect(taken).toHaveBeenCalledWith({ v: 1, type: 'crm:share', requestId: null, ...share });
});

test('the conversation on the screen gets it at once', async () => {
  // Registered before the picker is shown, so there is a box to take the card at the moment of the
  // click.
  const end = open('c1');
  show('/app/chat/c1');
  fireEvent.click(await screen.findByRole('button', { name: /boilers/ }));
  // Expected without waiting: the card has to arrive within the click itself, and the address
  // stays the same.
  expect(taken).toHaveBeenCalledOnce();
  expect(screen.getByRole('status', { name: 'Address' }).textContent).toBe('/app/chat/c1');
  // Takes the target away again, since the registry belongs to the module and would carry it into
  // later tests.
  end();
});
