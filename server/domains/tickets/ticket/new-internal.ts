/** Tickets that no customer wrote: something to be done, made by somebody of the team. */
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { get, sql, write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { needFiles } from '#server/domains/files/public/access.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { type NewTicket, newTicketRule } from '#shared/rules/tickets.ts';
import { openInternalTicket } from '../public/internal-ticket.ts';
import { setCategory } from './edits.ts';
import { ticketFor } from './ticket.ts';

export const newTicketRoute = route(
  'POST',
  '/tickets',
  { can: 'ticket.work', key: 'write', body: newTicketRule },
  ({ member, body }): { ticket: Ticket } =>
    write(() => ({ ticket: ticketFor(member, madeBefore(member, body) ?? makeTicket(member, body)) })),
);

const madeBy = ({ membershipId }: Member, { clientKey }: NewTicket) => `${membershipId} ${clientKey}`;

/** A request whose answer was lost comes again. */
const madeBefore = (member: Member, ticket: NewTicket): string | undefined =>
  get<{ id: string }>(sql`select id from tickets where madeBy = ${madeBy(member, ticket)}`)?.id;

function makeTicket(member: Member, ticket: NewTicket): string {
  const { subject, details, fileIds, assigneeMembershipId, categoryId, priority } = ticket;
  needFiles(member, fileIds);
  const id = openInternalTicket(
    member,
    { subject, assigneeMembershipId, priority, madeBy: madeBy(member, ticket) },
    'inbox',
  );
  if (categoryId) setCategory(id, categoryId, { actorId: member.membershipId });
  // Its page shows nothing else than what the team says.
  if (details || fileIds.length > 0) {
    for (const [, begin] of fromAreas('beginDiscussion')) begin(member, id, { text: details, fileIds });
  }
  return id;
}
