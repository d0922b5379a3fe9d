/*
 * Draws a message's reactions as chips with their counts, and on request the list of who reacted.
 * The outer component follows the pending wishes and mounts the inner one only when there is a
 * wish or a reaction. The inner one gets both joined from `useReactions`, and each chip calls its
 * `toggle`. A long press on the bar opens the names in a floating list, which reads the same
 * reactions.
 */
import { type PointerEvent, useId, useRef, useState, useSyncExternalStore } from 'react';
import type { ChatMessage, ChatReaction } from '#shared/records/chat.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useMe } from '#web/foundation/me.tsx';
import menu from '#web/foundation/ui/menu.module.css';
import { placeBeside } from '#web/foundation/ui/place-beside.ts';
import { useFloating } from '#web/foundation/ui/use-floating.ts';
import { useLongPress } from '#web/foundation/ui/use-long-press.ts';
import { translate, withinSentence } from '#web/foundation/words.ts';
import { messageReactions, reactedByText, reactionLabel } from './message-reactions.ts';
import { subscribeWishes, wishesFor } from './own-reactions.ts';
import style from './reactions.module.css';
import { useReactions } from './use-reactions.ts';

/**
 * Options for `useLongPress`. Mouse and pen are not accepted, so holding them on a chip does not
 * open the names.
 */
export const heldByFinger = {
  ms: 450,
  vibrateMs: 10,
  accepts: ({ pointerType }: PointerEvent) => pointerType === 'touch',
};

type ReactionBarProps = { message: ChatMessage; isLocked: boolean };

/** Hundreds of rows have no reactions: they only follow whether the person adds one. */
export function ReactionBar(props: ReactionBarProps) {
  const { message } = props;
  // The snapshot changes only with this message's own wishes, so a reaction elsewhere does not
  // redraw this row.
  const wished = useSyncExternalStore(subscribeWishes, () => wishesFor(message.id));
  // The wish has to count by itself: the first reaction on a message would otherwise stay hidden
  // until the message is updated.
  return wished || messageReactions(message).length > 0 ? <Reactions {...props} /> : null;
}

/** Who reacted how. A press joins in or takes one's own back; a finger held on it shows the names. */
function Reactions({ message, isLocked }: ReactionBarProps) {
  const ownId = useMe().me.membership?.id;
  const { reactions, toggle } = useReactions(message);
  const id = useId();
  const [showsPeople, setShowsPeople] = useState(false);
  const longPress = useLongPress(() => setShowsPeople(true), heldByFinger);
  // Reached when the only reaction is one's own and is being taken back: the message still has it,
  // the wish already removes it.
  if (reactions.length === 0) return null;
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- the names are also each button's label
    <div
      className={style.bar}
      aria-controls={showsPeople ? id : undefined}
      {...longPress}
      onContextMenu={(event) => event.preventDefault()}
    >
      {reactions.map((reaction) => {
        // For a heart from Ben and oneself the label reads "Love it: Ben and You" in English; the
        // title puts the same two parts into a sentence.
        const [who, what] = [reactedByText(reaction, ownId), reactionLabel(reaction)];
        return (
          <button
            key={reaction.emoji}
            type="button"
            className={classes(controls.chip, style.chip)}
            aria-pressed={reaction.mine}
            aria-label={translate('{what}: {who}', { what, who })}
            title={translate('{who} reacted with {what}', { who, what: withinSentence(what) })}
            disabled={isLocked}
            onClick={() => toggle(reaction)}
          >
            <span className={style.emoji}>{reaction.emoji}</span>
            {reaction.count}
          </button>
        );
      })}
      {showsPeople && <People {...{ id, reactions, ownId }} onClose={() => setShowsPeople(false)} />}
    </div>
  );
}

type PeopleProps = {
  id: string;
  reactions: readonly ChatReaction[];
  ownId: string | undefined;
  onClose: () => void;
};

function People({ id, reactions, ownId, onClose }: PeopleProps) {
  const ref = useRef<HTMLUListElement>(null);
  // The callback gets the list and the element it belongs to, and asks for a place above it,
  // aligned left.
  useFloating(ref, (list, bar) => placeBeside(list, bar, { align: 'left', up: true }), onClose);
  return (
    <ul ref={ref} id={id} popover="manual" className={classes(menu.menu, style.people)}>
      {reactions.map((reaction) => (
        <li key={reaction.emoji}>
          <span className={style.emoji}>{reaction.emoji}</span>
          {reactedByText(reaction, ownId)}
        </li>
      ))}
    </ul>
  );
}
