/** Shares out what waits with nobody, when whoever manages the organization asks for it. */
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Member } from '#server/core/accounts.ts';
import { steadyInMs } from '#server/core/clock.ts';
import { all, get, type Sql, sql, write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import type { SharedOut, WaitingUnassigned } from '#shared/records/tickets.ts';
import { shareUnassignedRule } from '#shared/rules/tickets.ts';
import { visibleTickets } from '../public/access.ts';
import { assignTicket } from '../ticket/edits.ts';
import { type Loads, loadsOf, nextTaker, type Takers, takersOf } from './sharing.ts';

/** So short that nobody else waits for it. */
const STEP_MS = 8;
/** Whoever gets two hundred is tapped on the shoulder for the first few, and finds the others in their list. */
const MOST_TOLD = 5;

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
async function shareWaiting(member: Member, since: string | null): Promise<SharedOut> {
  const { organizationId } = member;
  const tickets = all<Waiting>(
    sql`select id, mailboxId from tickets where ${waitingTickets(member, since)} order by createdAt, rowKey`,
  );
  const loads: Loads = new Map();
  const given = new Map<string, number>();
  const result: SharedOut = { shared: 0, left: 0 };
  for (let place = 0; place < tickets.length; ) {
    const end = steadyInMs() + STEP_MS;
    write(() => {
      // Whoever takes them may be chosen anew between two steps.
      const takers = new Map<string | null, Takers>();
      do {
        const ticket = tickets[place];
        place += 1;
        if (!ticket || !isStillWaiting(ticket)) continue;
        const { mailboxId } = ticket;
        const { how, people } = takers.get(mailboxId) ?? takersOf(organizationId, mailboxId);
        takers.set(mailboxId, { how, people });
        const taker = takeTurn(organizationId, people, loads);
        if (taker) {
          const before = given.get(taker) ?? 0;
          given.set(taker, before + 1);
          assignTicket(ticket.id, taker, {}, { how }, { silent: before >= MOST_TOLD });
        }
        result[taker ? 'shared' : 'left'] += 1;
      } while (place < tickets.length && steadyInMs() < end);
    });
    // Requests get their turn in between.
    await nextTurn();
  }
  return result;
}

/** Somebody may have taken it meanwhile, or answered it. */
const isStillWaiting = ({ id }: Waiting): boolean =>
  get(sql`select 1 from tickets where id = ${id} and inboxView = 'needs_reply' and assigneeId is null`) !==
  undefined;

/** Whose turn it is. `loads` is counted once for each person and then kept. */
function takeTurn(organizationId: string, people: readonly string[], loads: Loads): string | undefined {
  const uncounted = people.filter((person) => !loads.has(person));
  if (uncounted.length > 0) {
    for (const [person, load] of loadsOf(organizationId, uncounted)) loads.set(person, load);
  }
  const next = nextTaker(people, loads);
  if (next) {
    const lastTurn = Math.max(...loads.values().map((load) => load.lastTurn)) + 1;
    loads.set(next, { open: (loads.get(next)?.open ?? 0) + 1, lastTurn });
  }
  return next;
}
