import { queryOptions } from '@tanstack/react-query';
import type { Conversation, MentionAccess } from '#shared/records/chat.ts';
import type { MentionMemory } from '#shared/rules/conversations.ts';
import { apiRequest } from '#web/foundation/api.ts';

/** Who cannot see the ticket that is discussed, and what the writer can do about it. */
export const mentionAccessQuery = ({ id, kind, ticket, can }: Conversation) =>
  queryOptions({
    queryKey: ['varno', 'chat', 'mention-access', id],
    meta: {
      staleOn: {
        people: true,
        settings: true,
        ticket: ({ ticketId, more = [] }) => [ticketId, ...more].includes(ticket?.id ?? ''),
      },
    },
    queryFn: () => apiRequest<MentionAccess>('GET', `/chat/conversations/${id}/mention-access`),
    staleTime: 60_000,
    enabled: kind === 'ticket' && can.post,
  });

export const rememberMentionChoice = (choice: MentionMemory) =>
  apiRequest('PUT', '/me/mention-rules', choice);
