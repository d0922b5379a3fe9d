/**
 * The organization's tickets: what customers write, and what becomes of it.
 *
 * public/    who sees a ticket (access.ts): `visibleTicket` for routes, `visibleTickets` as a condition for lists
 * inbox/     the lists and their counts; bulk.ts changes up to 200 at once; search.ts finds tickets by their words
 * ticket/    one ticket: `openTicket` makes it with its number, `ticketFor` is what every change answers; edits.ts
 *            changes it with a line in its history, changes.ts its columns alone, and tells the open pages
 * sorting/   the road of a new ticket: the organization's rules, then whoever takes new tickets
 * messages/  what was written on it: `addMessage`, reactions, taking back
 * print/     an e-mail as a PDF
 * replies/   once.ts: each reply goes once, however often it comes; `sendReply`; drafts.ts: the ticket's one reply draft; holds.ts: replies that wait for their time;
 *            sending.ts takes them to the mail server; `recordDelivery`: what became of them there
 * sibbo/     what Sibbo finds among them, and does with them once its person has pressed a card
 */
import { now } from '#server/core/clock.ts';
import { run, type Sql, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { schedule } from '#server/core/jobs.ts';
import { route } from '#server/core/routes.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import type { InboxWhose } from '#shared/records/tickets.ts';
import { customerSuggestQuery } from '#shared/rules/emails.ts';
import { inboxWhoseRule, sentListQuery, ticketBulkRule, ticketListQuery } from '#shared/rules/tickets.ts';
import { wordKey } from '#shared/words.ts';
import { writeDemoTickets } from './demo/tickets.ts';
import { changeMany } from './inbox/bulk.ts';
import { categoriesFor } from './inbox/categories.ts';
import { ticketCounts } from './inbox/counts.ts';
import { suggestCustomers } from './inbox/customers.ts';
import { savedWhose, saveWhose } from './inbox/inbox-whose.ts';
import { listTickets } from './inbox/list.ts';
import { listSent } from './inbox/sent.ts';
import { keepWordsApart } from './inbox/words-apart.ts';
import { takeMail } from './messages/incoming-mail.ts';
import { messageRoutes } from './messages/message-routes.ts';
import { tellOfAttachment } from './messages/messages.ts';
import { emailPdfRoute } from './print/email-pdf.ts';
import { visibleTicket, visibleTickets } from './public/access.ts';
import { addDemoFiles } from './public/demo-files.ts';
import { allDelivered, goOnDelivering } from './replies/delivering.ts';
import { holdRoutes } from './replies/hold-routes.ts';
import { replyRoutes } from './replies/reply-routes.ts';
import { endLostHolds } from './replies/sending.ts';
import { changingTickets } from './sibbo/changing.ts';
import { ticketLookups } from './sibbo/lookups.ts';
import { reminding } from './sibbo/reminding.ts';
import { replying } from './sibbo/replying.ts';
import { sharingRoutes } from './sorting/share-waiting.ts';
import { sortingTables } from './sorting/tables.ts';
import { ticketTables } from './tables.ts';
import { createdTicketCard, ticketCard } from './ticket/chat-card.ts';
import { eraseEmail } from './ticket/deleted.ts';
import { editRoutes } from './ticket/edit-routes.ts';
import { guestRoutes } from './ticket/guest-routes.ts';
import { laterRoutes } from './ticket/later-routes.ts';
import { freeTicketsOf, leftTickets, stopWaitingOn } from './ticket/left-tickets.ts';
import { newTicketRoute } from './ticket/new-internal.ts';
import { takeBackTickets } from './ticket/take-back-tickets.ts';
import { ticketFor } from './ticket/ticket.ts';

const unsaved: InboxWhose = { whose: 'me', people: [], unassigned: false };

/** What is kept as a JSON list, as people write one. */
const listed = (column: Sql): Sql => sql`(select group_concat(value, ', ') from json_each(${column}))`;

export const domain: Domain = {
  name: 'tickets',
  after: ['mail'],
  tables: { ...ticketTables, ...sortingTables },
  places: { tickets: visibleTicket },
  demo: writeDemoTickets,
  demoFiles: addDemoFiles,
  start: () => {
    goOnDelivering();
    return keepWordsApart();
  },
  settled: allDelivered,
  takeMail,
  tellOfFile: (fileId, arrival) => {
    if (arrival === 'filed') tellOfAttachment(fileId);
  },
  exports: {
    Tickets: (reader) =>
      sql`select number, subject, tickets.status, priority, categories.name as category, mailboxes.address as mailbox,
            customerName, customerEmail, clientName as client, ${memberName(sql`assigneeId`)} as assignee,
            tickets.createdAt, lastMessageAt, deletedAt
          from tickets left join categories on categories.id = categoryId left join mailboxes on mailboxes.id = mailboxId
          where ${visibleTickets(reader)} order by number`,
    Emails: (reader) =>
      sql`select ticketMessages.id, number as ticket, kind, via, at, fromName, fromEmail,
            ${listed(sql`"to"`)} as "to", ${listed(sql`cc`)} as cc, ${listed(sql`bcc`)} as bcc,
            ticketMessages.subject, ${memberName(sql`authorId`)} as author, text, html
          from tickets join ticketMessages on ticketId = tickets.id
          where ${visibleTickets(reader)} order by ticketMessages.rowKey`,
    Attachments: (reader) =>
      sql`select messageId as email, number as ticket, name, size, fileId, note
          from tickets join ticketMessages on ticketId = tickets.id join attachments on messageId = ticketMessages.id
          where ${visibleTickets(reader)} order by ticketMessages.rowKey, position`,
    Customers: (reader) =>
      sql`select customerEmail as email, max(customerName) as name, max(clientName) as client, count(*) as tickets,
            min(createdAt) as firstTicketAt, max(lastMessageAt) as lastMessageAt
          from tickets where customerEmail is not null and ${visibleTickets(reader)}
          group by customerEmail order by customerEmail`,
    'Ticket history': (reader) =>
      sql`select number as ticket, ticketEvents.at, ticketEvents.kind, coalesce(${memberName(sql`actorId`)}, actorName) as person,
            rule, detail
          from tickets join ticketEvents on ticketId = tickets.id
          where ${visibleTickets(reader)} order by tickets.rowKey, ticketEvents.at`,
    'Reply drafts': (reader) =>
      sql`select number as ticket, text, updatedAt, ${memberName(sql`updatedById`)} as updatedBy
          from ticketDrafts join tickets on tickets.id = ticketId where ${visibleTickets(reader)} order by number`,
  },
  notExported: [
    'inboxWhose',
    'newTicketMailboxes',
    'ticketReminders',
    'messageReactions',
    'ticketGuests',
    'ticketNumbers',
    'unspacedMessages',
    'ticketHolds',
    'stoppedReplies',
    'sharingTurns',
    'sortedTickets',
    'bulkAnswers',
  ],
  atEnd: {
    membership: ({ membershipId }) => {
      stopWaitingOn(membershipId);
      endLostHolds(sql`authorId = ${membershipId}`);
    },
    role: ({ membershipId }) => {
      freeTicketsOf(membershipId);
      endLostHolds(sql`authorId = ${membershipId}`);
    },
    email: ({ ticketMessageId }) => eraseEmail(ticketMessageId),
    mailboxAccess: ({ mailboxId }) => {
      schedule(takeBackTickets, now(), { mailboxId });
      endLostHolds(sql`ticketId in (select id from tickets where mailboxId = ${mailboxId})`);
    },
    // Replies that wait are not sent. Their time asks nobody.
    organization: ({ organizationId }) => {
      run(sql`delete from ticketHolds where organizationId = ${organizationId} and messageId is null`);
    },
  },
  leftWork: { tickets: leftTickets },
  readableFiles: (member) =>
    sql`exists (select 1 from tickets where tickets.id = fileCarriers.placeId and ${visibleTickets(member)})`,
  messageCards: { ticket: ticketCard, createdTicket: createdTicketCard },
  sibboLookups: ticketLookups,
  sibboActions: { 'ticket.update': changingTickets, 'ticket.reply': replying, 'ticket.reminder': reminding },
  chatCommands: [
    {
      name: 'ticket',
      description: wordKey('Make an internal ticket for the team'),
      usageHint: wordKey('what needs doing'),
    },
  ],
  routes: [
    route(
      'GET',
      '/tickets',
      { can: 'ticket.view', key: 'read', query: ticketListQuery },
      ({ member, query }) => listTickets(member, query),
    ),
    route('GET', '/tickets/counts', { can: 'ticket.view' }, ({ member }) => ticketCounts(member)),
    route(
      'POST',
      '/tickets/bulk',
      { can: 'ticket.work', key: 'write', body: ticketBulkRule },
      ({ member, body }) => changeMany(member, body),
    ),
    ...sharingRoutes,
    route(
      'GET',
      '/tickets/:ticket',
      { can: 'ticket.view', key: 'read', sees: { ticket: visibleTicket } },
      ({ member, ticket }) => ticketFor(member, ticket.id),
    ),
    route('GET', '/sent', { can: 'ticket.view', query: sentListQuery }, ({ member, query }) =>
      listSent(member, query),
    ),
    route('GET', '/categories', { key: 'read' }, ({ member }) => ({ data: categoriesFor(member) })),
    route('GET', '/inbox-whose', {}, ({ member }) => savedWhose(member) ?? unsaved),
    route('PUT', '/inbox-whose', { can: 'everyone', body: inboxWhoseRule }, ({ member, body }) => {
      saveWhose(member, body);
      return savedWhose(member);
    }),
    route(
      'GET',
      '/customers/suggest',
      { can: 'ticket.view', query: customerSuggestQuery },
      ({ member, query }) => ({ data: suggestCustomers(member, query.q) }),
    ),
    newTicketRoute,
    ...editRoutes,
    ...laterRoutes,
    ...guestRoutes,
    ...replyRoutes,
    ...holdRoutes,
    ...messageRoutes,
    emailPdfRoute,
  ],
};
