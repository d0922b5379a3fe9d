/** Replies that wait: for as long as Undo is offered, or for the time that somebody chose. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, insert, sql } from '#server/core/database.ts';
import { carryFiles } from '#server/domains/files/carriers.ts';
import { fileInfos } from '#server/domains/files/records.ts';
import type { TicketHold } from '#shared/records/messages.ts';
import type { AfterSending } from '#shared/vocabulary/tickets.ts';
import { tellOfTicket } from './changes.ts';

export type HoldRow = {
  id: string;
  organizationId: string;
  ticketId: string;
  scheduled: number;
  sendAt: string;
  to: string;
  /** Addresses and ids of files, as JSON. */
  cc: string;
  fileIds: string;
  text: string;
  signature: string | null;
  then: AfterSending;
  authorId: string | null;
  draftId: string | null;
  clientKey: string | null;
  at: string;
};

export type NewHold = Pick<
  HoldRow,
  'organizationId' | 'ticketId' | 'sendAt' | 'to' | 'text' | 'signature' | 'then' | 'authorId'
> & {
  /** Somebody chose the time. */
  scheduled: boolean;
  cc: readonly string[];
  fileIds: readonly string[];
  draftId?: string;
  clientKey?: string;
};

/** Part of a write: keeps an e-mail back until `sendAt`. Check who may read its files first. Answers its id. */
export function holdReply({ cc, fileIds, ...hold }: NewHold): string {
  const id = randomUUID();
  const lists = { cc: JSON.stringify(cc), fileIds: JSON.stringify(fileIds) };
  insert('ticketHolds', { id, ...hold, ...lists, at: now() });
  carryFiles(fileIds, { id, ticketId: hold.ticketId });
  tellOfTicket(hold.ticketId);
  return id;
}

/** Everyone who may answer the ticket sees them all, the first to go first. */
export function holdsOf(ticketId: string, { membershipId }: Member): TicketHold[] {
  const rows = all<HoldRow & { name: string | null }>(
    sql`select ticketHolds.*, displayName as name
        from ticketHolds left join memberships on memberships.id = authorId left join users on users.id = userId
        where ticketId = ${ticketId} order by sendAt, at`,
  );
  return rows.map((row) => {
    const fileIds = JSON.parse(row.fileIds) as string[];
    const files = fileInfos(fileIds);
    return {
      id: row.id,
      scheduled: row.scheduled === 1,
      sendAt: row.sendAt,
      to: row.to,
      cc: JSON.parse(row.cc) as string[],
      text: row.text,
      signature: row.signature,
      files: fileIds.flatMap((id) => files.get(id) ?? []),
      mine: row.authorId === membershipId,
      by: row.name === null ? null : { name: row.name },
      draftId: row.draftId,
      then: row.then,
      at: row.at,
    };
  });
}
