/**
 * E-mail: the team's mailboxes, and what mail servers know of the messages on tickets.
 *
 * public/      whose tickets a person sees (access.ts); each e-mail by its Message-ID (emails.ts); `sendEmail`, over
 *              SMTP or into the development outbox; files that go as a link, since they are too large for an e-mail
 *              locked-emails.ts: those that are read behind a password
 * signatures/  what people end their e-mails with, and the company's logo in it
 * connecting/  the mail servers of a mailbox, and providers' consent
 * reading/     imap-connections.ts → imap-inbox.ts → take-in.ts, which reads an e-mail with read-mail.ts and
 *              clean-html.ts and gives it to the areas that take mail. Pretended mail joins at take-in.ts
 * sending/     what hands an e-mail to a mail server
 */

import { sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { onceThereIsRoom } from '#server/core/no-room.ts';
import { notFound } from '#server/core/refusal.ts';
import { isFromHere } from '#server/core/requests/callers.ts';
import { route } from '#server/core/routes.ts';
import { devEmailRule, finishMailConnectRule } from '#shared/rules/mailboxes.ts';
import { consentProblem } from './connecting/consents.ts';
import { setUpOwnMailbox } from './connecting/own-mailbox.ts';
import { writeDemoMailboxes } from './demo.ts';
import { mailboxesFor } from './mailboxes.ts';
import { visibleMailbox } from './public/access.ts';
import { assignmentRoute } from './public/assignment.ts';
import { codeRoutes } from './public/codes.ts';
import { fileLinkRoutes } from './public/file-links.ts';
import { lockedEmailRoutes } from './public/locked-emails.ts';
import { startReadingMail } from './reading/imap-connections.ts';
import { takePretendMail } from './reading/pretend-mail.ts';
import { logoRoutes } from './signatures/logo.ts';
import { signatureRoutes } from './signatures/personal.ts';
import { mailTables } from './tables.ts';

/** With its pictures. */
const PRETENDED_MAIL_BYTES = 4 * 1024 * 1024;

export const domain: Domain = {
  name: 'mail',
  after: ['people'],
  tables: mailTables,
  demo: writeDemoMailboxes,
  start: () => {
    void onceThereIsRoom(setUpOwnMailbox);
    return startReadingMail();
  },
  exports: {
    Mailboxes: (organizationId) =>
      sql`select name, address, signature from mailboxes
          where organizationId = ${organizationId} order by address`,
  },
  routes: [
    route('GET', '/mailboxes', {}, ({ member }) => ({ data: mailboxesFor(member) })),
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
    route(
      'POST',
      '/mail-connect/finish',
      { can: 'everyone', body: finishMailConnectRule },
      ({ member, body }) => ({
        // No provider is set up that would take the code.
        connectError: consentProblem(member, body) ?? 'not_set_up',
      }),
    ),
    assignmentRoute,
    ...codeRoutes,
    ...fileLinkRoutes,
    ...lockedEmailRoutes,
    ...signatureRoutes,
    ...logoRoutes,
  ],
};
