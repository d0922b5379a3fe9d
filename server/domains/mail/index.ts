/**
 * E-mail: the team's mailboxes, and what mail servers know of the messages on tickets.
 *
 * access.ts     whose tickets a person sees: `hiddenMailboxes`, `chosenPeople`
 * mailboxes.ts  `mailboxesFor`: the mailboxes as pages read them
 * emails.ts     `rememberEmail`, `isRemembered`, `referredMessage`: each e-mail by its Message-ID
 * send-email.ts `sendEmail`, over SMTP or into the development outbox
 * file-links.ts what goes as a link, since it is too large for an e-mail
 *
 * Mail comes in through imap-connections.ts → imap-inbox.ts → take-in.ts, which reads it with read-mail.ts and
 * clean-html.ts. Pretended mail joins at take-in.ts.
 */
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { devEmailRule, finishMailConnectRule } from '#shared/rules/mailboxes.ts';
import { consentProblem } from './consents.ts';
import { writeDemoMailboxes } from './demo.ts';
import { fileLinkRoutes } from './file-links.ts';
import { startReadingMail } from './imap-connections.ts';
import { mailboxesFor } from './mailboxes.ts';
import { setUpOwnMailbox } from './own-mailbox.ts';
import { takePretendMail } from './pretend-mail.ts';
import { mailTables } from './tables.ts';

export const domain: Domain = {
  name: 'mail',
  after: ['people'],
  tables: mailTables,
  demo: writeDemoMailboxes,
  start: () => {
    setUpOwnMailbox();
    return startReadingMail();
  },
  routes: [
    route('GET', '/mailboxes', {}, ({ member }) => ({ data: mailboxesFor(member) })),
    route(
      'POST',
      '/mailboxes/:id/dev-email',
      { can: 'ticket.work', body: devEmailRule },
      ({ member, path, body }) => takePretendMail(member, path.id, body),
    ),
    route('POST', '/mail-connect/finish', { body: finishMailConnectRule }, ({ member, body }) => ({
      // No provider is set up that would take the code.
      connectError: consentProblem(member, body) ?? 'not_set_up',
    })),
    ...fileLinkRoutes,
  ],
};
