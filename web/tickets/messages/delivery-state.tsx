/*
 * Tells below an outgoing message what became of it: a quiet line while it is under way, a note
 * with a badge when something went wrong, and nothing once it was sent. `delivery` picks the case,
 * and `deliveryError` the words within a failure or a bounce. Sending again is offered after a
 * failure alone, and just to those who may reply.
 */
import { Link } from 'react-router';
import text from '#web/foundation/look/text.module.css';
import { mailErrorText } from '#web/foundation/mail-errors.ts';
import { translate } from '#web/foundation/words.ts';
import type { CardProps } from './card-props.ts';
import { bounceReasonText } from './message-texts.ts';
import { Note } from './note.tsx';
import { ResendButton } from './resend-button.tsx';

/** Whether an e-mail reached its customer. Nothing for one that did. */
export function DeliveryState({ message, ticketId, mayReply }: CardProps) {
  // The two flags are asked before the delivery: a message sent outside can have a null delivery
  // as well, and would otherwise read “Sending…” for good.
  const { id, delivery, deliveryError, sentOutside, historic } = message;
  // Those left by themselves.
  if (sentOutside || historic) return null;
  switch (delivery) {
    // Null stands for no outcome yet, not for an unknown one. The status role lets screen readers
    // announce the line.
    case null:
      return (
        <p role="status" className={`${text.small} ${text.muted}`}>
          {translate('Sending…')}
        </p>
      );
    // A failure without a reason gets the words for 'unknown'. One that needs its mailbox
    // reconnected also gets the way there, whether or not the person may reply.
    case 'failed':
      return (
        <>
          <Note tone="bad" badge={translate('Not sent')}>
            {mailErrorText(deliveryError ?? 'unknown')}
            {deliveryError === 'reconnect_to_send' && (
              <>
                {' '}
                <Link to="/app/mailboxes" className={text.link}>
                  {translate('Open Mailboxes')}
                </Link>{' '}
                {translate('An Owner or Administrator can reconnect it.')}
              </>
            )}
          </Note>
          {mayReply && <ResendButton ticketId={ticketId} messageId={id} />}
        </>
      );
    // When just a copy bounced, the note is milder and says so. A bounce without a reason is null
    // here and falls to the second note.
    case 'bounced':
      return deliveryError === 'cc_bounced' ? (
        <Note tone="lemon" badge={translate('Copy not delivered')}>
          {bounceReasonText(deliveryError)}
        </Note>
      ) : (
        <Note tone="bad" badge={translate('Not delivered')}>
          {bounceReasonText(deliveryError)}
        </Note>
      );
    case 'complained':
      return (
        <Note tone="lemon" badge={translate('Marked as spam')}>
          {translate('The customer received it and marked it as spam. Ask before writing to them again.')}
        </Note>
      );
    case 'dev_outbox':
      return (
        <Note tone="lemon" badge={translate('Not sent')}>
          {translate('Development: this mailbox has no outgoing server, so the reply stayed in Halvo Varno.')}
        </Note>
      );
    case 'sent':
      return null;
  }
}
