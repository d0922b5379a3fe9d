/*
 * Lets a team member react to a message with an emoji and shows the reactions it already has.
 * Picking an emoji sends nothing: it is kept in state, a dialog shows the e-mail the customer
 * would get, and confirming sends it. Existing reactions are drawn as chips, and a chip becomes a
 * button when the reader may take that reaction back.
 */
import { SmilePlus } from 'lucide-react';
import { useState } from 'react';
import type { Reaction } from '#shared/records/messages.ts';
import { reactionSentence } from '#shared/vocabulary/emails.ts';
import { inEnglish } from '#shared/words.ts';
import { EmojiButton } from '#web/foundation/compose/emoji-button.tsx';
import { rememberEmoji } from '#web/foundation/compose/recent-emoji.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { addReaction, removeReaction } from '../queries.ts';
import { useTicketAction } from '../use-ticket-action.ts';
import type { CardProps } from './card-props.ts';
import style from './reactions.module.css';

/** A reaction goes to the customer as a short e-mail, so it is asked about first. */
export function ReactButton({ message: { id, from }, ticketId }: CardProps) {
  const toast = useToast();
  // The fallback is English whatever the reader's language, because the name goes into the
  // sentence for the customer, which is marked as English below.
  const name = useMe().me.user.displayName || inEnglish('You');
  // Holds the picked emoji and also decides whether the dialog is open: null means closed. That is
  // why the texts below need a fallback for null, and why onConfirm checks it before sending.
  const [emoji, setEmoji] = useState<string | null>(null);
  const reacting = useTicketAction(
    (reaction: string) => addReaction(ticketId, id, reaction),
    () => {
      // Runs after the reaction was sent, and clearing the emoji is what closes the dialog.
      setEmoji(null);
      toast(translate('Sent'));
    },
  );
  return (
    <>
      <EmojiButton
        size="sm"
        label={translate('React')}
        icon={<SmilePlus />}
        onPick={(picked, close) => {
          // The emoji is remembered as recent when it is picked, so it counts even if the dialog
          // is then cancelled. The picker closes before the dialog opens.
          rememberEmoji(picked);
          close();
          setEmoji(picked);
        }}
      />
      <ConfirmDialog
        open={emoji !== null}
        title={translate('Email {reaction} to {to}?', {
          reaction: emoji ?? '',
          to: from.email ?? translate('the customer'),
        })}
        text={
          <>
            <p>{translate('They get a short email:')}</p>
            <blockquote lang="en" dir="ltr" className={style.sentence}>
              {translate('“{text}”', { text: reactionSentence(name, emoji ?? '') })}
            </blockquote>
            <p>{translate('The reaction also shows here for the team.')}</p>
          </>
        }
        confirmLabel={translate('Send')}
        busy={reacting.isPending}
        onConfirm={() => emoji && reacting.mutate(emoji)}
        onCancel={() => setEmoji(null)}
      />
    </>
  );
}

export function MessageReactions({ message: { id, reactions }, ticketId, mayReply }: CardProps) {
  // One action serves the whole list, so while one removal is under way, isPending disables all
  // the chips that can be removed. The emoji is enough to name the reaction, as it is also the key
  // of each list item.
  const removing = useTicketAction((emoji: string) => removeReaction(ticketId, id, emoji));
  if (reactions.length === 0) return null;
  return (
    <ul className={style.reactions}>
      {reactions.map((reaction) => (
        <li key={reaction.emoji}>
          <Chip
            reaction={reaction}
            isBusy={removing.isPending}
            onRemove={mayReply && reaction.mine ? () => removing.mutate(reaction.emoji) : undefined}
          />
        </li>
      ))}
    </ul>
  );
}

/**
 * Without onRemove the chip is plain text. The list passes it when the reader may reply and the
 * reaction is their own.
 */
type ChipProps = { reaction: Reaction; isBusy: boolean; onRemove: (() => void) | undefined };

/**
 * Shows the emoji and its count, such as "👍 2", with the names of the people in the tooltip. The
 * button form is marked as pressed, because it stands for a reaction the reader has made and a
 * click takes it back.
 */
function Chip({ reaction: { emoji, count, people }, isBusy, onRemove }: ChipProps) {
  const names = withCommas(people.map(({ name }) => name));
  const words = `${emoji} ${count}`;
  if (!onRemove) {
    return (
      <span className={controls.chip} title={names}>
        {words}
      </span>
    );
  }
  return (
    <PlainButton
      aria-pressed="true"
      className={controls.chip}
      title={names}
      disabled={isBusy}
      onClick={onRemove}
    >
      {words}
    </PlainButton>
  );
}
