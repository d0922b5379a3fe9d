/*
 * Draws the notes under a sent message, one for each special thing that is true of it:
 * password-protected, recalled, sent from another app, or brought in from before. The conditions
 * are independent, so several notes can stand together, in a fixed order. The recall note joins
 * two sentences: who recalled it and when, and what the customer is left with.
 */
import type { TicketMessage } from '#shared/records/messages.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { translate } from '#web/foundation/words.ts';
import { secureLinkStateText } from './message-texts.ts';
import { Note } from './note.tsx';

/**
 * The locked case comes first because recalling such an e-mail ends its link, so the sentences
 * about still having the e-mail would not fit.
 */
function afterRecall({ locked, recalled }: TicketMessage): string {
  if (locked) return translate('The link no longer works.');
  // The follow-up may still wait, or never have been written.
  if (!recalled?.followedUp) return translate('The customer still has the email.');
  return translate('The customer still has the email; the follow-up asked them to disregard it.');
}

/**
 * A component of its own because useAgoText is a hook: OutgoingNotes draws this part under a
 * condition, where a hook may not be called directly.
 */
function WhoRecalled({ at, by }: NonNullable<TicketMessage['recalled']>) {
  const when = useAgoText(at);
  return translate('Recalled by {name} {when}.', { name: by?.name ?? translate('Former member'), when });
}

/** What one should know of a sent message beside its words. */
export function OutgoingNotes({ message }: { message: TicketMessage }) {
  const { locked, recalled, sentOutside, historic } = message;
  return (
    <>
      {locked && (
        <Note tone="lilac" badge={translate('Password-protected')}>
          {secureLinkStateText(locked)}
        </Note>
      )}
      {recalled && (
        <Note tone="warn" badge={translate('Recalled')}>
          <WhoRecalled {...recalled} /> {afterRecall(message)}
        </Note>
      )}
      {sentOutside && (
        <Note tone="lilac" badge={translate('Sent outside Halvo Varno')}>
          {translate('Written in the mailbox’s own email app, and added here from its Sent folder.')}
        </Note>
      )}
      {historic && (
        <Note tone="lilac" badge={translate('Sent before Halvo Varno')}>
          {translate('Brought in from the mailbox’s Sent folder.')}
        </Note>
      )}
    </>
  );
}
