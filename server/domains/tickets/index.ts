import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import type { InboxWhose } from '#shared/records/tickets.ts';
import { inboxWhoseRule } from '#shared/rules/tickets.ts';
import { ticketCounts } from './counts.ts';
import { writeDemoTickets } from './demo.ts';
import { savedWhose, saveWhose } from './inbox-whose.ts';
import { ticketTables } from './tables.ts';

const unsaved: InboxWhose = { whose: 'me', people: [], unassigned: false };

export const tickets: Domain = {
  name: 'tickets',
  tables: ticketTables,
  demo: writeDemoTickets,
  routes: [
    route('GET', '/tickets/counts', { can: 'ticket.view' }, ({ member }) => ticketCounts(member)),
    route('GET', '/inbox-whose', {}, ({ member }) => savedWhose(member) ?? unsaved),
    route('PUT', '/inbox-whose', { body: inboxWhoseRule }, ({ member, body }) => {
      saveWhose(member, body);
      return savedWhose(member);
    }),
  ],
};
