/** What a person has scheduled, replies and new e-mails alike. */
import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import { scheduledReplies } from '#server/domains/tickets/public/scheduled-replies.ts';
import type { ScheduledEmail } from '#shared/records/emails.ts';
import { type NewEmailRow, readContent } from './waiting.ts';

/** The first to go first. */
export function scheduledFor(member: Member): ScheduledEmail[] {
  const emails = [...scheduledReplies(member), ...scheduledNewEmails(member)];
  // Times are compared as moments and not as text. Two with the same time keep their order, so a
  // reply stands before a new e-mail.
  return emails.toSorted((one, other) => Date.parse(one.sendAt) - Date.parse(other.sendAt));
}

/**
 * Only what the member wrote and gave a time is read. An e-mail that merely waits for Undo has the
 * state `waiting` too, and the `scheduled` flag leaves it out.
 */
function scheduledNewEmails({ membershipId }: Member): ScheduledEmail[] {
  const rows = all<NewEmailRow & { mailboxName: string }>(
    sql`select newEmails.*, mailboxes.name as mailboxName from newEmails join mailboxes on mailboxes.id = mailboxId
        where authorId = ${membershipId} and state = 'waiting' and scheduled`,
  );
  return rows.map((row) => {
    const { to, cc, subject, text, fileIds } = readContent(row);
    // All files of an e-mail are looked up in one call. An id without an entry is dropped from the
    // list: of three ids with two entries, two files remain.
    const files = fileInfos(fileIds);
    return {
      id: row.id,
      kind: 'new',
      ticket: null,
      to,
      cc,
      subject,
      text,
      files: fileIds.flatMap((id) => files.get(id) ?? []),
      then: 'waiting',
      draftId: null,
      sendAt: row.sendAt,
      at: row.at,
      mailbox: { name: row.mailboxName },
    };
  });
}
