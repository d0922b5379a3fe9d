/** A ticket's history: what happened to it, and who or what did it. */
import { randomUUID } from 'node:crypto';
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { all, get, sql } from '#server/core/database.ts';
import type { TicketNews } from '#server/core/domain.ts';
import type { TicketEvent, TicketHappening } from '#shared/records/ticket-events.ts';
import { isQuiet, tellOfTicket } from './changes.ts';

/** Who or what did it; nobody for what the system did. */
export type Doer = {
  actorId?: string | null;
  rule?: string | null;
  /** Of somebody who is not on the team. */
  name?: string;
};

/** Part of a write. Other servers hear of it too, unless it is written quietly. `givenToId`: whoever got the ticket, since the history itself keeps only their name. */
export function recordTicketEvent(
  ticketId: string,
  { kind, detail, givenToId }: TicketHappening & { givenToId?: string | null },
  { actorId, rule, name }: Doer = {},
  at = now(),
): void {
  const event = get<{ organizationId: string }>(
    sql`insert into ticketEvents (id, organizationId, ticketId, at, kind, actorId, actorName, rule, detail, givenToId)
        select ${randomUUID()}, organizationId, id, ${at}, ${kind}, ${actorId}, ${name}, ${rule},
          ${JSON.stringify(detail)}, ${givenToId} from tickets where id = ${ticketId} returning organizationId`,
  );
  tellOfTicket(ticketId);
  if (!event || isQuiet()) return;
  const news = { kind, detail, ...event, ticketId, at, actorId: actorId ?? null } as TicketNews;
  for (const [, take] of fromAreas('takeTicketEvent')) take(news);
}

export function eventsOf(ticketId: string): TicketEvent[] {
  const rows = all<{
    id: string;
    at: string;
    kind: string;
    name: string | null;
    rule: string;
    detail: string;
  }>(
    sql`select ticketEvents.id, at, kind, coalesce(displayName, actorName) as name, rule, detail
        from ticketEvents left join memberships on memberships.id = actorId left join users on users.id = userId
        where ticketId = ${ticketId} order by at, ticketEvents.rowid`,
  );
  return rows.map(
    ({ name, detail, ...event }) =>
      ({ ...event, actor: name === null ? null : { name }, detail: JSON.parse(detail) }) as TicketEvent,
  );
}
