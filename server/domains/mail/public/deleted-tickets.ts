/** What becomes of a ticket's e-mails on the mail server when the ticket is deleted here. */

import { all, run, sql } from '#server/core/database.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { housekeepingOf } from '../housekeeping/settings.ts';
import { queueWork } from '../housekeeping/work.ts';

/** "Right away" leaves the time to press Undo. */
const UNDO_MS = 30_000;

/** Part of the write that deletes a ticket: what its customer sent goes to the server's Trash, where that is wanted. */
export function trashEmailsOf(ticketId: string, deletedAt: string): number {
  const mailboxes = all<{ id: string }>(
    sql`select distinct serverMails.mailboxId as id from ticketMessages
          join serverMails on ticketMessageId = ticketMessages.id
        where ticketId = ${ticketId} and kind = 'in'`,
  );
  let queued = 0;
  for (const { id } of mailboxes) {
    const { serverDelete, serverDeleteDays } = housekeepingOf(id);
    if (serverDelete !== 'trash') continue;
    const wait = Math.max(serverDeleteDays * DAY_MS, UNDO_MS);
    const due = new Date(Date.parse(deletedAt) + wait).toISOString();
    const mails = sql`select serverMails.id, serverMails.mailboxId, ${due} as due from ticketMessages
          join serverMails on ticketMessageId = ticketMessages.id
        where ticketId = ${ticketId} and kind = 'in' and serverMails.mailboxId = ${id}`;
    queued += queueWork('trash', mails, ticketId);
  }
  return queued;
}

/** Part of the write that restores it: what has not gone yet stays. */
export function keepEmailsOf(ticketId: string): void {
  run(sql`delete from serverWork where ticketId = ${ticketId}`);
}
