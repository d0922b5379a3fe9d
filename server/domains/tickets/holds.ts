/** Replies that wait: for as long as Undo is offered, or for the time that somebody chose. */
import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import { fileInfos } from '#server/domains/files/records.ts';
import type { TicketHold } from '#shared/records/messages.ts';
import type { AfterSending } from '#shared/vocabulary/tickets.ts';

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
