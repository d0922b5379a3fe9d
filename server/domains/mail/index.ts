/**
 * E-mail: the team's mailboxes, and what mail servers know of the messages on tickets.
 *
 * access.ts     whose tickets a person sees: `hiddenMailboxes`, `chosenPeople`
 * mailboxes.ts  `mailboxesFor`: the mailboxes as pages read them
 * emails.ts     `rememberEmail`, `isRemembered`, `referredMessage`: each e-mail by its Message-ID
 */
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { finishMailConnectRule } from '#shared/rules/mailboxes.ts';
import { consentProblem } from './consents.ts';
import { writeDemoMailboxes } from './demo.ts';
import { mailboxesFor } from './mailboxes.ts';
import { mailTables } from './tables.ts';

export const mail: Domain = {
  name: 'mail',
  tables: mailTables,
  demo: writeDemoMailboxes,
  routes: [
    route('GET', '/mailboxes', {}, ({ member }) => ({ data: mailboxesFor(member) })),
    route('POST', '/mail-connect/finish', { body: finishMailConnectRule }, ({ member, body }) => ({
      // No provider is set up that would take the code.
      connectError: consentProblem(member, body) ?? 'not_set_up',
    })),
  ],
};
