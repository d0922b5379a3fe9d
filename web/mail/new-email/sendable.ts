import type { Mailbox } from '#shared/records/mailboxes.ts';

/** Those from which the person sends. */
export const sendableMailboxes = (mailboxes: readonly Mailbox[]): Mailbox[] =>
  mailboxes.filter(({ youSee, replies }) => youSee && replies !== 'none');
