import type { Mailbox } from '#shared/records/mailboxes.ts';

/** The mailbox, when whoever deletes its tickets should first be asked about the mail server. */
export function mailboxAskingServerDelete(
  mailboxes: readonly Mailbox[],
  mailboxId: string | undefined,
  mayManage: boolean,
): Mailbox | null {
  if (!mayManage || !mailboxId) return null;
  const mailbox = mailboxes.find(({ id }) => id === mailboxId);
  return mailbox?.housekeeping?.serverDelete === 'ask' ? mailbox : null;
}
