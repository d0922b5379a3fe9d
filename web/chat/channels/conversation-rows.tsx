/*
 * Lists conversations as links, each with an icon, a title, a second line and, where there is
 * something unread, a count. Each link sits in a SwipeRow, which gets an archive handler only for
 * channels the person may manage, and only if the caller supplied one. Messages are fetched ahead
 * when a row is pressed, before the click opens the conversation.
 */
import { Link } from 'react-router';
import type { Conversation } from '#shared/records/chat.ts';
import { ConversationIcon, conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { countText, relativeTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { usePrefetchMessages } from '../data/prefetch.ts';
import { SwipeRow } from './swipe-row.tsx';
import style from './team-chat-page.module.css';

type ConversationRowsProps = {
  rows: readonly Conversation[];
  /** They are channels to choose from. */
  toBrowse?: boolean;
  /**
   * Leave it out and no row can be archived from this list.
   */
  onArchive?: (conversation: Conversation) => void;
};

export function ConversationRows({ rows, toBrowse = false, onArchive }: ConversationRowsProps) {
  // A hook may not be called inside the map, so the list takes one function here and each row
  // calls it with its own id. Pointer down comes before the click, which gives the fetch a head
  // start.
  const prefetch = usePrefetchMessages();
  return (
    <ul className={panel.rows}>
      {rows.map((conversation) => {
        const { id, kind, unread, memberCount, can } = conversation;
        const name = conversationTitle(conversation);
        // May be undefined or false. Spreading either adds nothing, so SwipeRow then receives no
        // onArchive prop at all.
        const canArchive = onArchive && kind === 'channel' && can.manage;
        return (
          <li key={id}>
            <SwipeRow label={name} {...(canArchive && { onArchive: () => onArchive(conversation) })}>
              <Link
                to={`/app/chat/${id}`}
                className={classes(panel.row, unread > 0 && style.unread)}
                onPointerDown={() => prefetch(id)}
              >
                <ConversationIcon conversation={conversation} />
                <span className={panel.text}>
                  <span dir="auto" className={text.clip} title={name}>
                    {name}
                  </span>
                  <small dir="auto" className={text.clip}>
                    {aboutText(conversation)}
                  </small>
                </span>
                {unread > 0 && (
                  <span
                    role="img"
                    aria-label={translate('{n} unread', { n: unread })}
                    className={controls.count}
                  >
                    {countText(unread)}
                  </span>
                )}
                {toBrowse && <small>{membersText(memberCount)}</small>}
              </Link>
            </SwipeRow>
          </li>
        );
      })}
    </ul>
  );
}

/**
 * For a channel, || and not ?? matters: an empty description, like a null one, falls back to the
 * member count and does not leave the line blank. Other kinds show when the last message came.
 */
function aboutText({ kind, description, memberCount, lastMessageAt }: Conversation): string {
  if (kind === 'channel') return description || membersText(memberCount);
  return lastMessageAt
    ? translate('Last message {when}', { when: relativeTime(lastMessageAt) })
    : translate('No messages yet');
}

/**
 * Only exactly 1 takes the singular; 0 reads '0 members'.
 */
export const membersText = (n: number): string =>
  n === 1 ? translate('1 member') : translate('{n} members', { n });
