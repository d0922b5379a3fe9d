/** What becomes of a mailbox's e-mails on its mail server, as it has been set up. */
import { now } from '#server/core/clock.ts';
import { anyOf, get, sql, update } from '#server/core/database.ts';
import type { MailboxHousekeeping, MailServerSettings } from '#shared/records/mailboxes.ts';
import type { MailboxChanges } from '#shared/rules/mailboxes.ts';
import { serverOf } from '../connecting/mail-servers.ts';
import type { MailboxRow } from '../mailbox-row.ts';

type Chosen = Omit<MailboxHousekeeping, 'saveSentApplies' | 'pending'>;

const USUAL: Chosen = { afterIntake: 'leave', serverDelete: 'ask', serverDeleteDays: 15, saveSent: true };

/** Whether the mail server keeps what goes out through it is known of these. */
const KEEP_SENT = /(^|\.)(gmail|googlemail|office365|outlook)\.com$/i;

type Row = Pick<
  MailboxRow,
  'id' | 'status' | 'address' | 'inbound' | 'connection' | 'imap' | 'smtp' | 'housekeeping'
>;

/** Whether we may do anything on its mail server. */
export const isReachable = (row: Omit<Row, 'id' | 'housekeeping'>): boolean =>
  row.inbound === 'imap' && row.status !== 'pending_approval' && serverOf(row, 'imap') !== undefined;

/** Until somebody connects the mailbox anew. Whoever tries again and again may lock its owner out too. */
const LOCKED_OUT = ['auth_failed', 'reconnect_needed'];

export const isLockedOut = ({ status, lastError }: Pick<MailboxRow, 'status' | 'lastError'>): boolean =>
  status === 'failing' && LOCKED_OUT.includes(lastError ?? '');

/** A condition on the table `mailboxes`: those whose mail server we may work on now. */
export const isAtWork = sql`removedAt is null and (status = 'working' or
    (status = 'failing' and coalesce(lastError, '') not in ${anyOf(LOCKED_OUT)}))`;

/** Nothing for mailboxes whose mail server is out of reach. */
export function housekeepingFrom(row: Row): MailboxHousekeeping | null {
  if (!isReachable(row)) return null;
  const pending = get<{ count: number }>(
    sql`select count(*) as count from serverWork
        where mailboxId = ${row.id} and (at <= ${now()} or tries > 0)`,
  );
  return { ...chosenIn(row.housekeeping), saveSentApplies: !keepsSent(row), pending: pending?.count ?? 0 };
}

/** Where its mail server is out of reach, nothing happens there. */
const NOTHING: Chosen = { ...USUAL, serverDelete: 'keep', saveSent: false };

/** What is to be done, whatever stands in the sheet where it has no meaning. */
export function housekeepingOf(mailboxId: string): Chosen {
  const row = get<Row>(sql`select * from mailboxes where id = ${mailboxId} and removedAt is null`);
  if (!row || !isReachable(row)) return NOTHING;
  const chosen = chosenIn(row.housekeeping);
  return { ...chosen, saveSent: chosen.saveSent && !keepsSent(row) };
}

const chosenIn = (json: string | null): Chosen => ({
  ...USUAL,
  ...(json === null ? {} : (JSON.parse(json) as Partial<Chosen>)),
});

function keepsSent({ connection, smtp }: Row): boolean {
  if (connection !== 'password') return true;
  return smtp !== null && KEEP_SENT.test((JSON.parse(smtp) as MailServerSettings).host);
}

/** Part of a write. What the change does not name stays as it is. */
export function changeHousekeeping(
  mailboxId: string,
  change: NonNullable<MailboxChanges['housekeeping']>,
): void {
  const mailbox = get<Row>(sql`select * from mailboxes where id = ${mailboxId}`);
  const changed = JSON.stringify({ ...chosenIn(mailbox?.housekeeping ?? null), ...change });
  update('mailboxes', { housekeeping: changed }, sql`id = ${mailboxId}`);
}
