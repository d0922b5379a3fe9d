/** People who see one ticket of a mailbox that they do not see. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { run, sql } from '#server/core/database.ts';
import { tellOfTicket } from '../ticket/changes.ts';

/** Part of a write: lets somebody of the team in to this one ticket. */
export function letIntoTicket(host: Member, ticketId: string, membershipId: string): void {
  const isNew = run(
    sql`insert into ticketGuests (ticketId, membershipId, organizationId, byId, at)
        select ${ticketId}, id, organizationId, ${host.membershipId}, ${now()} from members
        where id = ${membershipId} and organizationId = ${host.organizationId} and not guest on conflict do nothing`,
  );
  if (isNew) tellOfTicket(ticketId);
}
