/**
 * Shares new tickets out among the people who take them: as their mailbox has been set up, or else the organization.
 * Whoever has the fewest open ones gets the next; of several, whoever got one longest ago.
 */
import { all, anyOf, get, sql } from '#server/core/database.ts';
import { mailboxAssignment, takersAmong } from '#server/domains/mail/public/assignment.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import { assignTicket } from '../ticket/edits.ts';

export type Takers = { how: 'shared' | 'mailbox'; people: readonly string[] };

/** Nobody where tickets wait until somebody picks them up. */
export function takersOf(organizationId: string, mailboxId: string | null): Takers {
  const { mode, people, person } = mailboxAssignment(mailboxId);
  if (mode === 'one') return { how: 'mailbox', people: person ? [person] : [] };
  if (mode === 'share_evenly') return { how: 'shared', people };
  const { assignment, teamMembershipIds } = settingsOf(organizationId);
  const team = mode === 'vavado' && assignment === 'share_evenly' ? teamMembershipIds : [];
  return { how: 'shared', people: takersAmong(mailboxId, team) };
}

type Load = { open: number; lastTurn: number };
export type Loads = Map<string, Load>;

/** How many open tickets each of the people has, and when it was their turn. */
export function loadsOf(organizationId: string, people: readonly string[]): Loads {
  const open = sql`select assigneeId, count(*) as open from tickets
      where organizationId = ${organizationId} and inboxView in ('needs_reply', 'waiting', 'snoozed')
        and assigneeId in ${anyOf(people)} group by assigneeId`;
  const rows = all<Load & { id: string }>(
    sql`select value as id, coalesce(open, 0) as open, coalesce(turn, 0) as lastTurn
        from json_each(${JSON.stringify(people)}) left join (${open}) on assigneeId = value
          left join sharingTurns on membershipId = value`,
  );
  return new Map(rows.map(({ id, ...load }) => [id, load]));
}

/** Whose turn it is. */
export function nextTaker(people: readonly string[], loads: Loads): string | undefined {
  const load = (id: string): Load => loads.get(id) ?? { open: 0, lastTurn: 0 };
  return people.toSorted(
    (one, other) => load(one).open - load(other).open || load(one).lastTurn - load(other).lastTurn,
  )[0];
}

/** Part of a write: a new ticket that nobody has goes to whoever's turn it is. `silent`: they are told in another way. */
export function shareNewTicket(ticketId: string, { silent = false } = {}): void {
  const ticket = get<{ organizationId: string; mailboxId: string | null }>(
    sql`select organizationId, mailboxId from tickets
        where id = ${ticketId} and assigneeId is null and inboxView = 'needs_reply'`,
  );
  if (!ticket) return;
  const takers = takersOf(ticket.organizationId, ticket.mailboxId);
  const next = nextTaker(takers.people, loadsOf(ticket.organizationId, takers.people));
  if (next) assignTicket(ticketId, next, {}, { how: takers.how }, { silent });
}
