/** Words on cards that nobody got: nothing that somebody wrote is gone. */
import { Link } from 'react-router';
import type { SibboAction } from '#shared/records/sibbo.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { useIsInReply, writeReplyOn } from '#web/tickets/public/write-reply-on.ts';
import style from './actions.module.css';
import { unsentWords } from './use-actions.tsx';
import { actionEditableField } from './words.ts';

/** What the person is writing on a card; null while they are not. */
export const unsavedWords = (actionId: string) =>
  unsentStore<{ text: string | null }>(`sibbo-card.${actionId}`, { text: null });

/** The card was pressed in another window, or another one took its place, while the person was still writing on it. */
export function useUnusedWords({ id, status, card }: SibboAction): string | null {
  const words = useStore(unsavedWords(id)).text?.trim() ?? '';
  const isUsed = status === 'proposed' || words === '' || words === actionEditableField(card)?.text.trim();
  return isUsed ? null : words;
}

type UnusedWordsProps = { actionId: string; children: string };

export const UnusedWords = ({ actionId, children }: UnusedWordsProps) => (
  <div className={style.rows}>
    <p className={style.small}>{translate('You were still writing this. It was not used:')}</p>
    <p className={style.written} dir="auto">
      {children}
    </p>
    <div className={style.buttons}>
      <Button size="sm" variant="ghost" onClick={() => unsavedWords(actionId).set({ text: null })}>
        {translate('Discard')}
      </Button>
    </div>
  </div>
);

type UnsentWordsProps = { action: SibboAction; onLeave: () => void };

/** Leads to where the words of a reply go on that was not sent. */
export function UnsentWords({ action, onLeave }: UnsentWordsProps) {
  const unsent = unsentWords(action);
  if (unsent) return <ReplyBoxLink {...unsent} onLeave={onLeave} />;
  // Those of other emails and notes have no box: they can be copied here.
  const isLost = action.status === 'failed' && action.kind !== 'ticket.reply';
  const words = isLost ? actionEditableField(action.card)?.text : undefined;
  return (
    words && (
      <p className={style.written} dir="auto">
        {words}
      </p>
    )
  );
}

type ReplyBoxLinkProps = NonNullable<ReturnType<typeof unsentWords>> & Pick<UnsentWordsProps, 'onLeave'>;

function ReplyBoxLink({ ticketId, number, words, onLeave }: ReplyBoxLinkProps) {
  const writerId = useMe().me.membership?.id ?? '';
  // The box is this device's, and may have been emptied since.
  const isThere = useIsInReply(writerId, ticketId, words);
  return (
    <p className={style.small}>
      <Link
        to={`/app/tickets/${ticketId}`}
        className={text.link}
        onClick={() => {
          if (!isThere) writeReplyOn(writerId, ticketId, words);
          onLeave();
        }}
      >
        {isThere
          ? translate('Its words are in the reply box of #{number}', { number })
          : translate('Put its words into the reply box of #{number}', { number })}
      </Link>
    </p>
  );
}
