/**
 * The organization's tickets: what customers write, and what becomes of it.
 *
 * access.ts           who sees a ticket: `canSeeTicket`, and `visibleTickets` as a condition for lists
 * open-ticket.ts      `openTicket` makes one with its number
 * messages.ts         `addMessage` puts what somebody wrote on it
 * changes.ts          `changeTicket` changes it and tells the open pages
 * events.ts           `recordTicketEvent` keeps its history
 * snooze.ts           `snoozeTicket`, `wakeTicket`
 * ticket.ts           `ticketFor`: the whole ticket, which every change answers
 * list.ts, counts.ts  the inbox; search.ts finds tickets by their words
 */
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import type { InboxWhose } from '#shared/records/tickets.ts';
import { inboxWhoseRule, ticketListQuery } from '#shared/rules/tickets.ts';
import { ticketCounts } from './counts.ts';
import { writeDemoTickets } from './demo.ts';
import { addDemoFiles } from './demo-files.ts';
import { savedWhose, saveWhose } from './inbox-whose.ts';
import { listTickets } from './list.ts';
import { ticketTables } from './tables.ts';
import { ticketFor } from './ticket.ts';

const unsaved: InboxWhose = { whose: 'me', people: [], unassigned: false };

export const tickets: Domain = {
  name: 'tickets',
  tables: ticketTables,
  demo: writeDemoTickets,
  demoFiles: addDemoFiles,
  routes: [
    route('GET', '/tickets', { can: 'ticket.view', query: ticketListQuery }, ({ member, query }) => ({
      data: listTickets(member, query),
    })),
    route('GET', '/tickets/counts', { can: 'ticket.view' }, ({ member }) => ticketCounts(member)),
    route('GET', '/tickets/:id', { can: 'ticket.view' }, ({ member, path }) => ticketFor(member, path.id)),
    route('GET', '/inbox-whose', {}, ({ member }) => savedWhose(member) ?? unsaved),
    route('PUT', '/inbox-whose', { body: inboxWhoseRule }, ({ member, body }) => {
      saveWhose(member, body);
      return savedWhose(member);
    }),
  ],
};
