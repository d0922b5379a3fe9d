import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import type { Mailbox, MailServerSettings } from '#shared/records/mailboxes.ts';
import type { InboundWay, MailboxAccess } from '#shared/vocabulary/mailboxes.ts';
import { findNameInSignature } from '#shared/vocabulary/signatures.ts';
import { olderMailFrom } from './housekeeping/older-mail.ts';
import { quotaFrom } from './housekeeping/quota.ts';
import { housekeepingFrom } from './housekeeping/settings.ts';
import { chosenPeople, hiddenMailboxes } from './public/access.ts';
import { assignmentOf } from './public/assignment.ts';
import { acknowledgementFrom } from './public/automatic-reply.ts';

export type MailboxRow = {
  id: string;
  organizationId: string;
  name: string;
  address: string;
  status: string;
  lastError: string | null;
  inbound: InboundWay;
  connection: Mailbox['connection'];
  imap: string | null;
  smtp: string | null;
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

/** Those whose tickets the person sees; for who manages them, all. */
export function mailboxesFor(member: Member): Mailbox[] {
  const { organizationId, permissions } = member;
  const hidden = hiddenMailboxes(member);
  const manages = permissions.includes('varno.manage');
  const rows = all<MailboxRow>(
    sql`select * from mailboxes where organizationId = ${organizationId} and removedAt is null
        order by name collate nocase, address`,
  );
  const names = all<{ displayName: string }>(
    sql`select displayName from memberships join users on users.id = userId where organizationId = ${organizationId}`,
  ).map(({ displayName }) => displayName);
  return rows
    .filter(({ id }) => manages || !hidden.includes(id))
    .map((row) => asMailbox(row, !hidden.includes(row.id), names));
}

function asMailbox(row: MailboxRow, youSee: boolean, names: readonly string[]): Mailbox {
  const { id, name, address, status, lastError, inbound, connection, access, signature } = row;
  return {
    id,
    name,
    address,
    status,
    lastError,
    inbound,
    connection,
    imap: serverSettings(row.imap),
    smtp: serverSettings(row.smtp),
    replies: row.smtp ? 'smtp' : 'dev_outbox',
    sendAs: null,
    microsoftSend: null,
    lastCheckedAt: row.lastCheckedAt,
    lastReceivedAt: row.lastReceivedAt,
    access,
    people: chosenPeople(id),
    youSee,
    signature,
    signatureNamesPerson: signature && findNameInSignature(signature, names),
    assignment: assignmentOf(id, row.assignment),
    housekeeping: housekeepingFrom(row),
    quota: quotaFrom(row.quota),
    older: olderMailFrom(row),
    acknowledgement: acknowledgementFrom(row.acknowledgement),
    ...(row.maxEmailBytes && { maxEmailBytes: row.maxEmailBytes }),
    ...unused,
  };
}

const serverSettings = (json: string | null): MailServerSettings | null =>
  json === null ? null : (JSON.parse(json) as MailServerSettings);

/** What no mailbox has until it can be set up in the app. */
const unused = {
  approval: null,
  forwardTo: null,
} satisfies Partial<Mailbox>;
