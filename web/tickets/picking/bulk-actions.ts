/** What can be done with picked tickets, and what takes it back. */
import type { TicketListItem } from '#shared/records/tickets.ts';
import type { TicketBulkRequest } from '#shared/rules/tickets.ts';
import { DELETED_DAYS } from '#shared/vocabulary/tickets.ts';
import { translate } from '#web/foundation/words.ts';
import { waitedOn } from '../public/bulk.ts';

/**
 * One kind of change, with its wording and its way back. `undo` yields requests and sends nothing
 * itself; an empty list means there is nothing to take back.
 */
export type BulkChange = {
  action: 'done' | 'delete' | 'restore';
  /** Tells how many were changed. */
  told: (tickets: string) => string;
  /** For those that were changed, as they stood in the list before. */
  undo: (tickets: readonly TicketListItem[]) => TicketBulkRequest[];
};

export const ticketCountPhrase = (count: number): string =>
  count === 1 ? translate('{count} ticket', { count }) : translate('{count} tickets', { count });

export const MARK_DONE: BulkChange = {
  action: 'done',
  told: (tickets) => translate('{tickets} marked done', { tickets }),
  undo: (tickets) => {
    // A request carries one action for all its ids, so tickets are grouped by the status they
    // return to: two of one status and one of another make two requests. Those already done before
    // are left out, as marking them changed nothing.
    const open = Map.groupBy(
      tickets.filter(({ status }) => status !== 'done'),
      ({ status }) => status,
    );
    // The earlier status itself serves as the action that restores it.
    return [...open].map(([action, changed]) => ({
      ids: idsOf(changed),
      action,
      putBack: waitedOn(changed),
    }));
  },
};

export const DELETE: BulkChange = {
  action: 'delete',
  told: (tickets) =>
    translate('{tickets} deleted. You can restore them from Deleted for {days} days.', {
      tickets,
      days: DELETED_DAYS,
    }),
  undo: (tickets) => [{ ids: idsOf(tickets), action: 'restore' }],
};

export const RESTORE: BulkChange = {
  action: 'restore',
  told: (tickets) => translate('{tickets} restored', { tickets }),
  undo: (tickets) => [{ ids: idsOf(tickets), action: 'delete' }],
};

/**
 * Defined below its users, which is fine because they call it only after the module has loaded.
 */
const idsOf = (tickets: readonly TicketListItem[]) => tickets.map(({ id }) => id);
