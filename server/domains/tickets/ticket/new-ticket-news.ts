import { all, get, sql } from '#server/core/database.ts';
import { notify } from '#server/core/notify.ts';
import { membersWho, thoseWho } from '#server/domains/people/public/members.ts';
import { audienceOf } from '../public/access.ts';

/** Part of a write, once rules and sharing have had their turn: what a customer wrote is there for whoever takes it. */
export function tellOfNewTicket(ticketId: string): void {
  const ticket = get<{ id: string; organizationId: string; mailboxId: string | null }>(
    sql`select id, organizationId, mailboxId from tickets
        where id = ${ticketId} and assigneeId is null and inboxView = 'needs_reply'`,
  );
  if (!ticket) return;
  const { organizationId, mailboxId } = ticket;
  const audience = audienceOf(ticket);
  const people =
    'membershipIds' in audience
      ? thoseWho('ticket.view', audience.membershipIds)
      : all<{ id: string }>(
          sql`select id from members where organizationId = ${organizationId} and ${membersWho('ticket.view')}`,
        ).map(({ id }) => id);
  notify({ organizationId, ticketId, mailboxId: mailboxId ?? undefined, to: { new_ticket: people } });
}
