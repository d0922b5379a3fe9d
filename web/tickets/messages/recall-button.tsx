/*
 * Recalls a sent e-mail after a confirmation, with an optional follow-up to the customer. The text
 * of the follow-up lives in a store, not in the dialog, and starts from a suggested wording until
 * somebody edits it. Confirming passes the text, or null for none, to the recall, and the toast
 * then reports what was done.
 */
import { Undo2 } from 'lucide-react';
import { useState } from 'react';
import type { TicketMessage } from '#shared/records/messages.ts';
import { TICKET_LIMITS } from '#shared/vocabulary/tickets.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { recallMessage } from '../queries.ts';
import { followUpFor, followUpStore } from '../reply/follow-up.ts';
import { useTicketAction } from '../use-ticket-action.ts';
import type { CardProps } from './card-props.ts';
import style from './recall-button.module.css';

/**
 * Takes e-mails written to the customer that have left: no automatic replies, and none recalled
 * before. A delivery of null or "failed" means there is nothing out there to recall, while any
 * other delivery state counts as sent.
 */
function canBeRecalled({ kind, via, autoReply, recalled, delivery }: TicketMessage): boolean {
  const hasLeft = delivery !== null && delivery !== 'failed';
  return kind === 'out' && via === 'email' && !autoReply && !recalled && hasLeft;
}

/** No mail system takes an e-mail back: recalling marks it for the team and sends a follow-up. */
export function RecallButton({ message, ticketId }: CardProps) {
  const { id, to, locked } = message;
  const toast = useToast();
  const [isAsking, setAsking] = useState(false);
  // The draft is kept per member and per message, so follow-ups to two messages do not mix.
  // Cancelling closes the dialog and leaves the draft as it is.
  const store = followUpStore(useMe().me.membership?.id, id);
  // Uses ?? and not ||, so a box the user has emptied stays empty. With || the suggested text
  // would come back as soon as the last letter was deleted, and sending no follow-up would be
  // impossible.
  const followUp = useStore(store).text ?? followUpFor(message);
  // The success handler takes the text that was sent as its second argument, so the toast speaks
  // of a follow-up when there was one. A locked e-mail recalled without a follow-up gives
  // "Recalled. The link no longer works."; the parts that do not apply are filtered out before
  // joining.
  const recalling = useTicketAction(
    (text: string | null) => recallMessage(ticketId, id, text),
    (_, text) => {
      setAsking(false);
      toast(
        [
          translate('Recalled.'),
          locked && translate('The link no longer works.'),
          text && translate('The follow-up is on its way; Undo it on the ticket if you need to.'),
        ]
          .filter(Boolean)
          .join(' '),
      );
    },
  );
  // Stands after the hooks, since React needs the same hooks on each render and this answer
  // changes once the message is recalled.
  if (!canBeRecalled(message)) return null;
  return (
    <>
      <IconButton
        size="sm"
        label={translate('Recall')}
        icon={<Undo2 className="icon-flip" />}
        onClick={() => setAsking(true)}
      />
      <ConfirmDialog
        open={isAsking}
        title={translate('Recall this email?')}
        text={
          <div className={style.text}>
            <p>
              {locked
                ? translate(
                    'This email was password-protected, so its link stops working the moment you recall it. Nobody can open it any more. A follow-up email is optional: leave the box empty to send none.',
                  )
                : translate(
                    'An email already in {to}’s inbox cannot be taken back: no mail system lets a sender delete it. Halvo Varno marks it as recalled here and sends this follow-up, which waits the usual undo time so you can stop it. Add the corrected words below if you have them.',
                    { to: to[0] ?? translate('the customer') },
                  )}
            </p>
            <TextArea
              label={translate('Follow-up email')}
              rows={6}
              maxLength={TICKET_LIMITS.reply}
              value={followUp}
              onChange={({ target }) => store.set({ text: target.value })}
            />
          </div>
        }
        confirmLabel={translate('Recall')}
        busy={recalling.isPending}
        onConfirm={() => recalling.mutate(followUp.trim() || null)}
        onCancel={() => setAsking(false)}
      />
    </>
  );
}
