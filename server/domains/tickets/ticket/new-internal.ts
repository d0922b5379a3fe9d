/** Tickets that no customer wrote: something to be done, made by somebody of the team. */
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { all, anyOf, get, sql, write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { needFiles } from '#server/domains/files/public/access.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { type NewTicket, newTicketRule } from '#shared/rules/tickets.ts';
import { openInternalTicket } from '../public/internal-ticket.ts';
import { deleteTicket } from './deleted.ts';
import { setCategory } from './edits.ts';
import { ticketFor } from './ticket.ts';

export const newTicketRoute = route(
  'POST',
  '/tickets',
  { can: 'ticket.work', key: 'write', body: newTicketRule },
  ({ member, body }): { ticket: Ticket } =>
    write(() => ({ ticket: ticketFor(member, madeBefore(member, body) ?? makeTicket(member, body)) })),
);

const madeBy = ({ membershipId }: Member, clientKey: string) => `${membershipId} ${clientKey}`;

/** A request whose answer was lost comes again. */
const madeBefore = (member: Member, { clientKey }: NewTicket): string | undefined =>
  get<{ id: string }>(sql`select id from tickets where madeBy = ${madeBy(member, clientKey)}`)?.id;

/** Their answers were lost, and then the maker changed the words. What a colleague has touched since is a ticket of its own. */
function takeBackAttempts(member: Member, { insteadOf }: NewTicket): void {
  const { membershipId } = member;
  const attempts = all<{ id: string }>(
    sql`select id from tickets where madeBy in ${anyOf(insteadOf.map((key) => madeBy(member, key)))}
          and not exists (select 1 from ticketEvents where ticketId = tickets.id and actorId <> ${membershipId})
          and not exists (select 1 from conversations where ticketId = tickets.id and lastSeq > 1)`,
  );
  for (const { id } of attempts) deleteTicket(id, { actorId: membershipId });
}

function makeTicket(member: Member, ticket: NewTicket): string {
  const { subject, details, fileIds, assigneeMembershipId, categoryId, priority } = ticket;
  needFiles(member, fileIds);
  takeBackAttempts(member, ticket);
  const id = openInternalTicket(
    member,
    { subject, assigneeMembershipId, priority, madeBy: madeBy(member, ticket.clientKey) },
    'inbox',
  );
  if (categoryId) setCategory(id, categoryId, { actorId: member.membershipId });
  // Its page shows nothing else than what the team says.
  if (details || fileIds.length > 0) {
    for (const [, begin] of fromAreas('beginDiscussion')) begin(member, id, { text: details, fileIds });
  }
  return id;
}
