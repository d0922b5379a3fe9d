/**
 * E-mail: the team's mailboxes, and what mail servers know of the messages on tickets.
 *
 * public/      whose tickets a person sees (access.ts); each e-mail by its Message-ID (emails.ts); `sendEmail`, over
 *              SMTP or into the development outbox; files that go as a link, since they are too large for an e-mail
 *              locked-emails.ts: those that are read behind a password
 * signatures/  what people end their e-mails with, and the company's logo in it
 * connecting/  how a mailbox is added (add-routes.ts by password or forwarding, consent-routes.ts), approved and changed;
 *              sign-in.ts lets us in to its mail servers, discovery/ finds them
 * reading/     imap-connections.ts → imap-folders.ts → take-in.ts, which reads an e-mail with read-mail.ts and
 *              clean-html.ts and gives it to the areas that take mail. Pretended mail joins at take-in.ts
 * housekeeping/ what is changed on mail servers, over a connection of its own; older e-mail, counted and brought in
 * sending/     what hands an e-mail to a mail server
 */

import { sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { onceThereIsRoom } from '#server/core/no-room.ts';
import { notFound } from '#server/core/refusal.ts';
import { isFromHere } from '#server/core/requests/callers.ts';
import { route } from '#server/core/routes.ts';
import { devEmailRule } from '#shared/rules/mailboxes.ts';
import { addRoutes } from './connecting/add-routes.ts';
import { consentRoutes } from './connecting/consent-routes.ts';
import { pauseForLeaver } from './connecting/leavers.ts';
import { giveNewTicketsTo, leaveSharedMailboxes, leftMailboxes } from './connecting/left-mailboxes.ts';
import { manageRoutes } from './connecting/manage-routes.ts';
import { setUpOwnMailbox } from './connecting/own-mailbox.ts';
import { removeMailboxesOf } from './connecting/remove-mailbox.ts';
import { writeDemoMailboxes } from './demo.ts';
import { startServerWork } from './housekeeping/connections.ts';
import { housekeepingRoutes } from './housekeeping/requests.ts';
import { forgetServerMails } from './housekeeping/server-mails.ts';
import { mailboxesFor } from './mailboxes.ts';
import { visibleMailbox } from './public/access.ts';
import { keepsAppEmails } from './public/app-email.ts';
import { assignmentRoute } from './public/assignment.ts';
import { codeRoutes } from './public/codes.ts';
import { fileLinkRoutes, withdrawFileLinksOf } from './public/file-links.ts';
import { lockedEmailRoutes, withdrawLocksOf } from './public/locked-emails.ts';
import { outboxFolder } from './public/outbox.ts';
import { goOnWithKeptMails } from './reading/forwarded-mail.ts';
import { startReadingMail } from './reading/imap-connections.ts';
import { takePretendMail } from './reading/pretend-mail.ts';
import { logoRoutes } from './signatures/logo.ts';
import { signatureRoutes } from './signatures/personal.ts';
import { mailTables } from './tables.ts';

/** With its pictures. */
const PRETENDED_MAIL_BYTES = 4 * 1024 * 1024;

const NOT_EXPORTED = [
  // Secrets, and what opens something.
  'mailPasswords',
  'emailFileLinks',
  'lockedEmails',
  'oneTimeCodes',
  // People's own.
  'clearedCodes',
  'codePreferences',
  'signatures',
  // What only this server and the mail servers need to know.
  'emails',
  'namedMails',
  'takenMails',
  'waitingMails',
  'keptMails',
  'mailPlaces',
  'olderMail',
  'serverMails',
  'serverWork',
  'acknowledged',
  'mailboxPeople',
  'mailboxRequests',
  'logos',
];

export const domain: Domain = {
  name: 'mail',
  after: ['people', 'consents'],
  tables: mailTables,
  demo: writeDemoMailboxes,
  start: () => {
    if (keepsAppEmails()) {
      console.warn(
        `This server sends no invitations and no links for forgotten passwords: they lie in ${outboxFolder()} until VARNO_APP_MAIL_SMTP names a mail server.`,
      );
    }
    void onceThereIsRoom(setUpOwnMailbox);
    goOnWithKeptMails();
    const ends = [startReadingMail(), startServerWork()];
    return () => {
      for (const end of ends) end();
    };
  },
  atEnd: {
    membership: ({ membershipId }) => pauseForLeaver(membershipId),
    ticket: ({ ticketId }) =>
      forgetServerMails(sql`ticketMessageId in (select id from ticketMessages where ticketId = ${ticketId})`),
    email: ({ ticketMessageId }) => forgetServerMails(sql`ticketMessageId = ${ticketMessageId}`),
    organization: ({ organizationId }) => {
      removeMailboxesOf(organizationId);
      withdrawFileLinksOf(organizationId);
      withdrawLocksOf(organizationId);
    },
  },
  leftWork: { mailboxes: leftMailboxes },
  atHandOver: giveNewTicketsTo,
  atReturn: ({ membershipId }) => leaveSharedMailboxes(membershipId),
  exports: {
    Mailboxes: ({ organizationId }) =>
      sql`select name, address, signature, createdAt, removedAt from mailboxes
          where organizationId = ${organizationId} order by address`,
  },
  notExported: NOT_EXPORTED,
  routes: [
    route('GET', '/mailboxes', { key: 'read' }, ({ member }) => ({ data: mailboxesFor(member) })),
    route(
      'POST',
      '/mailboxes/:mailbox/dev-email',
      {
        can: 'ticket.work',
        sees: { mailbox: visibleMailbox },
        body: devEmailRule,
        maxBytes: PRETENDED_MAIL_BYTES,
      },
      ({ mailbox, body, request }) => {
        // Anybody could write in a customer's name.
        if (!isFromHere(request)) throw notFound();
        return takePretendMail(mailbox, body);
      },
    ),
    ...addRoutes,
    ...manageRoutes,
    ...consentRoutes,
    assignmentRoute,
    ...housekeepingRoutes,
    ...codeRoutes,
    ...fileLinkRoutes,
    ...lockedEmailRoutes,
    ...signatureRoutes,
    ...logoRoutes,
  ],
};
