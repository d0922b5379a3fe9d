/*
 * Renders the whole sidebar against a stubbed `fetch` and checks what a person finds there: the
 * rows and their order, the keys, the inbox count, the context menu and the settings. Each test
 * may change `answers` first, then calls `open`, which waits for the conversations, and reads the
 * navigations by their accessible names. The dialogs and the swipe row are replaced, so a test
 * sees the request for a dialog and not the dialog itself.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen, within } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { MemoryRouter } from 'react-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ChatSidebar, Conversation } from '#shared/records/chat.ts';
import type { Me } from '#shared/records/me.ts';
import type { Permission } from '#shared/vocabulary/membership.ts';
import type { SwipeRow } from '#web/chat/channels/swipe-row.tsx';
import { MeProvider } from '#web/foundation/me.tsx';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { Sidebar } from './sidebar.tsx';

/**
 * `vi.mock` is moved above the imports, and its factory needs this function by then. An ordinary
 * constant would not be initialized yet.
 */
const { openDialog } = vi.hoisted(() => ({ openDialog: vi.fn() }));
vi.mock('../frame/dialogs.tsx', () => ({ openDialog }));
vi.mock('#web/chat/channels/swipe-row.tsx', () => ({
  SwipeRow: ({ label, children }: ComponentProps<typeof SwipeRow>) => (
    <>
      {children}
      <button type="button">{`Archive ${label}`}</button>
    </>
  ),
}));

/**
 * The id is the title, so groups, link names and the expected `channelId` can all use the same
 * word.
 */
const talk = (kind: Conversation['kind'], title: string, more: Partial<Conversation> = {}) =>
  ({ id: title, title, kind, unread: 0, members: [], notify: 'all', can: {}, ...more }) as Conversation;

/**
 * Each entry serves a case: `vans` is unread inside a group, `tea` belongs to no group, and
 * fifteen direct conversations are more than the twelve that are shown.
 */
const side: ChatSidebar = {
  channels: [talk('channel', 'on-call'), talk('channel', 'vans', { unread: 3 }), talk('channel', 'tea')],
  direct: Array.from({ length: 15 }, (_, place) => talk('direct', `Person ${place + 1}`)),
  groups: [{ id: 'field', name: 'Field work', conversationIds: ['on-call', 'vans'] }],
  myWork: { notifications: 0 },
};

let answers: Record<string, unknown>;

