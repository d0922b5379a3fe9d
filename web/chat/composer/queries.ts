import { queryOptions } from '@tanstack/react-query';
import type { CommandAnswer, LateCommandAnswer } from '#shared/records/apps.ts';
import type { ChatCommand, Conversation, MentionAccess } from '#shared/records/chat.ts';
import type { RunCommand } from '#shared/rules/apps.ts';
import type { MentionMemory } from '#shared/rules/conversations.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { translateSaid } from '#web/foundation/words.ts';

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

/** What a command is for, and what to type behind it. An app says that in its own words. */
export const commandWords = ({
  app,
  description,
  usageHint,
}: ChatCommand): Pick<ChatCommand, 'description' | 'usageHint'> =>
  app
    ? { description, usageHint }
    : { description: translateSaid(description), usageHint: usageHint && translateSaid(usageHint) };

/** The same client key runs it once, and answers the same. */
export const runAppCommand = (conversationId: string, command: RunCommand) =>
  apiRequest<CommandAnswer>('POST', `/chat/conversations/${conversationId}/commands`, command);

/** What apps answered later, for the person alone. */
export const lateAnswersQuery = queryOptions({
  queryKey: ['varno', 'chat', 'command-answers'],
  meta: { staleOn: { command_answers: true } },
  queryFn: () => readList<LateCommandAnswer>('/chat/command-answers'),
});

export const putLateAnswerAway = (id: string) => apiRequest('DELETE', `/chat/command-answers/${id}`);
