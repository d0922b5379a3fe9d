/*
 * Lets callers treat a read ticket and a search alike; absent, failed and other look-ups give an
 * empty list.
 */
import type { AgentLookupDone, TicketBrief } from '#shared/rules/sibbo-lookups.ts';

/** The tickets that a look-up found. */
export function ticketsIn(lookup: AgentLookupDone | undefined): TicketBrief[] {
  if (!lookup?.result.ok) return [];
  if (lookup.tool === 'ticket.read') return [lookup.result.data.ticket];
  return lookup.tool === 'tickets.search' ? lookup.result.data.tickets : [];
}
