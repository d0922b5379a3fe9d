/**
 * Which visitors are on the website now: those whose pages ask for news. A thousand of them ask forty times a second, so
 * the database learns of them together, and only the ticket's own page hears of one who comes or leaves.
 */
import { steadyInMs } from '#server/core/clock.ts';
import { all, anyOf, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { audienceOf } from '#server/domains/tickets/public/access.ts';
import { VISITOR_ONLINE_MS, visitorsAreHere } from '#server/domains/tickets/public/live-chats.ts';

const NOTED_EACH_MS = 5000;

/** By ticket: when their page last asked. */
const here = new Map<string, number>();
let unnoted = new Set<string>();
let returned = new Set<string>();

export function visitorIsHere(ticketId: string): void {
  if (!here.has(ticketId)) returned.add(ticketId);
  here.set(ticketId, steadyInMs());
  unnoted.add(ticketId);
}

export function keepPresence(): () => void {
  const timer = setInterval(() => {
    try {
      notePresence();
    } catch (error) {
      console.error(error);
    }
  }, NOTED_EACH_MS);
  return () => clearInterval(timer);
}

export function notePresence(): void {
  const gone = [...here].filter(([, at]) => at < steadyInMs() - VISITOR_ONLINE_MS).map(([id]) => id);
  for (const id of gone) here.delete(id);
  const [seen, changed] = [unnoted, [...returned, ...gone]];
  unnoted = new Set();
  returned = new Set();
  if (seen.size > 0) write(() => visitorsAreHere([...seen]));
  if (changed.length === 0) return;
  const tickets = all<{ id: string; organizationId: string; mailboxId: string | null }>(
    sql`select id, organizationId, mailboxId from tickets where id in ${anyOf(changed)}`,
  );
  for (const ticket of tickets) emit(audienceOf(ticket), { type: 'visitor', ticketId: ticket.id });
}
