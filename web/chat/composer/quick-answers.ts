import type { ChatMessage } from '#shared/records/chat.ts';
import { type QuickReplies, useQuickReplies } from '#web/ai/public/quick-replies.ts';
import type { MessageSender } from '../data/use-message-sender.ts';

/** The message that one would answer: the newest that somebody wrote. Calls and presentations are no questions. */
export const lastAnswerableMessage = (messages: readonly ChatMessage[]): ChatMessage | undefined =>
  messages.findLast(
    ({ author, deleted, kind, call, presentation }) =>
      author !== null && !deleted && kind !== 'system' && !call && !presentation,
  );

/** Suggested answers to it, unless the person has said something since. */
export function useQuickAnswers(message: ChatMessage | undefined, { pending }: MessageSender): QuickReplies {
  const isTheirs = message?.kind === 'text' && message.clientKey === undefined && pending.length === 0;
  return useQuickReplies(isTheirs ? { place: 'chat', message: message.id } : null);
}
