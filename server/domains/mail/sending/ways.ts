/** How e-mails leave a mailbox. */
import { get, sql } from '#server/core/database.ts';
import { onLoopback, settings } from '#server/core/settings.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { serverOf } from '../connecting/mail-servers.ts';
import { sendsByGraph } from '../connecting/provider-mail.ts';

export type Sender = {
  address: string;
  inbound: Mailbox['inbound'];
  connection: Mailbox['connection'];
  consentId: string | null;
  imap: string | null;
  smtp: string | null;
};

export const senderOf = (mailboxId: string): Sender | undefined =>
  get(sql`select * from mailboxes where id = ${mailboxId}`);

/** As mailboxes tell it (`replies`). */
export function wayOut(sender: Sender): Mailbox['replies'] {
  if (serverOf(sender, 'smtp')) return 'smtp';
  if (sender.inbound === 'forwarding' && settings.appMail.smtp !== '') return 'varno';
  // Nobody looks for an e-mail there unless the server is their own.
  return onLoopback() ? 'dev_outbox' : 'none';
}

export function microsoftWay(sender: Sender): Mailbox['microsoftSend'] {
  if (sender.connection !== 'microsoft') return null;
  return sendsByGraph(sender.connection, sender.consentId) ? 'graph' : 'smtp';
}
