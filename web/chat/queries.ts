/** What team chat reads and changes on the server. */
import { queryOptions } from '@tanstack/react-query';
import type { ChatGif, ChatMessage, ChatThread, MessagePage, SentMessage } from '#shared/records/chat.ts';
import { apiRequest, queryString, readList } from '#web/foundation/api.ts';
import { readAgain, readFirst, type Stretch } from './data/stretch.ts';

const POLL_MS = 30_000;

type Place = { before?: number; after?: number; limit?: number };

/** The newest messages, or those beside a place. */
export const readPage = (conversationId: string, { limit = 50, ...place }: Place) =>
  apiRequest<MessagePage>(
    'GET',
    `/chat/conversations/${conversationId}/messages${queryString({ ...place, limit })}`,
  );

/**
 * What is loaded of a conversation, oldest message first: the newest ones, or those around a place. Screens read it
 * through `useConversationMessages`, which also loads more.
 */
export const messagesQuery = (conversationId: string, around?: number) =>
  queryOptions({
    queryKey: [...messagesKey(conversationId), ...(around === undefined ? [] : ['at', around])],
    queryFn: ({ client, queryKey }) => {
      const read = (place: Place) => readPage(conversationId, place);
      const loaded = () => client.getQueryData<Stretch>(queryKey);
      // A poll asks for what is new; whoever marks the messages as stale doubts all of them.
      const everything = client.getQueryState(queryKey)?.isInvalidated ?? false;
      return loaded() ? readAgain(read, loaded, everything) : readFirst(read, around);
    },
    refetchInterval: POLL_MS,
    // Whoever comes back finds the conversation as it was. What is kept of it is short.
    gcTime: 60 * 60_000,
    // Messages that did not change stay the same objects: joining the pages takes care of it.
    structuralSharing: false,
  });
export const messagesKey = (conversationId: string) => ['varno', 'chat', 'messages', conversationId];

export const readMessage = (id: string) => apiRequest<ChatMessage>('GET', `/chat/messages/${id}`);

export const threadQuery = (rootId: string) =>
  queryOptions({
    queryKey: ['varno', 'chat', 'thread', rootId],
    queryFn: () => apiRequest<ChatThread>('GET', `/chat/messages/${rootId}/thread`),
    refetchInterval: POLL_MS,
  });

export const pinsQuery = (conversationId: string) =>
  queryOptions({
    queryKey: ['varno', 'chat', 'pins', conversationId],
    queryFn: () => readList<ChatMessage>(`/chat/conversations/${conversationId}/pins`),
  });

/** Absent is what the message does not have. */
export type NewMessage = {
  text: string;
  mentions: readonly string[];
  clientKey: string;
  fileIds?: readonly string[];
  linkIds?: readonly string[];
  parentId?: string;
  quoteId?: string;
  urgent?: boolean;
  gif?: ChatGif;
  draftKey?: string;
};

export const postMessage = (conversationId: string, message: NewMessage) =>
  apiRequest<SentMessage>('POST', `/chat/conversations/${conversationId}/messages`, message);

export const postReadMark = (conversationId: string, seq: number) =>
  apiRequest('POST', `/chat/conversations/${conversationId}/read`, { seq });

export const sayHi = (messageId: string) => apiRequest('POST', `/chat/messages/${messageId}/say-hi`);
