/*
 * Draws one conversation as a row, in one of two forms. Normally it is a link that can be swiped
 * to archive and held to move; while channels are being chosen, those the person may manage become
 * tick boxes instead. The row keeps no choice of its own: presses go to the callbacks, and what is
 * ticked comes back through picking.
 */
import { BellOff } from 'lucide-react';
import { Link } from 'react-router';
import type { Conversation } from '#shared/records/chat.ts';
import type { ArchiveForEveryone } from '#web/chat/channels/archive.tsx';
import { SwipeRow } from '#web/chat/channels/swipe-row.tsx';
import { usePrefetchMessages } from '#web/chat/data/prefetch.ts';
import { ConversationIcon, conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { countText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { useLongPress } from '#web/foundation/ui/use-long-press.ts';
import { translate } from '#web/foundation/words.ts';
import style from './phone-layout.module.css';

type PhoneRowProps = {
  c: Conversation;
  /** Someone else in it has the app open. */
  online?: boolean;
  /** Shows the other person in place of the kind's icon. */
  avatar?: boolean;
  /**
   * Left out, or for a conversation that is not a manageable channel, the row gets no archive
   * action.
   */
  onArchive?: ((conversation: Conversation) => void) | undefined;
  /** While channels are being chosen, the row is a tick box. */
  picking?: ArchiveForEveryone['picking'];
  /** A long press on a channel. */
  onHold?: ((conversationId: string) => void) | undefined;
};

/**
 * Direct messages and channels without the manage right stay links even during a choice, so they
 * cannot be ticked.
 */
export function PhoneRow({ picking = null, ...row }: PhoneRowProps) {
  const isChannel = row.c.kind === 'channel';
  return picking && isChannel && row.c.can.manage ? (
    <ChoiceRow c={row.c} picking={picking} />
  ) : (
    <LinkRow {...row} />
  );
}

/**
 * The label wraps the whole row, so a press anywhere on it ticks the box. The tick is read from
 * ids, so two rows for the same channel change together.
 */
function ChoiceRow({ c, picking }: { c: Conversation; picking: NonNullable<PhoneRowProps['picking']> }) {
  return (
    <label className={panel.row}>
      <input type="checkbox" checked={picking.ids.includes(c.id)} onChange={() => picking.toggle(c)} />
      <ConversationIcon conversation={c} />
      <span className={classes(panel.text, text.clip)}>{c.title}</span>
    </label>
  );
}

function LinkRow({ c, online = false, avatar = false, onArchive, onHold }: Omit<PhoneRowProps, 'picking'>) {
  const prefetch = usePrefetchMessages();
  // Hooks must run on every render, so the handlers are made even for rows without a hold. They
  // are attached further down only for a channel with onHold.
  const longPress = useLongPress(() => onHold?.(c.id));
  const isChannel = c.kind === 'channel';
  const isMuted = c.notify === 'muted';
  // When this is falsy, spreading it adds nothing, and SwipeRow gets no onArchive prop at all
  // rather than one that does nothing.
  const canArchive = onArchive && isChannel && c.can.manage;
  // Messages start loading when the finger goes down, ahead of the navigation that follows on
  // release. An unread count above 0 both styles the link and shows the badge; muting adds its own
  // style and the bell without hiding the count.
  return (
    <SwipeRow label={conversationTitle(c)} {...(canArchive && { onArchive: () => onArchive(c) })}>
      <Link
        to={`/app/chat/${c.id}`}
        className={classes(panel.row, style.row, c.unread > 0 && style.unread, isMuted && style.muted)}
        onPointerDownCapture={() => prefetch(c.id)}
        {...(onHold && isChannel && longPress)}
      >
        {avatar ? <OtherPerson c={c} /> : <ConversationIcon conversation={c} />}
        <span className={classes(panel.text, text.clip)}>{isChannel ? c.title : conversationTitle(c)}</span>
        {online && <i role="img" aria-label={translate('Online')} className={style.online} />}
        {isMuted && <BellOff />}
        {c.unread > 0 && (
          <span role="img" aria-label={translate('{n} unread', { n: c.unread })} className={controls.count}>
            {countText(c.unread)}
          </span>
        )}
      </Link>
    </SwipeRow>
  );
}

function OtherPerson({ c }: { c: Conversation }) {
  const { membership } = useMe().me;
  // Takes the first member who is not the person: for a conversation between me and Ann, that is
  // Ann.
  const other = c.members.find(({ membershipId }) => membershipId !== membership?.id);
  // Other kinds, and a direct conversation with nobody else in it, fall back to the ordinary icon.
  if (c.kind !== 'direct' || !other) return <ConversationIcon conversation={c} />;
  return <PersonAvatar membershipId={other.membershipId} name={other.name} size={26} />;
}
