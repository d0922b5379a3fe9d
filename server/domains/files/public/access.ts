/**
 * Who may read a file: whoever sent it while nothing carries it, then whoever sees a ticket or reads a chat message that
 * does.
 */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { readableMessages } from '#server/domains/chat/public/access.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';

/** A condition on the table `fileRecords`. */
export function readableFiles(member: Member): Sql {
  const { organizationId, membershipId } = member;
  const carriers = sql`select 1 from fileCarriers`;
  const ofFile = sql`fileId = fileRecords.id`;
  return sql`fileRecords.organizationId = ${organizationId} and (
      (uploadedById = ${membershipId} and not exists (${carriers} where ${ofFile}))
      or exists (${carriers} join tickets on tickets.id = fileCarriers.ticketId
        where ${ofFile} and ${visibleTickets(member)})
      or exists (${carriers} join messages on messages.id = carrierId where ${ofFile} and ${readableMessages(member)})
      or exists (${carriers} join scheduledMessages on scheduledMessages.id = carrierId
        where ${ofFile} and authorId = ${membershipId}))`;
}

/** Part of every request that names files: nobody sends on what they cannot read. */
export function needFiles(member: Member, fileIds: readonly string[]): void {
  const found = all(
    sql`select id from fileRecords where id in ${anyOf(fileIds)} and ${readableFiles(member)}`,
  );
  if (found.length === new Set(fileIds).size) return;
  throw new Refusal(422, 'no_file', 'A file is not here any more. Attach it again.', ['fileIds']);
}
