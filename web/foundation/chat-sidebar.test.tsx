/*
 * Checks how unread conversations are ordered, how channels fall into sections, which path leads
 * to a conversation, and how the sidebar hook joins what the device kept with the server's answer.
 * The first three are plain function calls. For the last, a test fills the device's cache, sets
 * what the stubbed `fetch` does and only then renders the hook, which finds the cache through the
 * person and organization in `me`.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ChatSidebar, Conversation } from '#shared/records/chat.ts';
import type { Me } from '#shared/records/me.ts';
import { conversationPath } from '#shared/vocabulary/paths.ts';
import { sidebarSections, unreadConversations, useChatSidebar } from './chat-sidebar.tsx';
import { type HomeOwner, readHomeCache, writeHomeCache } from './device/home-cache.ts';
import { MeProvider } from './me.tsx';

/**
 * The cast lets a conversation do with three fields; code under test that reads another one gets
 * undefined.
 */
const talk = (id: string, unread = 0, lastMessageAt: string | null = null) =>
  ({ id, unread, lastMessageAt }) as Conversation;
const sideOf = (more: Partial<ChatSidebar>): ChatSidebar => ({
  channels: [],
  direct: [],
  myWork: { notifications: 0 },
  ...more,
});
const ids = (conversations: readonly Conversation[]) => conversations.map(({ id }) => id);

test('the newest unread conversation comes first, one without messages last, channels first on a tie', () => {
  // `read` has the latest date but nothing unread, so it drops out. `new` is from 8 January; `old`
  // and `as old` share 1 January, where the channel goes first; `empty` has no date and comes
  // last.
  const side = sideOf({
    channels: [talk('empty', 1), talk('old', 2, '2026-01-01'), talk('read', 0, '2026-01-09')],
    direct: [talk('new', 1, '2026-01-08'), talk('as old', 1, '2026-01-01')],
  });
  expect(ids(unreadConversations(side))).toEqual(['new', 'old', 'as old', 'empty']);
});

// In the second row `gone` matches no channel and is skipped, the group keeps its own order, `c`
// before `a`, and `b`, which no group names, is left for the rest.
test.each([
  ['without groups', undefined, [], ['a', 'b', 'c']],
  [
    'with a channel that is gone',
    [{ id: 'g', name: 'G', conversationIds: ['c', 'gone', 'a'] }],
    [['c', 'a']],
    ['b'],
  ],
])('channels by section, %s', (_, groups, grouped, others) => {
  const sections = sidebarSections(sideOf({ channels: [talk('a'), talk('b'), talk('c')], groups }));
  expect(sections.groups.map(({ channels }) => ids(channels))).toEqual(grouped);
  expect(ids(sections.rest)).toEqual(others);
});

const owner: HomeOwner = { userId: 'ann', organizationId: 'o'.repeat(36) };
/**
 * Carries the same two ids as `owner`; with others the hook would look for another person's cache.
 */
const me = { user: { id: owner.userId }, organization: { id: owner.organizationId } } as Me;
/**
 * Differs from `answered` in the count alone, 1 against 2, which tells the two sources apart.
 */
const kept = sideOf({ myWork: { notifications: 1 } });
const answered = sideOf({ myWork: { notifications: 2 } });
/**
 * Shared by the tests, and taking the stub off `fetch` does not reset it, so each test that opens
 * the sidebar first sets its own answer.
 */
const server = vi.fn<() => Promise<Response>>();

beforeEach(() => {
  // Otherwise a sidebar kept by one test would show up in the next.
  localStorage.clear();
  vi.stubGlobal('fetch', server);
});
afterEach(() => vi.unstubAllGlobals());

function open() {
  // A new client for each call shares no answers between tests. Without `retry: false` the query
  // would try again with growing pauses, and `isError` would come too late for `waitFor`.
  const queries = new QueryClient({ defaultOptions: { queries: { retry: false, staleTime: 10_000 } } });
  const wrapper = ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={queries}>
      <MeProvider me={me} refresh={async () => {}}>
        {children}
      </MeProvider>
    </QueryClientProvider>
  );
  return renderHook(useChatSidebar, { wrapper }).result;
}

// A ticket's conversation opens on the ticket's page, and the thread is left out of the path;
// without its `ticket` it falls back to the chat path.
test.each([
  ['/app/chat/c1', { id: 'c1', kind: 'channel' as const }, undefined],
  ['/app/chat/c1?thread=m1', { id: 'c1', kind: 'channel' as const }, 'm1'],
  [
    '/app/tickets/t1#discussion',
    { id: 'c1', kind: 'ticket' as const, ticket: { id: 't1', number: 7 } },
    'm1',
  ],
  ['/app/chat/c1', { id: 'c1', kind: 'ticket' as const }, undefined],
])('a conversation is at %s', (path, conversation, threadId) => {
  expect(conversationPath(conversation, threadId)).toBe(path);
});

test('what the device kept shows until the server answers, and the answer is kept in its place', async () => {
  writeHomeCache(owner, kept);
  // Held open, so that the time before the answer can be looked at.
  const answer = Promise.withResolvers<Response>();
  server.mockReturnValue(answer.promise);
  const before = localStorage.getItem(`varno.home.${owner.organizationId}`);
  const sidebar = open();
  expect(sidebar.current.data).toEqual(kept);
  // Showing what was kept must not write it again: the stored text is still the same, character
  // for character.
  expect(localStorage.getItem(`varno.home.${owner.organizationId}`)).toBe(before);
  answer.resolve(Response.json(answered));
  await waitFor(() => expect(sidebar.current.data).toEqual(answered));
  expect(readHomeCache(owner)).toEqual(answered);
});

test('when the server does not answer, what was kept stays', async () => {
  writeHomeCache(owner, kept);
  server.mockRejectedValue(new Error('offline'));
  const sidebar = open();
  await waitFor(() => expect(sidebar.current.isError).toBe(true));
  // Checked after the error has arrived, since the failure itself must not empty the list.
  expect(sidebar.current.data).toEqual(kept);
});
