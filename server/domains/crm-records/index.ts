/**
 * What the CRM's clients and records do here. The link itself is in `crm`.
 *
 * matching.ts         finds the client of a new ticket; nobody waits for it
 * ticket-routes.ts    the customer card, and choosing or adding a client
 * tell-crm.ts         the CRM's summaries of its clients' tickets
 * filing.ts           files become documents of clients
 * cards.ts            records that a page of the CRM shares into messages
 * prepared-emails.ts  invoices and quotes that are sent from here
 * asked-by-crm.ts     what the CRM asks with its key, and the answers to quotes
 * sibbo/              what Sibbo finds in the CRM, and does there once its person has pressed a card
 */
import type { Domain } from '#server/core/domain.ts';
import { routesForCrm } from './asked-by-crm.ts';
import { crmCard, shareRoutes } from './cards.ts';
import { filingByCard, filingRoutes } from './filing.ts';
import { matchClient, openDemoTickets } from './matching.ts';
import { preparedEmailRoutes, tellOfPreparedEmail } from './prepared-emails.ts';
import { crmActions } from './sibbo/actions.ts';
import { crmLookups } from './sibbo/lookups.ts';
import { crmRecordTables } from './tables.ts';
import { tellOfAllTickets, tellOfClientsTicket } from './tell-crm.ts';
import { ticketRoutes } from './ticket-routes.ts';

export const domain: Domain = {
  name: 'crm-records',
  after: ['new-emails', 'crm'],
  tables: crmRecordTables,
  notExported: ['crmTickets', 'crmFilings', 'crmCards', 'crmEmails', 'crmAnswers'],
  demo: () => {
    for (const ticketId of openDemoTickets()) matchClient(ticketId);
  },
  messageCards: { crmCard },
  sibboLookups: crmLookups,
  sibboActions: { ...crmActions, 'file.to_crm': filingByCard },
  crmConnected: tellOfAllTickets,
  ticketChanged: (ticketId) => {
    tellOfClientsTicket(ticketId);
    tellOfPreparedEmail(ticketId);
  },
  customerWrote: matchClient,
  routes: [...ticketRoutes, ...filingRoutes, ...shareRoutes, ...preparedEmailRoutes, ...routesForCrm],
};
