import { memo } from 'react';
import type { ChatMessage, Conversation, TicketCard } from '#shared/records/chat.ts';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { authorName } from './author-name.ts';

/** What rows need to know of their conversation: nothing that changes with every message. */
export type RowConversation = Omit<Conversation, 'unread' | 'lastReadSeq' | 'lastMessageAt'>;

export type MessageRowProps = {
  message: ChatMessage;
  conversation: RowConversation;
  /** It goes on what stands above it, so it shows no picture and no name. */
  isCompact?: boolean;
  onOpenThread?: ((rootId: string) => void) | undefined;
  onOpenDiscussion?: ((ticket: TicketCard) => void) | undefined;
};

/** One message with everything that it carries. */
export const MessageRow = memo(function MessageRow({ message }: MessageRowProps) {
  return (
    <li id={`msg-${message.id}`}>
      <b>{authorName(message)}</b>
      <ChatText text={message.text} mentions={message.mentions} />
    </li>
  );
});
