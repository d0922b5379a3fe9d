/** What a visitor may look at. Each look is recorded before it is answered. */
import { sql } from '#server/core/database.ts';
import { fileAnswer } from '#server/core/files.ts';
import { accountRoute } from '#server/core/routes.ts';
import { visitMessagesQuery, visitPageQuery, visitTicketsQuery } from '#shared/rules/support-visits.ts';
import { recordLook } from '../record.ts';
import { shownIds } from '../shown.ts';
import { liveVisit } from '../visits.ts';
import { areListed, conversationsOf, messagesOf } from './conversations.ts';
import { filesOf, shownFile } from './files.ts';
import { inVisit } from './find.ts';
import { mailboxesOf } from './mailboxes.ts';
import { overviewOf } from './overview.ts';
import { devicesOf, peopleOf } from './people.ts';
import { ticketsOf, ticketThread } from './tickets.ts';

/** Requests of the visitors, whose page is not the team's. */
export const forRep = '/api/support/v1';
/**
 * Every route below starts from this, so its handler takes the organization from the visit that
 * `liveVisit` finds, not from anything else in the request.
 */
const sees = { visit: liveVisit };

/**
 * The handlers record first and read second: when recording throws, nothing is read or answered.
 */
export const paneRoutes = [
  accountRoute('GET', `${forRep}/visits/:visit/overview`, { sees }, ({ visit }) => {
    // Requests that keep coming count as one look. At 0, 30 and 60 seconds the count goes up once;
    // the next at 200 seconds comes after a pause of 140, more than the 120 allowed, and counts
    // again.
    recordLook(visit, 'overview');
    return overviewOf(visit.organizationId);
  }),
  accountRoute(
    'GET',
    `${forRep}/visits/:visit/conversations`,
    { sees, query: visitPageQuery },
    ({ visit, query }) => {
      recordLook(visit, 'conversations');
      return conversationsOf(visit.organizationId, query.before);
    },
  ),
  accountRoute('GET', `${forRep}/visits/:visit/people`, { sees }, ({ visit }) => {
    recordLook(visit, 'people');
    return { data: peopleOf(visit.organizationId) };
  }),
  accountRoute('GET', `${forRep}/visits/:visit/mailboxes`, { sees }, ({ visit }) => {
    recordLook(visit, 'mailboxes');
    return { data: mailboxesOf(visit.organizationId) };
  }),
  accountRoute(
    'GET',
    `${forRep}/visits/:visit/tickets`,
    { sees, query: visitTicketsQuery },
    ({ visit, query }) => {
      // Neither view nor page is part of the record, so going from open to deleted tickets without
      // a pause is still the same look.
      recordLook(visit, 'tickets');
      return ticketsOf(visit, query);
    },
  ),
  accountRoute(
    'GET',
    `${forRep}/visits/:visit/tickets/:ticket`,
    { sees: { ...sees, ticket: inVisit(sql`tickets`) } },
    ({ visit, ticket }) => {
      // The id keeps looks at two tickets apart, so each adds to the count, but both add to the
      // visit's one event for `ticket`, which does not hold the id.
      recordLook(visit, 'ticket', ticket.id);
      // `ticketThread` searches by the ticket's id alone; that it belongs to the visited
      // organization is settled by `inVisit` above.
      return ticketThread(visit.id, ticket.id);
    },
  ),
  accountRoute(
    'GET',
    `${forRep}/visits/:visit/conversations/:conversation/messages`,
    {
      sees: { ...sees, conversation: inVisit(sql`conversations`, areListed) },
      query: visitMessagesQuery,
    },
    ({ visit, conversation, query }) => {
      recordLook(visit, 'messages', conversation.id);
      // The visit's id decides whose words are included: messages that the team does not show in
      // this visit come with a null text.
      return messagesOf(conversation.id, shownIds(visit.id, 'message'), query.before);
    },
  ),
  accountRoute(
    'GET',
    `${forRep}/visits/:visit/files`,
    { sees, query: visitPageQuery },
    ({ visit, query }) => {
      recordLook(visit, 'files');
      return filesOf(visit, query.before);
    },
  ),
  accountRoute(
    'GET',
    `${forRep}/visits/:visit/files/:file/content`,
    { sees: { ...sees, file: shownFile } },
    ({ visit, file, request }) => {
      // `shownFile` refuses a file that the team does not show, so such a request leaves no look
      // behind.
      recordLook(visit, 'file', file.id);
      return fileAnswer(request, file);
    },
  ),
  accountRoute(
    'GET',
    `${forRep}/visits/:visit/people/:person/devices`,
    { sees: { ...sees, person: inVisit(sql`members`) } },
    ({ visit, person }) => {
      recordLook(visit, 'devices', person.id);
      return { data: devicesOf(visit.organizationId, person.id) };
    },
  ),
];
