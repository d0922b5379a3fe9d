/*
 * Reads and changes the messages that wait to be sent later. One query serves both a single
 * conversation and the whole list, each under its own cache key, and the hook over it is what the
 * screens use. The other functions are plain requests that leave the cache alone; their callers
 * see to what follows.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { ScheduledMessage, SentMessage } from '#shared/records/chat.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import type { WritingPlace } from '../data/pending-message.ts';

export const readScheduled = (conversationId: string) =>
  readList<ScheduledMessage>(`/chat/conversations/${conversationId}/scheduled`);

/** Of one conversation with its threads, or of all. */
const scheduledQuery = (conversationId?: string) =>
  queryOptions({
    queryKey: ['varno', 'chat', 'scheduled', conversationId ?? 'all'],
    meta: { staleOn: { scheduled: true } },
    queryFn: () =>
      conversationId ? readScheduled(conversationId) : readList<ScheduledMessage>('/chat/scheduled'),
    // Only the view is filtered: the cached list keeps sent messages. Those that are being sent or
    // have failed stay visible.
    select: (messages) => messages.filter(({ status }) => status !== 'sent'),
  });

/** What the person has written to be sent later. */
export const useScheduledMessages = (conversationId?: string) =>
  useQuery({ ...scheduledQuery(conversationId), enabled: !useIsGuest() });

/** Absent is what the message does not have. */
type MessageForLater = {
  text: string;
  mentions: readonly string[];
  sendAt: string;
  fileIds?: readonly string[];
  linkIds?: readonly string[];
  quoteId?: string;
  urgent?: boolean;
  draftKey?: string;
  knownDraft?: string;
};

/**
 * The conversation goes into the address, while parentId joins the body only when the message
 * belongs to a thread.
 */
export const scheduleMessage = ({ conversationId, parentId }: WritingPlace, message: MessageForLater) =>
  apiRequest<ScheduledMessage>('POST', `/chat/conversations/${conversationId}/scheduled`, {
    ...message,
    ...(parentId && { parentId }),
  });

/**
 * Without text, only the time is given as a change.
 */
export const changeScheduled = (id: string, changes: { sendAt: string; text?: string }) =>
  apiRequest<ScheduledMessage>('PATCH', `/chat/scheduled/${id}`, changes);

export const sendScheduled = (id: string) => apiRequest<SentMessage>('POST', `/chat/scheduled/${id}/send`);

export const deleteScheduled = (id: string) => apiRequest('DELETE', `/chat/scheduled/${id}`);
