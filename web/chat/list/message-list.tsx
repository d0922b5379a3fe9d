import type { ReactNode } from 'react';
import type { Conversation, TicketCard } from '#shared/records/chat.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { translate } from '#web/foundation/words.ts';
import type { MessageSender } from '../data/use-message-sender.ts';
import type { MessagePages } from '../data/use-messages.ts';
import { MessageRow } from './message-row.tsx';

/** `messages` and the rest of `MessagePages` are the `pages` of `useConversationMessages`; a thread has `messages` only. */
export type MessageListProps = Pick<MessagePages, 'messages'> &
  Partial<MessagePages> & {
    conversation: Conversation;
    sender: MessageSender;
    /** Absent where there are no threads. */
    onOpenThread?: (rootId: string) => void;
    onOpenDiscussion?: (ticket: TicketCard) => void;
    /** Leaves an older stretch for the newest messages. */
    onLatest?: () => void;
    /** The list holds the replies of a thread: it keeps no read mark. */
    inThread?: boolean;
    /** What stands there before the first message. */
    empty?: ReactNode;
    /** The id of a message to scroll to as soon as it is loaded. */
    show?: string | null;
    onShown?: () => void;
  };

/** The scrolling column of a conversation. Give each conversation, and each place that it is opened at, a `key` of its own. */
export function MessageList({ conversation, messages, sender, onOpenThread, empty }: MessageListProps) {
  const name = conversationTitle(conversation);
  return (
    <ol aria-label={translate('Messages in {name}', { name })}>
      {messages.length + sender.pending.length === 0 && empty}
      {messages.map((message) => (
        <MessageRow
          key={message.id}
          message={message}
          conversation={conversation}
          onOpenThread={onOpenThread}
        />
      ))}
    </ol>
  );
}
