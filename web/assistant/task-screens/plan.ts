/** What a plan for new tickets does. */
import type { SibboAction } from '#shared/records/sibbo.ts';
import { ticketsIn } from '../actions/bulk-ticket-plan.tsx';

type TicketAction = SibboAction<'ticket.update'>;

/** Somebody has it then, or nobody has to answer it any more. */
const placesTicket = ({ card: { set } }: TicketAction): boolean =>
  Boolean(set.assignee) || (set.status !== undefined && set.status !== 'needs_reply');

/** How many new tickets need nobody else once the plan is carried out. */
export const ticketsPlaced = (actions: readonly TicketAction[]): number =>
  ticketsIn(actions.filter((action) => action.status === 'proposed' && placesTicket(action)));

/** The tickets that the person has taken out of a card. */
export function leftOutBy(before: SibboAction, after: SibboAction): string[] {
  if (before.id !== after.id || before.status !== 'proposed') return [];
  if (before.card.kind !== 'ticket.update' || after.card.kind !== 'ticket.update') return [];
  const { tickets } = after.card;
  const isLeft = (id: string) => after.status !== 'expired' && tickets.some((ticket) => ticket.id === id);
  return before.card.tickets.flatMap(({ id }) => (isLeft(id) ? [] : id));
}
