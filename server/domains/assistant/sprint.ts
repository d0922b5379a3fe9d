/** The tickets that wait for somebody, to be answered one after the other. */
import type { Member } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { answerWaits } from '#server/domains/tickets/public/drafting.ts';
import { aboutTickets } from '#server/domains/tickets/public/for-today.ts';
import { ticketsWaitingFor } from '#server/domains/tickets/public/ticket-lines.ts';
import type { InboxSprint, SibboAnswer } from '#shared/records/sibbo.ts';
import { actionFor } from './actions/stored.ts';
import { plainAnswer } from './shown-answer.ts';

/** Nobody answers more in one go. */
const MOST = 200;

export function sprintFor(member: Member): InboxSprint {
  if (!member.permissions.includes('ticket.work')) return { tickets: [] };
  // No further than that: of thousands, each would be looked up.
  const waiting = ticketsWaitingFor(member)
    .values()
    .filter(({ id }) => !answerWaits(id))
    .take(MOST)
    .toArray();
  const about = aboutTickets(waiting.map(({ id }) => id));
  return {
    tickets: waiting.map(({ id, customer }) => ({
      id,
      customer: customer?.name || customer?.email || null,
      category: about.get(id)?.category ?? null,
      preview: about.get(id)?.preview ?? '',
    })),
  };
}

/** The reply that Sibbo proposed before and nobody has pressed, as long as its ticket is as it was. */
export function waitingReply(member: Member, ticketId: string): SibboAnswer | undefined {
  const waiting = get<{ id: string; answer: string | null; sample: number | null }>(
    sql`select sibboActions.id, answer, sample
        from sibboActions join tickets on tickets.id = ${ticketId} left join sibboTurns on sibboTurns.id = turnId
          left join ticketDrafts on ticketDrafts.ticketId = tickets.id
        where membershipId = ${member.membershipId} and doneAt is null and sibboActions.status = 'proposed'
          and kind = 'ticket.reply' and payload ->> 'ticketId' = ${ticketId} and changedAt <= since
          -- The card says what the draft said, or there is none.
          and case when ticketDrafts.id is null then not (card ->> 'isDraft') else card ->> 'isDraft' and updatedAt <= since end
        order by sibboActions.createdAt desc limit 1`,
  );
  return (
    waiting && {
      ...plainAnswer(waiting.answer ?? '', waiting.sample === 1),
      actions: [actionFor(member, waiting.id)],
    }
  );
}
