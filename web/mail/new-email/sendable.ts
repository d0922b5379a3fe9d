import type { Mailbox } from '#shared/records/mailboxes.ts';

/** Those from which the person sends. */
export const sendableMailboxes = (mailboxes: readonly Mailbox[]): Mailbox[] =>
  mailboxes.filter(
    ({ youSee, replies, status }) => youSee && replies !== 'none' && status !== 'pending_approval',
  );
