/** What somebody said no to: Halvo Qimo does not suggest it for the ticket again, to nobody. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { run, type Sql, sql, write } from '#server/core/database.ts';
import { visibleTicket } from '#server/domains/tickets/public/access.ts';
import type { DismissReview } from '#shared/rules/qimo-reviews.ts';

/**
 * One row for each ticket and kind, whoever said no, so a refusal holds for everybody who sees the
 * ticket. A deleted membership only empties `byId` and the refusal stays; a deleted ticket or
 * organization takes its rows along.
 */
export const dismissalTables = {
  'what Halvo Qimo does not suggest again': `
  create table reviewDismissals (
    ticketId text not null references tickets (id) on delete cascade,
    kind text not null,                       -- owner, no_action, spam
    organizationId text not null references organizations on delete cascade,
    byId text references memberships on delete set null,
    at text not null,
    primary key (ticketId, kind)
  ) strict, without rowid;`,
};

/**
 * The ticket is looked up for this member before anything is written, and the result itself is not
 * used.
 */
export function dismiss(member: Member, { ticketId, kind }: DismissReview): void {
  visibleTicket(ticketId, member);
  const { organizationId, membershipId } = member;
  // A second no to the same ticket and kind is ignored, so `byId` and `at` keep telling of the
  // first.
  write(() =>
    run(sql`insert or ignore into reviewDismissals (ticketId, kind, organizationId, byId, at)
        values (${ticketId}, ${kind}, ${organizationId}, ${membershipId}, ${now()})`),
  );
}

/** A condition on the table `tickets`. */
export const isStillSuggested = (kind: DismissReview['kind']): Sql =>
  sql`not exists (select 1 from reviewDismissals where ticketId = tickets.id and kind = ${kind})`;
