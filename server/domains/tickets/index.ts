/**
 * The organization's tickets: what customers write, and what becomes of it.
 *
 * access.ts           who sees a ticket: `canSeeTicket`, and `visibleTickets` as a condition for lists
 * open-ticket.ts      `openTicket` makes one with its number
 * messages.ts         `addMessage` puts what somebody wrote on it
 * edits.ts            `setStatus`, `assignTicket`, … change it with a line in its history; deleted.ts: `deleteTicket`
 * bulk.ts             changes up to 200 at once
 * changes.ts          `changeTicket` changes its columns and tells the open pages
 * events.ts           `recordTicketEvent` keeps its history
 * snooze.ts           `snoozeTicket`, `wakeTicket`
 * replies.ts          `sendReply`; drafts.ts: the ticket's one reply draft
 * holds.ts            replies that wait for their time; sending.ts takes them to the mail server
 * deliveries.ts       `recordDelivery`: what became of an e-mail, and what that means for its ticket
 * ticket.ts           `ticketFor`: the whole ticket, which every change answers
 * list.ts, counts.ts  the inbox; search.ts finds tickets by their words, customers.ts people to write to
 */
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import type { InboxWhose } from '#shared/records/tickets.ts';
import { customerSuggestQuery } from '#shared/rules/emails.ts';
import { inboxWhoseRule, ticketBulkRule, ticketListQuery } from '#shared/rules/tickets.ts';
import { changeMany } from './bulk.ts';
import { ticketCounts } from './counts.ts';
import { suggestCustomers } from './customers.ts';
import { allDelivered, endInterrupted } from './delivering.ts';
import { writeDemoTickets } from './demo.ts';
import { addDemoFiles } from './demo-files.ts';
import { editRoutes } from './edit-routes.ts';
import { holdRoutes } from './hold-routes.ts';
import { savedWhose, saveWhose } from './inbox-whose.ts';
import { listTickets } from './list.ts';
import { messageRoutes } from './message-routes.ts';
import { replyRoutes } from './reply-routes.ts';
import { ticketTables } from './tables.ts';
import { ticketFor } from './ticket.ts';

const unsaved: InboxWhose = { whose: 'me', people: [], unassigned: false };

export const domain: Domain = {
  name: 'tickets',
  after: ['mail'],
  tables: ticketTables,
  demo: writeDemoTickets,
  demoFiles: addDemoFiles,
  start: () => {
    endInterrupted();
    return () => {};
  },
  settled: allDelivered,
  routes: [
    route('GET', '/tickets', { can: 'ticket.view', query: ticketListQuery }, ({ member, query }) => ({
      data: listTickets(member, query),
    })),
    route('GET', '/tickets/counts', { can: 'ticket.view' }, ({ member }) => ticketCounts(member)),
    route('POST', '/tickets/bulk', { can: 'ticket.work', body: ticketBulkRule }, ({ member, body }) =>
      changeMany(member, body),
    ),
    route('GET', '/tickets/:id', { can: 'ticket.view' }, ({ member, path }) => ticketFor(member, path.id)),
    route('GET', '/inbox-whose', {}, ({ member }) => savedWhose(member) ?? unsaved),
    route('PUT', '/inbox-whose', { body: inboxWhoseRule }, ({ member, body }) => {
      saveWhose(member, body);
      return savedWhose(member);
    }),
    route(
      'GET',
      '/customers/suggest',
      { can: 'ticket.view', query: customerSuggestQuery },
      ({ member, query }) => ({ data: suggestCustomers(member, query.q) }),
    ),
    ...editRoutes,
    ...replyRoutes,
    ...holdRoutes,
    ...messageRoutes,
  ],
};
