/*
 * The shape of a mailbox as `select *` reads it: nested settings such as `imap` or `housekeeping`
 * are still JSON text, which the areas they belong to parse, and null where nothing has been
 * stored.
 */
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { InboundWay, MailboxAccess } from '#shared/vocabulary/mailboxes.ts';

/** Of the table `mailboxes`. */
export type MailboxRow = {
  id: string;
  organizationId: string;
  name: string;
  address: string;
  status: string;
  /**
   * Counts as a lockout only while `status` is 'failing'; see `isLockedOut`.
   */
  lastError: string | null;
  inbound: InboundWay;
  connection: Mailbox['connection'];
  imap: string | null;
  smtp: string | null;
  consentId: string | null;
  forwardTo: string | null;
  access: MailboxAccess;
  signature: string | null;
  maxEmailBytes: number | null;
  assignment: string | null;
  housekeeping: string | null;
  quota: string | null;
  acknowledgement: string | null;
  lastCheckedAt: string | null;
  lastReceivedAt: string | null;
};
