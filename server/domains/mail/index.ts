import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { finishMailConnectRule } from '#shared/rules/mailboxes.ts';
import { consentProblem } from './consents.ts';

export const mail: Domain = {
  name: 'mail',
  routes: [
    // Empty until mailboxes can be connected.
    route('GET', '/mailboxes', {}, () => ({ data: [] satisfies Mailbox[] })),
    route('POST', '/mail-connect/finish', { body: finishMailConnectRule }, ({ member, body }) => ({
      // No provider is set up that would take the code.
      connectError: consentProblem(member, body) ?? 'not_set_up',
    })),
  ],
};
