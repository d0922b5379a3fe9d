/*
 * Provides sample chat records and a renderer for tests. The two builders start from complete
 * defaults, over which a test lays just the fields it cares about; the renderer wraps a component
 * in the providers for queries, the current person, toasts and routing.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { render } from '@testing-library/react';
import type { ReactElement } from 'react';
import { MemoryRouter } from 'react-router';
import type { ChatMessage, Conversation } from '#shared/records/chat.ts';
import type { Me } from '#shared/records/me.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';

/**
 * The base for a conversation's rights; a test grants single ones on top.
 */
const NO_RIGHTS: Conversation['can'] = {
  post: false,
  manage: false,
  rename: false,
  changeEmail: false,
  addMembers: false,
  removeMembers: false,
};

/**
 * Each field may be left out, and so may each right inside can. A plain Partial would ask for all
 * the rights as soon as one is given.
 */
type Given<Record extends { can: object }> = Partial<Omit<Record, 'can'>> & { can?: Partial<Record['can']> };

/** An open channel that the person has joined, and in which they may only read. */
export const conversationWith = ({ can, ...more }: Given<Conversation> = {}): Conversation => ({
  id: 'tea',
  kind: 'channel',
  title: 'tea',
  name: 'tea',
  description: null,
  private: false,
  self: false,
  members: [],
  memberCount: 3,
  guests: 0,
  joined: true,
  archived: false,
  unread: 0,
  lastReadSeq: 0,
  lastMessageAt: null,
  notify: 'all',
  rule: null,
  announceJoins: false,
  emailAddress: null,
  handedOver: false,
  formerNames: [],
  can: { ...NO_RIGHTS, ...can },
  ...more,
});

/**
 * The rights are taken out of the rest and merged on their own, or the final spread would replace
 * them whole. With edit set to true, the other three stay false.
 */
export const messageWith = ({ can, ...more }: Given<ChatMessage> = {}): ChatMessage => ({
  id: 'm1',
  conversationId: 'tea',
  seq: 1,
  parentId: null,
  kind: 'text',
  at: '2026-03-02T10:00:00.000Z',
  author: { membershipId: 'ben', name: 'Ben', guest: false, developer: false },
  text: 'The kettle is on.',
  mentions: [],
  linkNote: false,
  edited: false,
  deleted: false,
  pinned: false,
  urgent: false,
  saved: false,
  quote: null,
  files: [],
  links: [],
  replyCount: 0,
  lastReplyAt: null,
  can: { pin: false, edit: false, delete: false, makeTicket: false, ...can },
  ...more,
});

/**
 * Holds only some fields of the real type, hence the cast through unknown. Her id differs from
 * ben, the default author, so a default message is somebody else's.
 */
const me = {
  user: { id: 'ann', displayName: 'Ann' },
  membership: { id: 'ann', permissions: [] },
  organizations: [],
} as unknown as Me;

/** Shows a part of team chat to Ann. */
export function renderInChat(part: ReactElement) {
  // A new client for each call, so no cached answer passes from one test to the next. Without
  // retries, a failing query shows its error at once.
  const queries = new QueryClient({ defaultOptions: { queries: { retry: false } } });
  return render(
    <QueryClientProvider client={queries}>
      <MeProvider me={me} refresh={async () => {}}>
        <ToastProvider>
          <MemoryRouter>{part}</MemoryRouter>
        </ToastProvider>
      </MeProvider>
    </QueryClientProvider>,
  );
}
