/** What a step asks of the server, and what takes it back. */
import type { AskStep } from '#shared/records/qimo-asks.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import type { TicketBulkRequest } from '#shared/rules/tickets.ts';
import type { AskAction } from '#shared/vocabulary/qimo-asks.ts';
import { waitedOn } from '#web/tickets/public/bulk.ts';

/** What of a ticket has to be known to take a change back. */
export type UndoableTicket = Pick<
  TicketListItem,
  'id' | 'status' | 'automatic' | 'assignee' | 'category' | 'priority' | 'snoozedUntil' | 'waitingOn'
>;

/** Replies go on a road of their own. */
export type BulkStep = AskStep & { action: Exclude<AskAction, 'reply'> };
export const isNonReplyStep = (step: AskStep): step is BulkStep => step.action !== 'reply';

/**
 * Each optional field is spread in only when its own action is asked for; spreading `false`,
 * `null` or `undefined` adds no key. So a step with action `priority` that also carries an
 * `assigneeId` sends just ids, action and priority. `snooze` alone passes its value on even when
 * it is empty.
 */
export function buildBulkRequest(step: BulkStep, ids: readonly string[]): TicketBulkRequest {
  const { action, assigneeId, categoryId, priority, until } = step;
  return {
    ids: [...ids],
    action,
    ...(action === 'assign' && assigneeId && { assigneeMembershipId: assigneeId }),
    ...(action === 'category' && categoryId && { categoryId }),
    ...(action === 'priority' && priority && { priority }),
    ...(action === 'snooze' && { until }),
    ...(action === 'remind' && until && { at: until }),
  };
}

/** `tickets`: as they were before any step; `changed`: those that this step did something to. */
export function buildUndoRequests(
  tickets: readonly UndoableTicket[],
  step: BulkStep,
  changed: ReadonlySet<string>,
): TicketBulkRequest[] {
  // Tickets the step left alone are dropped first, so that no undo overwrites them.
  const kept = tickets.filter(({ id }) => changed.has(id));
  if (kept.length === 0) return [];
  const { action, assigneeId, categoryId, priority, until } = step;
  const ids = idsOf(kept);
  // Shared by `assign` and `unassign`. Say a step gave tickets to m2 that had belonged to m1,
  // nobody and m2: the undo assigns the first back to m1, unassigns the second and skips the
  // third. After `unassign` the value to skip is null.
  const owners = () =>
    grouped(
      kept,
      (ticket) => ticket.assignee?.membershipId ?? null,
      action === 'assign' ? assigneeId : null,
      (theirs, earlier) =>
        earlier === null
          ? { ids: theirs, action: 'unassign' }
          : { ids: theirs, action: 'assign', assigneeMembershipId: earlier },
    );
  // Keyed by every bulk action, so a new one doesn't compile until it has an undo. The entries are
  // functions so that just the chosen one is worked out.
  const undo: Record<BulkStep['action'], () => TicketBulkRequest[]> = {
    done: () => withStatus(kept, 'done'),
    waiting: () => withStatus(kept, 'waiting'),
    spam: () => withStatus(kept, 'spam'),
    needs_reply: () => broughtBack(kept),
    assign: owners,
    unassign: owners,
    category: () =>
      grouped(
        kept,
        (ticket) => ticket.category?.id ?? null,
        categoryId,
        (theirs, earlier) => ({ ids: theirs, action: 'category', categoryId: earlier }),
      ),
    priority: () =>
      grouped(
        kept,
        (ticket) => ticket.priority,
        priority ?? 'normal',
        (theirs, earlier) => ({ ids: theirs, action: 'priority', priority: earlier }),
      ),
    // Tickets that weren't snoozed before are grouped under null and go out with `until: null`,
    // unless the step itself set null.
    snooze: () =>
      grouped(
        kept,
        (ticket) => ticket.snoozedUntil,
        until,
        (theirs, earlier) => ({ ids: theirs, action: 'snooze', until: earlier }),
      ),
    delete: () => [{ ids, action: 'restore' }],
    remind: () => (until ? [{ ids, action: 'unremind', at: until }] : []),
  };
  return undo[action]();
}

const idsOf = (tickets: readonly UndoableTicket[]) => tickets.map(({ id }) => id);

/** One request for each earlier value, in the order in which they are met. */
function grouped<Value>(
  tickets: readonly UndoableTicket[],
  valueOf: (ticket: UndoableTicket) => Value,
  now: Value,
  request: (ids: string[], earlier: Value) => TicketBulkRequest,
): TicketBulkRequest[] {
  // Map.groupBy compares objects by identity, so `valueOf` has to return a primitive or null. With
  // earlier priorities high, low, high and `now` low, the outcome is one request for the first and
  // third ticket.
  return [...Map.groupBy(tickets, valueOf)]
    .filter(([earlier]) => earlier !== now)
    .map(([earlier, theirs]) => request(idsOf(theirs), earlier));
}

/**
 * Without `now`, no status equals undefined, so no group is dropped.
 */
const withStatus = (
  tickets: readonly UndoableTicket[],
  now?: TicketListItem['status'],
): TicketBulkRequest[] =>
  [...Map.groupBy(tickets, ({ status }) => status)]
    .filter(([status]) => status !== now)
    .map(([status, theirs]) => ({ ids: idsOf(theirs), action: status, putBack: waitedOn(theirs) }));

/** "Needs reply" also took them from where they were put away, and from among what machines wrote. */
function broughtBack(tickets: readonly UndoableTicket[]): TicketBulkRequest[] {
  // The automatic tickets go through `withStatus` without `now`: even one that already had status
  // `needs_reply` gets a request, because its `automatic` flag has to go back too.
  const [automatic, others] = [true, false].map((is) => tickets.filter((ticket) => ticket.automatic === is));
  // A ticket that was both done and snoozed ends up in two requests, one for its status and a
  // later one for its snooze.
  const snoozed = tickets.filter(({ snoozedUntil }) => snoozedUntil);
  return [
    ...withStatus(others ?? [], 'needs_reply'),
    ...withStatus(automatic ?? []).map((request) => ({ ...request, automatic: true })),
    ...grouped(
      snoozed,
      (ticket) => ticket.snoozedUntil,
      null,
      (ids, until) => ({ ids, action: 'snooze', until }),
    ),
  ];
}
