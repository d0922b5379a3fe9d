/**
 * Replies that wait: for as long as Undo is offered, or for the time that somebody chose. Undo, "Send now" and the time
 * itself race for a hold; each is one transaction, and the first one has it.
 */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now, nowInMs } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update } from '#server/core/database.ts';
import { schedule, scheduleIn } from '#server/core/jobs.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { Finder } from '#server/core/routes.ts';
import { carryFiles, releaseFiles } from '#server/domains/files/public/carriers.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import type { TicketHold } from '#shared/records/messages.ts';
import { seenRow } from '../messages/messages.ts';
import { sendingTime } from '../public/sending-time.ts';
import { tellOfTicket } from '../ticket/changes.ts';
import type { HoldRow } from './hold-row.ts';
import { holdIsDue } from './sending.ts';
import { hasUndone, rememberStopped } from './stopped-replies.ts';
import { tellWriter } from './tell-writer.ts';

type NewHold = Pick<
  HoldRow,
  'organizationId' | 'ticketId' | 'sendAt' | 'to' | 'text' | 'signature' | 'then' | 'authorId'
> & {
  /** Somebody chose the time. */
  scheduled: boolean;
  cc: readonly string[];
  bcc?: readonly string[];
  signatureHtml?: string;
  fileIds: readonly string[];
  draftId?: string;
  clientKey?: string;
  keepsStatus?: boolean;
  /** What its writer's page showed. */
  newestMessageId?: string | null;
};

/** Part of a write: keeps an e-mail back until `sendAt`. Check who may read its files first. Answers its id. */
export function holdReply({ cc, bcc = [], fileIds, newestMessageId, ...hold }: NewHold): string {
  const id = randomUUID();
  const lists = { cc: JSON.stringify(cc), bcc: JSON.stringify(bcc), fileIds: JSON.stringify(fileIds) };
  const seen = { at: now(), seenRow: seenRow(hold.ticketId, newestMessageId) };
  insert('ticketHolds', { id, ...hold, ...lists, ...seen });
  carryFiles(fileIds, { area: 'tickets', placeId: hold.ticketId, id });
  if (hold.scheduled) schedule(holdIsDue, hold.sendAt, { id });
  else scheduleIn(holdIsDue, Date.parse(hold.sendAt) - nowInMs(), { id });
  tellOfTicket(hold.ticketId);
  tellWriter({ ...hold, scheduled: Number(hold.scheduled) });
  return id;
}

/** The hold of a ticket, for somebody who is about to end or move it. */
export const waitingHold: Finder<HoldRow> = (id, _, { ticket }) => {
  const hold = get<HoldRow>(
    sql`select * from ticketHolds where id = ${id} and ticketId = ${ticket} and messageId is null`,
  );
  if (!hold) throw new Refusal(409, 'gone', 'This email was already sent, or somebody took it back.');
  return hold;
};

/** The same for Undo. Nothing for who has undone it: they ask again when the answer was lost, and get the same one. */
export const holdToUndo: Finder<HoldRow | undefined> = (id, member, path) =>
  hasUndone(member, path.ticket ?? '', id) ? undefined : waitingHold(id, member, path);

/**
 * Part of a write: nothing is sent. A draft that was on its way is there again. `isReplaced`: its writer sends it in other words, so
 * whoever still asks to undo it is not told that nothing goes.
 */
export function undoHold(hold: HoldRow, { membershipId }: Member, isReplaced = false): void {
  const { id, ticketId } = hold;
  run(sql`delete from ticketHolds where id = ${id}`);
  rememberStopped({ ...hold, ...(!isReplaced && { holdId: id }), stoppedById: membershipId });
  releaseFiles(id);
  tellOfTicket(ticketId);
  tellWriter(hold);
}

/** Part of a write. */
export function moveHold(hold: HoldRow, to: string): void {
  const { id, ticketId } = hold;
  if (!hold.scheduled) {
    throw new Refusal(409, 'not_scheduled', 'This email is about to be sent. Undo it to choose a time.');
  }
  const sendAt = sendingTime(to);
  update('ticketHolds', { sendAt }, sql`id = ${id}`);
  schedule(holdIsDue, sendAt, { id });
  tellOfTicket(ticketId);
  tellWriter(hold);
}

/** Everyone who may answer the ticket sees them all, the first to go first. */
export function holdsOf(ticketId: string, { membershipId }: Member): TicketHold[] {
  const rows = all<HoldRow & { name: string | null }>(
    sql`select ticketHolds.*, displayName as name
        from ticketHolds left join memberships on memberships.id = authorId left join users on users.id = userId
        where ticketId = ${ticketId} and messageId is null order by sendAt, at`,
  );
  return rows.map((row) => {
    const fileIds = JSON.parse(row.fileIds) as string[];
    const files = fileInfos(fileIds);
    const mine = row.authorId === membershipId;
    return {
      id: row.id,
      scheduled: row.scheduled === 1,
      sendAt: row.sendAt,
      to: row.to,
      cc: JSON.parse(row.cc) as string[],
      text: row.text,
      signature: row.signature,
      files: fileIds.flatMap((id) => files.get(id) ?? []),
      mine,
      ...(mine && row.clientKey !== null && { clientKey: row.clientKey }),
      by: row.name === null ? null : { name: row.name },
      draftId: row.draftId,
      then: row.then,
      at: row.at,
    };
  });
}
