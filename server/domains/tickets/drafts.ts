/** The one reply draft that a ticket can have, for the whole team. */
import { get, type Sql, sql } from '#server/core/database.ts';
import type { DraftMaker, TicketDraft } from '#shared/records/messages.ts';

type Row = {
  id: string;
  text: string;
  madeBy: DraftMaker;
  edited: number;
  updatedBy: string | null;
  updatedAt: string;
  outdated: number;
  confident: number;
  clientRecords: number;
  checks: string;
  noReply: number;
};

/**
 * Drafts that wait to be checked. One that was sent stays for as long as its reply waits, so that Undo brings it back;
 * until then nobody has to look at it.
 */
export const waitingDrafts = (organizationId: string): Sql => sql`(select * from ticketDrafts
    where organizationId = ${organizationId}
      and not exists (select 1 from ticketHolds where draftId = ticketDrafts.id))`;

export function draftOf(ticketId: string): TicketDraft | null {
  const row = get<Row>(
    sql`select ticketDrafts.*, displayName as updatedBy,
          exists (select 1 from ticketMessages where ticketMessages.ticketId = ticketDrafts.ticketId
            and kind = 'in' and at > updatedAt) as outdated
        from ticketDrafts
          left join memberships on memberships.id = updatedById left join users on users.id = userId
        where ticketId = ${ticketId}`,
  );
  if (!row) return null;
  return {
    id: row.id,
    text: row.text,
    madeBy: row.madeBy,
    edited: row.edited === 1,
    updatedBy: row.updatedBy === null ? null : { name: row.updatedBy },
    updatedAt: row.updatedAt,
    outdated: row.outdated === 1,
    confident: row.confident === 1,
    clientRecords: row.clientRecords === 1,
    checks: JSON.parse(row.checks) as string[],
    noReply: row.noReply === 1,
  };
}
