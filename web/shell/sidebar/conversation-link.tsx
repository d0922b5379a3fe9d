import { BellOff } from 'lucide-react';
import { memo } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { usePrefetchMessages } from '#web/chat/data/prefetch.ts';
import { ConversationIcon } from '#web/foundation/chat-sidebar.tsx';
import { countText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Count, SidebarLink } from '#web/foundation/ui/sidebar-link.tsx';
import { translate } from '#web/foundation/words.ts';
import { openDialog } from '../frame/dialogs.tsx';
import { useIsCurrent } from './current-path.ts';
import style from './sidebar.module.css';

type ConversationLinkProps = {
  conversation: Conversation;
  /** Shows how many messages are unread. Without it the row is strong, and the number only read out. */
  isCounted?: boolean;
  /** Someone else in it has the app open. */
  isOnline?: boolean;
  /** A channel that the person can put into one of their groups. */
  isMovable?: boolean;
};

/** Drawn anew only when its conversation changes: a busy team's list changes every few seconds. */
export const ConversationLink = memo(function ConversationLink({
  conversation,
  isCounted = false,
  isOnline = false,
  isMovable = false,
}: ConversationLinkProps) {
  const prefetch = usePrefetchMessages();
  const { id, title, unread } = conversation;
  const isMuted = conversation.notify === 'muted';
  const path = `/app/chat/${id}`;
  return (
    <SidebarLink
      to={path}
      isCurrent={useIsCurrent(path)}
      name={title}
      icon={<ConversationIcon conversation={conversation} />}
      className={classes(unread > 0 && style.unread, isMuted && style.muted)}
      onPointerDown={() => prefetch(id)}
      onContextMenu={(event) => {
        if (!isMovable) return;
        event.preventDefault();
        openDialog({ name: 'moveToGroup', channelId: id });
      }}
    >
      {isMuted && <BellOff />}
      {isOnline && (
        <i
          role="img"
          aria-label={translate('Online')}
          title={translate('Has Halvo Varno open')}
          className={style.online}
        />
      )}
      {unread > 0 &&
        (isCounted ? (
          <Count label={translate('{n} unread', { n: unread })}>{countText(unread)}</Count>
        ) : (
          <span className={text.hidden}>{translate(', {n} unread', { n: unread })}</span>
        ))}
    </SidebarLink>
  );
});
