/*
 * Turns rows of mailboxes into the records that a member gets to see. What concerns the whole
 * organization (hidden ids, names, approvals) is read once and handed on for each row; `asMailbox`
 * then parses the row's JSON and asks the other areas for the rest, some of which run queries of
 * their own for each mailbox.
 */
import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import type { Mailbox, MailboxApproval, MailServerSettings } from '#shared/records/mailboxes.ts';
import { findNameInSignature } from '#shared/vocabulary/signatures.ts';
import { olderMailFrom } from './housekeeping/older-mail.ts';
import { quotaFrom } from './housekeeping/quota.ts';
import { housekeepingFrom } from './housekeeping/settings.ts';
import type { MailboxRow } from './mailbox-row.ts';
import { chosenPeople, hiddenMailboxes } from './public/access.ts';
import { assignmentOf } from './public/assignment.ts';
import { acknowledgementFrom } from './public/automatic-reply.ts';
import { approvalsIn } from './public/requests.ts';
import { microsoftWay, wayOut } from './sending/ways.ts';

/** Those whose tickets the person sees; for who manages them, all. */
export function mailboxesFor(member: Member): Mailbox[] {
  const { organizationId, permissions } = member;
  // May name removed mailboxes too, which the query below leaves out anyway.
  const hidden = hiddenMailboxes(member);
  const manages = permissions.includes('varno.manage');
  const rows = all<MailboxRow>(
    sql`select * from mailboxes where organizationId = ${organizationId} and removedAt is null
        order by name collate nocase, address`,
  );
  const names = all<{ displayName: string }>(
    sql`select displayName from memberships join users on users.id = userId where organizationId = ${organizationId}`,
  ).map(({ displayName }) => displayName);
  const approvals = approvalsIn(organizationId);
  return rows
    .filter(({ id }) => manages || !hidden.includes(id))
    .map((row) => asMailbox(row, !hidden.includes(row.id), names, approvals.get(row.id)));
}

/**
 * `youSee` is false only for somebody who manages mailboxes without being among the people chosen
 * for this one: they get its settings all the same.
 */
function asMailbox(
  row: MailboxRow,
  youSee: boolean,
  names: readonly string[],
  approval: MailboxApproval | null = null,
): Mailbox {
  const { id, name, address, status, lastError, inbound, connection, access, signature } = row;
  // Decides two fields below: 'varno' fills `sendAs` with the app's own address, 'smtp' fills
  // `microsoftSend`, and otherwise each is null.
  const replies = wayOut(row);
  // `maxEmailBytes` is absent, not null, when the row has null or 0, since spreading such a value
  // adds no key.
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
    replies,
    sendAs: replies === 'varno' ? settings.appMail.address : null,
    microsoftSend: replies === 'smtp' ? microsoftWay(row) : null,
    lastCheckedAt: row.lastCheckedAt,
    lastReceivedAt: row.lastReceivedAt,
    access,
    people: chosenPeople(id),
    youSee,
    approval,
    // Nobody is to send mail there before anyone takes it in.
    forwardTo: status === 'pending_approval' ? null : row.forwardTo,
    signature,
    signatureNamesPerson: signature && findNameInSignature(signature, names),
    assignment: assignmentOf(id, row.assignment),
    housekeeping: housekeepingFrom(row),
    quota: quotaFrom(row.quota),
    older: olderMailFrom(row),
    acknowledgement: acknowledgementFrom(row.acknowledgement),
    ...(row.maxEmailBytes && { maxEmailBytes: row.maxEmailBytes }),
  };
}

/**
 * Text that is not valid JSON throws here, and with it the whole list fails, not just one mailbox.
 */
const serverSettings = (json: string | null): MailServerSettings | null =>
  json === null ? null : (JSON.parse(json) as MailServerSettings);
