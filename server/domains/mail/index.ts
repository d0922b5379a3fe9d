import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';

export const mail: Domain = {
  name: 'mail',
  routes: [
    // Empty until mailboxes can be connected.
    route('GET', '/mailboxes', {}, () => ({ data: [] satisfies Mailbox[] })),
  ],
};
