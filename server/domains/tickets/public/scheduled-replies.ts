/*
 * Lists the replies of one member that are still held back for a later time. One query joins each
 * hold to its ticket and mailbox, and each row then becomes a record for the page, with its lists
 * parsed from JSON and its files looked up.
 */
import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import type { ScheduledEmail } from '#shared/records/emails.ts';
import type { HoldRow } from '../replies/hold-row.ts';
import { visibleTickets } from './access.ts';

type Row = HoldRow & { number: number; subject: string; mailboxName: string | null };

/** The person's own replies that wait for a time that they chose. */
export function scheduledReplies(member: Member): ScheduledEmail[] {
  // A hold gets a `messageId` once its reply is let go, so null keeps those still waiting. The
  // left join keeps replies whose ticket has no mailbox, and a ticket that the member no longer
  // sees takes its replies off the list.
  const rows = all<Row>(
    sql`select ticketHolds.*, number, subject, mailboxes.name as mailboxName
        from ticketHolds join tickets on tickets.id = ticketId left join mailboxes on mailboxes.id = mailboxId
        where ticketHolds.authorId = ${member.membershipId} and scheduled and messageId is null
          and ${visibleTickets(member)}`,
  );
  return rows.map((row) => {
    const fileIds = JSON.parse(row.fileIds) as string[];
    // Files come back by id, so the order of `fileIds` decides theirs; an id without a file is
    // dropped: a, b, c without b gives a, c.
    const files = fileInfos(fileIds);
    return {
      id: row.id,
      kind: 'reply',
      ticket: { id: row.ticketId, number: row.number },
      to: [row.to],
      cc: JSON.parse(row.cc) as string[],
      subject: row.subject,
      text: row.text,
      files: fileIds.flatMap((id) => files.get(id) ?? []),
      then: row.then,
      draftId: row.draftId,
      sendAt: row.sendAt,
      at: row.at,
      mailbox: row.mailboxName === null ? null : { name: row.mailboxName },
    };
  });
}
