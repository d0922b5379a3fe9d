/*
 * Chooses the words for whom a ticket waits on, and says whether that is the reader. The checks
 * run from the most particular to the most general, and the first that fits decides.
 */
import type { TicketHead } from '#shared/records/tickets.ts';
import { heldByOther } from '#shared/vocabulary/tickets.ts';
import type { WaitingOn } from '#web/foundation/badges.tsx';
import { translate } from '#web/foundation/words.ts';

type Waiting = Pick<TicketHead, 'status' | 'automatic' | 'internal' | 'assignee' | 'waitingOn' | 'client'>;

/** What a ticket's badge says of whom it waits on; null where the status says it all. */
export function waitingOnLabel(ticket: Waiting, myMembershipId: string | undefined): WaitingOn | null {
  const { status, automatic, internal, waitingOn, client } = ticket;
  // For the answers that do not point at the reader.
  const onOthers = (text: string) => ({ text, onYou: false });

  // Must come before the status check, because a ticket held by somebody else gets its text
  // whatever the status.
  const holder = heldByOther(ticket, myMembershipId);
  if (holder) return onOthers(translate('Waiting on {name}', { name: holder.name }));
  if (status !== 'waiting' || automatic) return null;
  if (waitingOn?.kind === 'member') {
    const { membershipId, name } = waitingOn.person;
    // Without a membership id of one's own this never matches, and the name is shown.
    if (membershipId === myMembershipId) return { text: translate('Waiting on you'), onYou: true };
    return onOthers(translate('Waiting on {name}', { name }));
  }
  // The client may have been unlinked since; then the text does without a name.
  if (waitingOn?.kind === 'client') {
    return onOthers(
      client ? translate('Waiting on client {name}', { name: client.name }) : translate('Waiting on client'),
    );
  }
  return onOthers(internal ? translate('Waiting on team member') : translate('Waiting on customer'));
}
