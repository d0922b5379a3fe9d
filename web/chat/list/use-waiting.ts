import { useEffect, useMemo } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { makeQuote } from '#shared/vocabulary/chat-messages.ts';
import type { PendingMessage } from '../data/pending-message.ts';
import { forget } from '../data/sending.ts';

/**
 * Those of the reader's messages that are not among the loaded ones yet. The others have arrived, whatever became of the
 * server's answer: a row never shows twice.
 */
export function useWaiting(
  messages: readonly ChatMessage[],
  pending: readonly PendingMessage[],
): readonly PendingMessage[] {
  const loaded = useMemo(
    () => new Set(pending.length > 0 ? messages.map(({ clientKey }) => clientKey) : []),
    [messages, pending],
  );
  useEffect(() => {
    for (const { clientKey } of pending) if (loaded.has(clientKey)) forget(clientKey);
  }, [pending, loaded]);
  return useMemo(
    () =>
      pending
        .filter(({ clientKey }) => !loaded.has(clientKey))
        .map((message) => withQuoteOfNow(message, messages)),
    [pending, loaded, messages],
  );
}

/** Somebody may have deleted the words that it answers. */
function withQuoteOfNow(message: PendingMessage, messages: readonly ChatMessage[]): PendingMessage {
  const answered = message.quote && messages.find(({ id }) => id === message.quote?.id);
  return answered ? { ...message, quote: makeQuote(answered) } : message;
}