beforeEach(() => {
  // Folded sections are kept on the device; without this, the group folded in one test would still
  // be folded in the next.
  localStorage.clear();
  answers = { '/chat/sidebar': side };
  vi.stubGlobal('fetch', async (path: string) => {
    // Looked up when the request is made, so a test can set an answer until it calls `open`.
    // `/api/v1/chat/sidebar` finds the key `/chat/sidebar`; a path without an entry gets a 404.
    const answer = answers[path.replace('/api/v1', '')];
    return Response.json(answer ?? {}, { status: answer ? 200 : 404 });
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

async function open(permissions: readonly Permission[] = []): Promise<void> {
  const me = {
    user: { id: 'ann', displayName: 'Ann', email: 'ann@bakery.example' },
    membership: { id: 'm', role: 'owner', permissions },
    organization: { id: 'bakery', name: 'Bakery' },
    organizations: [],
  } as unknown as Me;
  // A new `QueryClient` each time keeps the answers of one test out of the cache of the next.
  render(
    <QueryClientProvider client={new QueryClient()}>
      <MemoryRouter>
        <ToastProvider>
          <MeProvider me={me} refresh={async () => {}}>
            <Sidebar />
          </MeProvider>
        </ToastProvider>
      </MemoryRouter>
    </QueryClientProvider>,
  );
  // This heading is drawn only once the conversations have arrived; while they load, `TeamChat`
  // shows its placeholder instead.
  await screen.findByRole('button', { name: 'Direct messages' });
}

/**
 * Gives the texts in document order, counts included, so `vans` with three unread reads `vans3`.
 * It throws if the navigation or its links are missing, rather than giving an empty list.
 */
const links = (navigation: string) =>
  within(screen.getByRole('navigation', { name: navigation }))
    .getAllByRole('link')
    .map(({ textContent }) => textContent);

test('a folded group still shows what is unread; of the direct messages the first twelve are there', async () => {
  await open();
  fireEvent.click(screen.getByRole('button', { name: 'Field work' }));
  const people = side.direct.slice(0, 12).map(({ title }) => title);
  // `vans` comes twice: in the Unread section with its count, and in the folded group, where the
  // read `on-call` is gone.
  expect(links('Team chat')).toEqual(['vans3', 'vans, 3 unread', 'tea', 'Browse channels', ...people]);
  fireEvent.click(screen.getByRole('button', { name: 'Direct messages' }));
  expect(links('Team chat')).toHaveLength(4);
});

test('Tab stops once in the conversations; arrows lead from row to row and to what a row offers', async () => {
  await open();
  const chat = screen.getByRole('navigation', { name: 'Team chat' });
  const stops = () =>
    [...chat.querySelectorAll<HTMLElement>('li :is(a, button)')]
      .filter(({ tabIndex }) => tabIndex === 0)
      .map(({ textContent }) => textContent);
  // Nothing has had the focus and no row is current, so the stop falls to the first control of the
  // list.
  expect(stops()).toEqual(['vans3']);
  const press = (key: string) => {
    fireEvent.keyDown(document.activeElement ?? chat, { key });
    return document.activeElement?.textContent;
  };
  within(chat).getAllByRole('link')[0]?.focus();
  // From `vans3`, down leads to `on-call` and right to the last control of that row. Down from the
  // button starts at the row's own link, so it reaches the next row and not another button.
  expect(['ArrowDown', 'ArrowRight', 'ArrowDown', 'ArrowUp'].map(press)).toEqual([
    'on-call',
    'Archive #on-call',
    'vans, 3 unread',
    'on-call',
  ]);
  expect(stops()).toEqual(['on-call']);
});

// Zero and null must stay apart: a chosen 0 hides the number even with 7 of their own, while null
// falls back to those 7.
test.each([
  ['of what the person chose to see, though it is none', { chosen: 0, mine: 7 }, 'Inbox'],
  ['of their own until they chose', { chosen: null, mine: 7 }, 'Inbox7'],
])('the inbox counts the tickets %s', async (_, counts, expected) => {
  answers['/tickets/counts'] = counts;
  await open();
  // The counts come with a request of their own that `open` does not wait for, so the check is
  // repeated until it holds.
  await vi.waitFor(() => expect(links('Main')[1]).toBe(expected));
});

test('a right click puts a channel into a group, where there are groups', async () => {
  await open();
  const rightClick = () => fireEvent.contextMenu(screen.getByRole('link', { name: 'tea' }));
  // False: the browser's own menu stays away.
  expect(rightClick()).toBe(false);
  expect(openDialog).toHaveBeenCalledWith({ name: 'moveToGroup', channelId: 'tea' });
});

test('without groups a right click is the browser’s, and none can be made', async () => {
  answers['/chat/sidebar'] = { ...side, groups: undefined };
  await open();
  // True means that nobody prevented the default: with `groups` undefined the channel is not
  // movable.
  expect(fireEvent.contextMenu(screen.getByRole('link', { name: 'tea' }))).toBe(true);
  expect(screen.queryByRole('button', { name: 'New group' })).toBeNull();
});

test.each([
  ['without the permission', [], []],
  ['with it', ['varno.manage'], ['Live chat', 'Approvals', 'Connected apps', 'Halvo Support access']],
] as const)('an owner’s settings for those who manage, %s', async (_, permissions, expected) => {
  await open(permissions);
  // Picks out the pages in question, so other settings pages can come or go without touching this
  // test. The role is owner in both cases; the permission alone makes the difference.
  const managing = /Live chat|Approvals|Connected apps|Support access/;
  expect(links('Settings').filter((name) => managing.test(name ?? ''))).toEqual(expected);
});
