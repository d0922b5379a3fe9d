/*
 * Reads the team's usual reactions, and adds or removes the person's own on a message. Both
 * changes go through `askAgain` and are answered with the whole message.
 */
import { queryOptions } from '@tanstack/react-query';
import type { ChatMessage, UsualReactions } from '#shared/records/chat.ts';
import type { Reaction } from '#shared/vocabulary/chat.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { askAgain } from '#web/foundation/ask-again.ts';

/** What the team usually reacts with. Not for guests. */
export const usualReactionsQuery = queryOptions({
  queryKey: ['varno', 'chat', 'reactions', 'usual'],
  meta: { staleOn: {} },
  // Fresh for ten minutes and kept in the cache even when unused, because `quickReactions` reads
  // it there without asking the server.
  queryFn: () => apiRequest<UsualReactions>('GET', '/chat/reactions/usual'),
  staleTime: 10 * 60_000,
  gcTime: Number.POSITIVE_INFINITY,
});

/** One with a name of its own, or any emoji. */
export type ReactionKey = { reaction: Reaction | null; emoji: string };

const pathOf = (messageId: string) => `/chat/messages/${messageId}/reactions`;

export const addReaction = (messageId: string, { reaction, emoji }: ReactionKey) =>
  askAgain(() => apiRequest<ChatMessage>('POST', pathOf(messageId), reaction ? { reaction } : { emoji }));

/**
 * Takes the name where there is one, otherwise the emoji, which must be encoded to stand in a
 * path.
 */
export const removeReaction = (messageId: string, { reaction, emoji }: ReactionKey) =>
  askAgain(() =>
    apiRequest<ChatMessage>('DELETE', `${pathOf(messageId)}/${encodeURIComponent(reaction ?? emoji)}`),
  );
