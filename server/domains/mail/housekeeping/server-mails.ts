/**
 * Where the e-mails that were taken in lie on their mail server, so that they can be marked, moved and deleted there. The
 * number of an e-mail holds only as long as the server counts as it did: before anything happens to one, it is looked at.
 */

import { now } from '#server/core/clock.ts';
import { get, run, type Sql, sql, update } from '#server/core/database.ts';
import type { Folder } from '../reading/places.ts';
import { housekeepingOf } from './settings.ts';
import { queueWork } from './work.ts';

export type ServerPlace = { folder: Folder; uidValidity: string; uid: number };

/** Part of the write that takes an e-mail in. */
export function keepServerMail(
  mailboxId: string,
  { folder, uidValidity, uid }: ServerPlace,
  { mark, messageId }: { mark: string; messageId: string | null },
  at: string,
): number {
  const row = get<{ id: number }>(
    sql`insert into serverMails (mailboxId, folder, uidValidity, uid, mark, messageId, at)
        values (${mailboxId}, ${folder}, ${uidValidity}, ${uid}, ${mark}, ${messageId}, ${at}) returning id`,
  );
  if (!row) throw new Error('Inserting answers the row.');
  return row.id;
}

/** Part of a write. It lies in one place of its mailbox; one that went to several mailboxes lies in each. */
export function linkServerMail(id: number, ticketMessageId: string): void {
  run(
    sql`delete from serverMails where ticketMessageId = ${ticketMessageId} and id <> ${id}
          and mailboxId = (select mailboxId from serverMails where id = ${id})`,
  );
  update('serverMails', { ticketMessageId }, sql`id = ${id}`);
}

/** Part of the write that took it in, once it is known whose it is. */
export function tidyUp(id: number, { isNew }: { isNew: boolean }): void {
  const mail = get<{ mailboxId: string }>(sql`select mailboxId from serverMails where id = ${id}`);
  const { afterIntake } = housekeepingOf(mail?.mailboxId ?? '');
  if (isNew && afterIntake !== 'leave') {
    const one = sql`select id, mailboxId, ${now()} as due from serverMails where id = ${id}`;
    queueWork(afterIntake, one);
  }
  forgetServerMails(sql`id = ${id} and ticketMessageId is null`);
}

/** Part of a write: those for which nothing is to be done any more. */
export function forgetServerMails(which: Sql): void {
  run(
    sql`delete from serverMails where ${which} and not exists (select 1 from serverWork where mailId = serverMails.id)`,
  );
}
