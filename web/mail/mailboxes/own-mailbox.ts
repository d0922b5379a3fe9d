import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { Me } from '#shared/records/me.ts';

/** Whether the person brought it and somebody else approves it. */
export const isOwnMailbox = ({ approval }: Mailbox, { membership }: Me): boolean =>
  membership !== undefined && membership !== null && approval?.requestedBy?.membershipId === membership.id;
