/** Shares out what waits with nobody, when whoever manages the organization asks for it. */
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, get, type Sql, sql, write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import type { SharedOut, WaitingUnassigned } from '#shared/records/tickets.ts';
import { shareUnassignedRule } from '#shared/rules/tickets.ts';
import { visibleTickets } from '../public/access.ts';
import { assignTicket } from '../ticket/edits.ts';
import { type Loads, loadsOf, nextTaker, takersOf } from './sharing.ts';

/** So few that nobody else waits for them. */
const AT_ONCE = 5;

type Waiting = { id: string; mailboxId: string | null };

/** `since`: only those that arrived then or later. */
const waitingTickets = (member: Member, since: string | null): Sql =>
  sql`${visibleTickets(member)} and inboxView = 'needs_reply' and assigneeId is null
      and createdAt >= ${since === null ? '' : new Date(since).toISOString()}`;

export const sharingRoutes = [
  route(
    'GET',
    '/tickets/share-unassigned',
    { can: 'varno.manage', query: shareUnassignedRule },
    ({ member, query }) =>
      get<WaitingUnassigned>(
        sql`select count(*) as waiting from tickets where ${waitingTickets(member, query.since)}`,
      ),
  ),
  route(
    'POST',
    '/tickets/share-unassigned',
    { can: 'varno.manage', body: shareUnassignedRule },
    ({ member, body }) => shareWaiting(member, body.since),
  ),
];

/** The oldest first. */
export async function shareWaiting(member: Member, since: string | null): Promise<SharedOut> {
  const { organizationId } = member;
  const tickets = all<Waiting>(
    sql`select id, mailboxId from tickets where ${waitingTickets(member, since)} order by createdAt, rowKey`,
  );
  const loads: Loads = new Map();
  const result: SharedOut = { shared: 0, left: 0 };
  for (let start = 0; start < tickets.length; start += AT_ONCE) {
    const { shared, left } = write(() =>
      shareSome(organizationId, tickets.slice(start, start + AT_ONCE), loads),
    );
    result.shared += shared;
    result.left += left;
    // oxlint-disable-next-line no-await-in-loop -- requests get their turn in between
    await nextTurn();
  }
  return result;
}

/** Part of a write. `loads` is counted once for each person and then kept. */
function shareSome(organizationId: string, tickets: readonly Waiting[], loads: Loads): SharedOut {
  const result: SharedOut = { shared: 0, left: 0 };
  // Somebody may have taken one meanwhile, or answered it.
  const stillWaiting = new Set(
    all<{ id: string }>(
      sql`select id from tickets where id in ${anyOf(tickets.map(({ id }) => id))}
          and inboxView = 'needs_reply' and assigneeId is null`,
    ).map(({ id }) => id),
  );
  const takers = new Map(
    [...new Set(tickets.map(({ mailboxId }) => mailboxId))].map((id) => [id, takersOf(organizationId, id)]),
  );
  for (const { id, mailboxId } of tickets) {
    if (!stillWaiting.has(id)) continue;
    const { how, people } = takers.get(mailboxId) ?? { how: 'shared', people: [] };
    const uncounted = people.filter((person) => !loads.has(person));
    if (uncounted.length > 0)
      for (const [person, load] of loadsOf(organizationId, uncounted)) loads.set(person, load);
    const next = nextTaker(people, loads);
    if (!next) {
      result.left += 1;
      continue;
    }
    assignTicket(id, next, {}, { how });
    const lastTurn = Math.max(...[...loads.values()].map((load) => load.lastTurn)) + 1;
    loads.set(next, { open: (loads.get(next)?.open ?? 0) + 1, lastTurn });
    result.shared += 1;
  }
  return result;
}
