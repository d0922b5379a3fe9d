/**
 * What is to be done on mail servers waits in a table until it is done, also while the server is stopped or cannot reach
 * them. `connections.ts` does it.
 */
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, run, type Sql, sql, whenWritten } from '#server/core/database.ts';
import type { OutgoingEmail } from '../sending/compose.ts';
import { housekeepingOf } from './settings.ts';

/** `copy`: of a sent e-mail, for the folder of those. The others are for e-mails that lie there. */
export type ServerAction = 'seen' | 'move' | 'trash' | 'copy';

let wake = () => {};

/** `look` is called whenever there is something new to do. */
export function onServerWork(look: () => void): void {
  wake = look;
}

export const tellWorkers = (): void => whenWritten(wake);

/**
 * Part of a write: `mails` selects the `id` and the `mailboxId` of rows of `serverMails`, and when it is their turn as
 * `due`. Each waits once for the same thing. Answers how many are new.
 */
export function queueWork(action: ServerAction, mails: Sql, ticketId: string | null = null): number {
  const queued = run(
    sql`insert into serverWork (action, ticketId, mailId, mailboxId, at)
        select ${action}, ${ticketId}, id, mailboxId, due from (${mails}) where true on conflict do nothing`,
  );
  if (queued > 0) tellWorkers();
  return queued;
}

export type SentEmail = { email: OutgoingEmail; sentAt: string };

/** Many a mail server keeps a copy by itself, which is looked for first. */
const OWN_COPY_MS = 30_000;

/** Part of a write: what was sent goes to the mailbox's folder of sent e-mails too, where that is wanted. */
export function queueCopy(mailboxId: string, sent: SentEmail): void {
  if (!housekeepingOf(mailboxId).saveSent) return;
  run(
    sql`insert into serverWork (mailboxId, action, email, at)
        values (${mailboxId}, 'copy', ${JSON.stringify(sent)}, ${fromNow(OWN_COPY_MS)})`,
  );
}

/** A condition on the table `serverWork`. */
export const dueWork = (mailboxId: Sql): Sql =>
  sql`serverWork.mailboxId = ${mailboxId} and serverWork.at <= ${now()}`;

export const hasDueWork = (mailboxId: string): boolean =>
  get(sql`select 1 from serverWork where ${dueWork(sql`${mailboxId}`)}`) !== undefined;

export const mailboxesWithDueWork = (): string[] =>
  all<{ mailboxId: string }>(sql`select distinct mailboxId from serverWork where at <= ${now()}`).map(
    ({ mailboxId }) => mailboxId,
  );
