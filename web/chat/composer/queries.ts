import { queryOptions } from '@tanstack/react-query';
import type { ChatCommand, Conversation, MentionAccess } from '#shared/records/chat.ts';
import type { MentionMemory } from '#shared/rules/conversations.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

const MENTION_ACCESS = ['varno', 'chat', 'mention-access'] as const;

/** Who cannot see the ticket that is discussed, and what the writer can do about it. */
export const mentionAccessQuery = ({ id, kind, ticket, can }: Conversation) =>
  queryOptions({
    queryKey: [...MENTION_ACCESS, id],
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

/** For when the person's own rules have changed, of which no event tells. */
export const readMentionAccessAgain = () => appQueryCache.invalidateQueries({ queryKey: MENTION_ACCESS });

export const rememberMentionChoice = (choice: MentionMemory) =>
  apiRequest('PUT', '/me/mention-rules', choice);

/** Not for guests. */
export const commandsQuery = queryOptions({
  queryKey: ['varno', 'chat', 'commands'],
  meta: { staleOn: { settings: true } },
  queryFn: () => readList<ChatCommand>('/chat/commands'),
  staleTime: 60_000,
});
