/*
 * Draws one message as a list item, and decides what can be done with it there. `MessageRow` sends
 * plain system messages to their own row and all others to `WrittenRow`. That one gathers the
 * state of editing, picking and quick reactions, then hands the same message and conversation to
 * head, body and actions. Rights are worked out once, before drawing, and reach the parts as
 * callbacks that are there or missing.
 */
import { Pin } from 'lucide-react';
import { memo, useState } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { TicketCard } from '#shared/records/ticket-card.ts';
import { wholeDate } from '#web/foundation/ago.tsx';
import { shortTimeText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { ShownIcon } from '#web/help/public/shown-tag.tsx';
import { authorName } from '../public/author-name.ts';
import { closeQuickReactions, openQuickReactions, useQuickReactionsOf } from '../reactions/open-bar.ts';
import { QuickReactBar } from '../reactions/quick-react-bar.tsx';
import { MessageActions } from './message-actions.tsx';
import { MessageBody } from './message-body.tsx';
import { isSaidByCard } from './message-cards.tsx';
import { MessageHead, UrgentBadge } from './message-head.tsx';
import style from './message-row.module.css';
import { QuotedMessage } from './quoted-message.tsx';
import { canReplyTo, useReplyActions } from './reply-context.tsx';
import { RowAvatar } from './row-avatar.tsx';
import type { RowConversation } from './row-conversation.ts';
import { messageElementId } from './scroll-to-message.ts';
import { SentMark } from './sent-mark.tsx';
import { SystemMessageRow } from './system/system-message-row.tsx';
import { usePicked } from './use-picked.ts';
import { useReached } from './use-reached.ts';

type MessageRowProps = {
  message: ChatMessage;
  /**
   * Compared by reference like the other properties, since the row is wrapped in `memo`. An object
   * made anew on each render would draw every row again.
   */
  conversation: RowConversation;
  /** Where the page shows the message a second time. */
  elementId?: string;
  /** It goes on what stands above it, so it shows no picture and no name. */
  isCompact?: boolean;
  /**
   * Gets the id of the message that starts the thread. Keep the function the same between renders,
   * or `memo` saves nothing.
   */
  onOpenThread?: ((rootId: string) => void) | undefined;
  onOpenDiscussion?: ((ticket: TicketCard) => void) | undefined;
};

/** One message with everything that it carries. It is drawn anew only when something of it changes. */
export const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  // A call is told by the system too, and yet somebody's: its card says the rest.
  return props.message.kind === 'system' && !isSaidByCard(props.message) ? (
    <SystemMessageRow message={props.message} conversation={props.conversation} />
  ) : (
    <WrittenRow {...props} />
  );
});

/**
 * A component of its own, so that none of its hooks run for the plain system messages.
 */
function WrittenRow({
  message,
  conversation,
  elementId = messageElementId(message.id),
  isCompact = false,
  onOpenThread,
  onOpenDiscussion,
}: MessageRowProps) {
  // `clientKey` is there only on the reader's own messages, and with it comes the `SentMark`.
  const { id, author, app, deleted, clientKey, quote, parentId } = message;
  // Null where nothing around the row takes replies; then no reply is offered.
  const reply = useReplyActions();
  // Kept in the row because several parts depend on it: the menu starts it, the body shows the
  // form, and the actions and the mark for answering go away meanwhile.
  const [isEditing, setEditing] = useState(false);
  // The buttons, and the time in a compact row, are left out until the pointer or the focus has
  // come to the row.
  const { isReached, reach } = useReached();
  const picked = usePicked();
  // Looked up by element and not by message: when the page shows a message twice, the bar opens
  // only in the row where it was asked for.
  const quick = useQuickReactionsOf(elementId);
  // A long press takes the place of the buttons.
  if (quick?.byFinger && picked.isPicked) picked.leave();
  // Used three times below: for the mark on the element, for the button and for the bar itself. If
  // the conversation is archived while the bar is open, the bar disappears.
  const canReact = !deleted && !conversation.archived;
  // Includes the check for null, which is why `onReply` below can call `reply.set` without asking
  // again.
  const canReply = reply !== null && canReplyTo(message, conversation);
  // Only a message without a parent can open a thread. A reply gets undefined, and so shows
  // neither the button nor the count of replies.
  const openThread = onOpenThread && parentId === null ? () => onOpenThread(id) : undefined;
  // A compact row has no head, so what the head would tell moves: pin, shown mark, sent mark and
  // time into the gutter, the urgent badge above the text. A pinned compact row shows the pin and
  // leaves out the time.
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions, jsx-a11y/click-events-have-key-events -- the keys reach its buttons by themselves
    <li
      id={elementId}
      tabIndex={-1}
      data-reactable={canReact || undefined}
      data-answerable={canReply && !isEditing ? id : undefined}
      className={classes(
        style.row,
        isCompact && style.compact,
        picked.isPicked && style.picked,
        canReply && style.answerable,
      )}
      onPointerEnter={reach}
      onFocus={reach}
      onClick={picked.onClick}
    >
      <span className={style.gutter}>
        {!isCompact && (
          <RowAvatar
            membershipId={author?.membershipId}
            seed={author?.membershipId ?? app?.id}
            name={authorName(message)}
          />
        )}
        {isCompact && message.pinned && <Pin role="img" aria-label={translate('Pinned')} />}
        {isCompact && <ShownIcon kind="message" itemId={id} />}
        {isCompact && clientKey && <SentMark id={id} isSmall />}
        {isCompact && isReached && !message.pinned && (
          <time {...wholeDate(message.at)}>{shortTimeText(message.at)}</time>
        )}
      </span>
      <div className={style.content}>
        {!isCompact && <MessageHead message={message}>{clientKey && <SentMark id={id} />}</MessageHead>}
        {isCompact && message.urgent && <UrgentBadge />}
        {quote && !deleted && <QuotedMessage quote={quote} />}
        <MessageBody
          message={message}
          conversation={conversation}
          isEditing={isEditing}
          onEdited={() => setEditing(false)}
          onOpenThread={openThread}
          onOpenDiscussion={onOpenDiscussion}
        />
      </div>
      {isReached && !deleted && !isEditing && !quick && (
        <div className={style.actions}>
          <MessageActions
            message={message}
            conversation={conversation}
            onEdit={() => setEditing(true)}
            onReact={canReact ? () => openQuickReactions(elementId) : undefined}
            onReply={canReply ? () => reply.set(message) : undefined}
            onOpenThread={openThread}
          />
        </div>
      )}
      {quick && canReact && (
        <div>
          <QuickReactBar message={message} offersCopy={quick.byFinger} onClose={closeQuickReactions} />
        </div>
      )}
    </li>
  );
}
