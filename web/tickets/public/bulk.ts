/** Changes of many tickets at once. */

import { partsOf } from '#shared/parts-of.ts';
import type { SkippedTicket, TicketBulkResult, TicketListItem, WaitingOn } from '#shared/records/tickets.ts';
import type { TicketBulkRequest } from '#shared/rules/tickets.ts';
import { TICKETS_AT_ONCE } from '#shared/vocabulary/tickets.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { askAgain } from '#web/foundation/ask-again.ts';
import { newClientKey } from '#web/foundation/client-key.ts';

/** When the person saw each ticket, by the server's clock: what somebody changed since then is left alone. */
export type SeenTickets = Map<string, string>;

/** One request. `seen` then holds the tickets as it left them. */
export async function sendTicketBulk(
  body: TicketBulkRequest,
  seen: SeenTickets = new Map(),
): Promise<TicketBulkResult> {
  const versions = Object.fromEntries(
    body.ids.flatMap((id) => {
      const at = seen.get(id);
      return at === undefined ? [] : [[id, at]];
    }),
  );
  const keyed = {
    clientKey: newClientKey(),
    ...body,
    ...(Object.keys(versions).length > 0 && { versions }),
  };
  const answer = await askAgain(() => apiRequest<TicketBulkResult>('POST', '/tickets/bulk', keyed));
  const skipped = new Set(answer.skipped.map(({ id }) => id));
  for (const id of body.ids) if (!skipped.has(id)) seen.set(id, answer.at);
  return answer;
}

/** One after the other: each may build on the one before. What was done before a failure stays done. */
export async function postTicketBulk(
  bodies: readonly TicketBulkRequest[],
  seen?: SeenTickets,
): Promise<{ changed: number; skipped: SkippedTicket[] }> {
  const sum = { changed: 0, skipped: [] as SkippedTicket[] };
  const requests = bodies.flatMap((body) =>
    partsOf(body.ids, TICKETS_AT_ONCE).map((ids) => ({ ...body, ids })),
  );
  for (const body of requests) {
    const { changed, skipped } = await sendTicketBulk(body, seen);
    sum.changed += changed;
    sum.skipped.push(...skipped);
  }
  return sum;
}

/** For `putBack`: whom each ticket waited on. */
export const waitedOn = (tickets: readonly Pick<TicketListItem, 'id' | 'waitingOn'>[]) =>
  Object.fromEntries(tickets.map(({ id, waitingOn }) => [id, asRequested(waitingOn)]));

const asRequested = (waitingOn: WaitingOn | null) =>
  waitingOn?.kind === 'member'
    ? { kind: waitingOn.kind, membershipId: waitingOn.person.membershipId }
    : waitingOn;
