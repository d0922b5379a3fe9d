import { useEffect, useMemo, useSyncExternalStore } from 'react';
import type { ChatGif } from '#shared/records/chat.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import type { Outgoing, PendingMessage } from './pending-message.ts';
import {
  allPending,
  discardMessage,
  restoreMessages,
  retryMessage,
  sendMessages,
  showPlace,
  subscribePending,
} from './sending.ts';

/** Sends a composer's messages into one conversation, or into one of its threads. */
export type MessageSender = {
  /** The thread's first message. */
  parentId: string | null;
  /** What is on its way there or did not arrive, oldest first. */
  pending: readonly PendingMessage[];
  /** Several messages go one after the other. Ends when all have ended, and never fails. */
  send: (...messages: Outgoing[]) => Promise<void>;
  sendGif: (gif: ChatGif) => Promise<void>;
  retry: (message: PendingMessage) => void;
  discard: (message: PendingMessage) => void;
};

/** `onSend`: the person has just sent something new. What failed earlier does not count. */
export function useMessageSender(
  conversationId: string,
  parentId: string | null = null,
  onSend?: () => void,
): MessageSender {
  const toast = useToast();
  const writerId = useMe().me.membership?.id ?? '';
  useEffect(() => restoreMessages(writerId, toast), [writerId, toast]);
  useEffect(() => showPlace({ conversationId, parentId }, toast), [conversationId, parentId, toast]);

  const all = useSyncExternalStore(subscribePending, allPending);
  const pending = useMemo(
    () =>
      all.filter(
        (message) =>
          message.conversationId === conversationId &&
          message.parentId === parentId &&
          message.writerId === writerId,
      ),
    [all, conversationId, parentId, writerId],
  );
  return useMemo(() => {
    const send = (...messages: Outgoing[]) => {
      onSend?.();
      return sendMessages({ writerId, conversationId, parentId }, messages, toast);
    };
    return {
      parentId,
      pending,
      send,
      sendGif: (gif) => send({ text: '', gif }),
      retry: (message) => retryMessage(message, toast),
      discard: discardMessage,
    };
  }, [pending, writerId, conversationId, parentId, onSend, toast]);
}
