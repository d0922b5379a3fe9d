import { Undo2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { TicketMessage } from '#shared/records/messages.ts';
import { TICKET_LIMITS } from '#shared/vocabulary/tickets.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { recallMessage } from '../queries.ts';
import { useTicketAction } from '../use-ticket-action.ts';
import type { CardProps } from './card-props.ts';
import style from './recall-button.module.css';

function canBeRecalled({ kind, via, autoReply, recalled, delivery }: TicketMessage): boolean {
  const hasLeft = delivery !== null && delivery !== 'failed';
  return kind === 'out' && via === 'email' && !autoReply && !recalled && hasLeft;
}

const USUAL: { text: string | null } = { text: null };

/** No mail system takes an e-mail back: recalling marks it for the team and sends a follow-up. */
export function RecallButton({ message, ticketId }: CardProps) {
  const { id, to, locked } = message;
  const toast = useToast();
  const [isAsking, setAsking] = useState(false);
  // Stays when one only looks up something else and comes back.
  const writer = useMe().me.membership?.id;
  const store = unsentStore(`recall.${writer}.${id}`, USUAL);
  const followUp = useStore(store).text ?? followUpFor(message);
  const recalling = useTicketAction(
    (text: string | null) => recallMessage(ticketId, id, text),
    (_, text) => {
      setAsking(false);
      store.set(USUAL);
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
  // Also by a colleague, or by a request whose answer was lost.
  const isRecalled = message.recalled !== null;
  useEffect(() => {
    if (isRecalled) store.set(USUAL);
  }, [isRecalled, store]);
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

/** In English, whatever the sender's own language: the customer reads it. */
function followUpFor({ subject, at, locked }: TicketMessage): string {
  const email = subject ? `my earlier email “${subject}”` : 'my earlier email';
  const sentence = `Please disregard ${email} sent ${formatDateTime(at)}. It went out by mistake.`;
  return `${sentence}${locked ? ' Its link no longer works.' : ''}\n\n`;
}
