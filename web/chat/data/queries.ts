/** What team chat reads and changes on the server. */

import { queryOptions } from '@tanstack/react-query';
import type {
  ChatDraft,
  ChatGif,
  ChatMessage,
  ChatThread,
  Conversation,
  MessagePage,
  ReadMark,
  SentMessage,
} from '#shared/records/chat.ts';
import type { CreatedTicket } from '#shared/records/ticket-card.ts';
import type { NewCard } from '#shared/rules/chat.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import type { Priority } from '#shared/vocabulary/tickets.ts';
import { apiRequest, LONG_PATIENCE_MS, queryString, readList } from '#web/foundation/api.ts';
import type { GivenAccess, WritingPlace } from './pending-message.ts';
import { type PagePlace, readAgain, readFirst, type Stretch } from './stretch.ts';
import { withCards } from './with-cards.ts';

const POLL_MS = 30_000;

/** The newest messages, or those beside a place. */
export const readPage = (conversationId: string, { limit = 50, ...place }: PagePlace) =>
  withCards(
    apiRequest<MessagePage>(
      'GET',
      `/chat/conversations/${conversationId}/messages${queryString({ ...place, limit })}`,
    ),
    ({ messages }) => messages,
  );

/**
 * What is loaded of a conversation, oldest message first: the newest ones, or those around a place. Screens read it
 * through `useConversationMessages`, which also loads more.
 */
export const messagesQuery = (conversationId: string, around?: number) =>
  queryOptions({
    queryKey: [...messagesKey(conversationId), ...(around === undefined ? [] : ['at', around])],
    // Of other events followMessages reads only the messages that they are about.
    meta: { staleOn: { call: (event) => event.conversationId === conversationId } },
    queryFn: ({ client, queryKey }) => {
      const read = (place: PagePlace) => readPage(conversationId, place);
      const loaded = () => client.getQueryData<Stretch>(queryKey);
      // A poll asks for what is new; whoever marks the messages as stale doubts all of them.
      const everything = client.getQueryState(queryKey)?.isInvalidated ?? false;
      return loaded() ? readAgain(read, loaded, everything) : readFirst(read, around);
    },
    refetchInterval: POLL_MS,
    // Whoever comes back finds the conversation as it was. What is kept of it is short.
    gcTime: HOUR_MS,
    // Messages that did not change stay the same objects: joining the pages takes care of it.
    structuralSharing: false,
  });
/** Whatever is loaded of one conversation, or of all. */
export const messagesKey = (conversationId?: string) =>
  ['varno', 'chat', 'messages', ...(conversationId === undefined ? [] : [conversationId])] as const;

export const readMessage = (id: string) =>
  withCards(apiRequest<ChatMessage>('GET', `/chat/messages/${id}`), (message) => [message]);

export const threadQuery = (rootId: string) =>
  queryOptions({
    queryKey: ['varno', 'chat', 'thread', rootId],
    meta: {
      staleOn: {
        message: ({ messageId, parentId }) => messageId === rootId || parentId === rootId,
        file: ({ state }) => state !== 'arriving',
      },
    },
    queryFn: () =>
      withCards(apiRequest<ChatThread>('GET', `/chat/messages/${rootId}/thread`), ({ root, replies }) => [
        root,
        ...replies,
      ]),
    refetchInterval: POLL_MS,
  });

export const pinsQuery = (conversationId: string) =>
  queryOptions({
    queryKey: ['varno', 'chat', 'pins', conversationId],
    meta: {
      staleOn: { message: (event) => event.onlyChanged === true && event.conversationId === conversationId },
    },
    queryFn: () => readList<ChatMessage>(`/chat/conversations/${conversationId}/pins`),
  });

/** Absent is what the message does not have. */
export type NewMessage = {
  text: string;
  mentions: readonly string[];
  /** What people who are tagged under a ticket are let in to, when they do not see it. */
  access?: readonly GivenAccess[];
  clientKey: string;
  fileIds?: readonly string[];
  linkIds?: readonly string[];
  parentId?: string;
  quoteId?: string;
  urgent?: boolean;
  gif?: ChatGif;
  draftKey?: string;
  knownDraft?: string | undefined;
};

/** Its answer counts however late it comes. */
export const postMessage = (
  conversationId: string,
  message: NewMessage | NewCard,
  patience = LONG_PATIENCE_MS,
) => apiRequest<SentMessage>('POST', `/chat/conversations/${conversationId}/messages`, message, { patience });

export const postReadMark = (conversationId: string, seq: number) =>
  apiRequest<ReadMark | undefined>('POST', `/chat/conversations/${conversationId}/read`, { seq });

export const sayHi = (messageId: string) => apiRequest('POST', `/chat/messages/${messageId}/say-hi`);

export const readDrafts = () => readList<ChatDraft>('/chat/drafts');

/** Of text in any script, whose letters take up to three bytes. */
const MOST_LETTERS_ALIVE = 15_000;

/** `known`: what the server had, as far as the page knows. */
type DraftText = { text: string; draftKey: string; known?: string };

/** Somebody may close the page right after they stopped typing. Answers what stands there with words from another device. */
export const putDraft = ({ conversationId, parentId }: WritingPlace, draft: DraftText) =>
  apiRequest<{ text: string } | undefined>(
    'PUT',
    `/chat/conversations/${conversationId}/draft`,
    { parentId, ...draft },
    { keepalive: draft.text.length + (draft.known?.length ?? 0) < MOST_LETTERS_ALIVE },
  );

/** `mentions`: those of the message that the text still holds. */
export const editMessage = (id: string, text: string, mentions: readonly string[]) =>
  apiRequest<ChatMessage>('PATCH', `/chat/messages/${id}`, { text, mentions });

/** The team's conversation about a ticket. The first reader brings it into being. */
export const discussionQuery = (ticketId: string) =>
  queryOptions({
    queryKey: ['varno', 'chat', 'discussion', ticketId],
    meta: { staleOn: {} },
    queryFn: () => apiRequest<Conversation>('GET', `/tickets/${ticketId}/discussion`),
    staleTime: Number.POSITIVE_INFINITY,
  });

const pathOf = (messageId: string) => `/chat/messages/${messageId}`;

export const forwardMessage = (id: string, to: { conversationId: string; text: string } & Attempt) =>
  apiRequest<ChatMessage>('POST', `${pathOf(id)}/forward`, to);

export const makeTicket = (
  messageId: string,
  ticket: { subject: string; assigneeMembershipId: string | null; priority: Priority },
) => apiRequest<{ ticket: CreatedTicket }>('POST', `${pathOf(messageId)}/ticket`, ticket);

export const followThread = (rootId: string, following: boolean) =>
  apiRequest('PUT', `${pathOf(rootId)}/follow`, { following });

export const saveMessage = (id: string, saved: boolean) =>
  apiRequest(saved ? 'POST' : 'DELETE', `${pathOf(id)}/save`);
export const pinMessage = (id: string, pinned: boolean) =>
  apiRequest(pinned ? 'POST' : 'DELETE', `${pathOf(id)}/pin`);
export const deleteMessage = (id: string) => apiRequest('DELETE', pathOf(id));
