import { useQuery } from '@tanstack/react-query';
import {
  Fragment,
  type PointerEvent,
  type ReactNode,
  useDeferredValue,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import type { TicketCard } from '#shared/records/ticket-card.ts';
import { makeQuote } from '#shared/vocabulary/chat-messages.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { dayLabel } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { useIsGuest, useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { useLongPress } from '#web/foundation/ui/use-long-press.ts';
import { translate } from '#web/foundation/words.ts';
import { useJustSent } from '../data/just-sent.ts';
import type { MessageSender } from '../data/use-message-sender.ts';
import type { MessagePages } from '../data/use-messages.ts';
import { openQuickReactions } from '../reactions/open-bar.ts';
import { usualReactionsQuery } from '../reactions/queries.ts';
import { heldByFinger } from '../reactions/reaction-bar.tsx';
import { useTranslatedMessages } from '../rows/in-other-languages.ts';
import { MessageRow } from '../rows/message-row.tsx';
import { PendingMessageRow } from '../rows/pending-message-row.tsx';
import { useRenewedTarget, useReplyActions } from '../rows/reply-context.tsx';
import { useRowConversation } from '../rows/row-conversation.ts';
import { useTabStop, walkMessages } from '../rows/row-keys.ts';
import { messageElementId } from '../rows/scroll-to-message.ts';
import { useSteady } from '../rows/steady.ts';
import { BackToLatest } from './back-to-latest.tsx';
import { continuesWithPending, firstAfter, type ListedMessage, listed } from './grouping.ts';
import style from './messages.module.css';
import { useStayAtEnd } from './stay-at-end.ts';
import { ToFirstNew } from './to-first-new.tsx';
import { useReadMark } from './use-read-mark.ts';
import { useReadOut } from './use-read-out.ts';
import { useSeenLive } from './use-seen-live.ts';
import { useShown } from './use-shown.ts';
import { useSwipeToReply } from './use-swipe-to-reply.ts';
import { useVisit, type Visit } from './use-visit.ts';
import { useWaiting } from './use-waiting.ts';

/** `messages` and the rest of `MessagePages` are the `pages` of `useConversationMessages`; a thread has `messages` only. */
type MessageListProps = Pick<MessagePages, 'messages'> &
  Partial<MessagePages> & {
    conversation: Conversation;
    /** The place at which it is opened, when that is not the end. At each it begins anew. */
    around?: number | undefined;
    sender: MessageSender;
    /** Absent where there are no threads. */
    onOpenThread?: (rootId: string) => void;
    onOpenDiscussion?: (ticket: TicketCard) => void;
    /** Leaves an older stretch for the newest messages. */
    onLatest?: () => void;
    /** The list holds the replies of a thread: it keeps no read mark. */
    inThread?: boolean;
    /** Scrolls with the messages, above the first one. */
    above?: ReactNode;
    /** What stands there before the first message. */
    empty?: ReactNode;
    /** The id of a message to scroll to as soon as it is loaded. */
    show?: string | null;
    onShown?: () => void;
  };

/** How high a message usually is. */
const ROW_PX = 50;

/** The scrolling column of a conversation; it takes the height that is left. Give each conversation a `key` of its own. */
export function MessageList({ around, ...props }: MessageListProps) {
  const visit = useVisit(props.conversation, props.inThread ?? false);
  return <List key={around} visit={visit} {...props} />;
}

function List({
  conversation,
  visit,
  messages,
  sender,
  onOpenThread,
  onOpenDiscussion,
  hasMore = false,
  loadMore,
  loadingMore = false,
  hasNewer = false,
  loadNewer,
  loadingNewer = false,
  onLatest,
  inThread = false,
  above,
  empty,
  show = null,
  onShown,
}: Omit<MessageListProps, 'around'> & { visit: Visit }) {
  const ownId = useMe().me.membership?.id;
  const { readSeq, setReadSeq, hadNews } = visit;
  const scroller = useRef<HTMLDivElement>(null);
  const log = useRef<HTMLDivElement>(null);
  const end = useRef<HTMLDivElement>(null);

  const waiting = useWaiting(messages, sender.pending);
  // They come after the newest message.
  const pending = hasNewer ? [] : waiting;
  const rows = useMemo(() => listed(messages, readSeq, ownId), [messages, readSeq, ownId]);
  // What fills the screen comes first, and the rest right after it: nothing moves when it is added above.
  const isWhole = useDeferredValue(true, show !== null);
  const drawn = isWhole ? rows : rows.slice(-Math.ceil(innerHeight / ROW_PX));
  useReadOut(log, isWhole && !loadingMore && !loadingNewer);
  const rowConversation = useRowConversation(conversation);
  const openThread = useSteady(onOpenThread);
  const openDiscussion = useSteady(onOpenDiscussion);

  // What waits for a line goes by itself: whoever reads elsewhere by then stays there.
  const sending = pending.findLast(({ failed, waits }) => !failed || waits);
  const newest = messages.at(-1);
  // A card comes without waiting in the list, and its writer wants to see it as well.
  const sent = useJustSent(newest?.id ?? '') ? newest?.clientKey : undefined;
  const isAtEnd = useStayAtEnd(scroller, sending?.clientKey ?? sent, !hasNewer);
  useShown(show, onShown);
  const [goal, setGoal] = useState<string | null>(null);
  useShown(goal, () => {
    // The button goes, and the keys go on from where it led.
    if (goal) document.getElementById(messageElementId(goal))?.focus({ preventScroll: true });
    setGoal(null);
  });
  const firstNew = hadNews || readSeq > 0 ? firstAfter(readSeq, messages, ownId) : undefined;
  const hasLine = rows.some(({ isFirstUnread }) => isFirstUnread);
  useSeenLive(hasLine, hadNews, isAtEnd, () => newest && setReadSeq(newest.seq));
  useTabStop(newest?.id);
  useReadMark(end, conversation.id, inThread || hasNewer ? null : (newest?.seq ?? null), readSeq);
  const reply = useReplyActions();
  useRenewedTarget(messages);
  useTranslatedMessages(messages);
  const longPress = useLongPress(openReactionsAt, { ...heldByFinger, accepts: isOnMessage });
  useQuery({ ...usualReactionsQuery, enabled: !useIsGuest(), notifyOnChangeProps: [] });
  useSwipeToReply(scroller, (id) => {
    const message = messages.find((one) => one.id === id);
    if (message) reply?.set(message);
  });

  const name = conversationTitle(conversation);
  const shared = {
    conversation: rowConversation,
    onOpenThread: inThread ? undefined : openThread,
    onOpenDiscussion: openDiscussion,
  };
  return (
    <>
      {firstNew && isWhole && !inThread && !hasNewer && (
        <ToFirstNew
          {...{ scroller, visit }}
          conversationId={conversation.id}
          first={firstNew}
          isCutOff={hasMore && firstNew === messages[0]}
          onFound={(message, isLoaded) => {
            if (isLoaded) setGoal(message.id);
            else reply?.jump(makeQuote(message));
          }}
        />
      )}
      <div ref={scroller} className={classes(style.scroller, inThread && style.thread)} {...longPress}>
        <div className={style.column}>
          {above}
          {hasMore && isWhole && (
            <div className={classes(style.more, style.earlier)}>
              <Button variant="ghost" size="sm" busy={loadingMore} onClick={loadMore}>
                {translate('Show earlier messages')}
              </Button>
            </div>
          )}
          {messages.length + pending.length === 0 && empty}
          {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- the rows take the focus */}
          <div
            ref={log}
            role="log"
            aria-label={translate('Messages in {name}', { name })}
            aria-live="off"
            onKeyDown={walkMessages}
          >
            {inStretches(drawn).map(([stretch, rows]) => (
              <ol key={stretch} className={style.stretch}>
                {rows.map(({ message, isFirstOfDay, isFirstUnread, isCompact }) => (
                  <Fragment key={message.id}>
                    {isFirstOfDay && (
                      <li className={style.day}>
                        <Day time={message.at} />
                      </li>
                    )}
                    {isFirstUnread && (
                      <li className={classes(style.day, style.new)}>{translate('New messages')}</li>
                    )}
                    <MessageRow message={message} isCompact={isCompact} {...shared} />
                  </Fragment>
                ))}
              </ol>
            ))}
            {pending.length > 0 && (
              <ol>
                {pending.map((message, place) => (
                  <PendingMessageRow
                    key={message.clientKey}
                    message={message}
                    sender={sender}
                    isCompact={place > 0 || continuesWithPending(newest, ownId, message.at)}
                  />
                ))}
              </ol>
            )}
          </div>
          {hasNewer && (
            <div className={classes(style.more, style.later)}>
              <Button variant="ghost" size="sm" busy={loadingNewer} onClick={loadNewer}>
                {translate('Show later messages')}
              </Button>
            </div>
          )}
          <div ref={end} />
        </div>
      </div>
      <BackToLatest
        key={String(hasNewer)}
        {...{ scroller, isAtEnd, messages }}
        onLatest={hasNewer ? onLatest : undefined}
      />
    </>
  );
}

/** "Today" is another day after midnight. */
const Day = ({ time }: { time: string }) => useAgoText(time, dayLabel);

/** What takes touches itself, or shows something larger. */
const TAKES_TOUCHES = 'a, button, input, textarea, video, audio, img, canvas, [popover]';

const isOnMessage = ({ pointerType, target }: PointerEvent) =>
  pointerType === 'touch' &&
  target instanceof Element &&
  target.closest('[data-reactable]') !== null &&
  !target.closest(TAKES_TOUCHES);

function openReactionsAt(target: Element): void {
  const row = target.closest('[data-reactable]');
  if (row) openQuickReactions(row.id, true);
}

const STRETCH = 50;

/** Always the same messages together, whatever is loaded before and after them: the browser skips those out of sight. */
const inStretches = (rows: readonly ListedMessage[]) =>
  Map.groupBy(rows, ({ message }) => Math.floor(message.seq / STRETCH))
    .entries()
    .toArray();
