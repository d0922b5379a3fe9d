/** Tickets as the review lists them. All open pages ask for hundreds of them each minute, so they hold no more than it shows. */
import { all, type Sql, sql } from '#server/core/database.ts';
import { hasTopClient } from '#server/domains/crm/public/link.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import type { ReviewTicket } from '#shared/records/qimo-reviews.ts';
import { categoryOf, customerOf, type HeadRow, waitingOnOf } from '../ticket/head.ts';

type NotShown = 'internal' | 'hotLead' | `mailbox${string}` | `client${string}` | `deleted${string}`;
type Row = Omit<HeadRow, NotShown> &
  Pick<ReviewTicket, 'preview' | 'lastMessageAt'> & { topClient: number; changedAt: string };

/** `version`: when it was changed last. */
type Reviewed = { ticket: ReviewTicket; version: string };

/** Those of them that `visible` lets through, by their id. */
export function reviewedTickets(visible: Sql, ids: readonly string[]): Map<string, Reviewed> {
  // Left to itself, the database may look through all tickets for them.
  const rows = all<Row>(
    sql`select tickets.id, number, subject, status, automatic, priority, customerName, customerEmail,
          categoryId, categories.name as categoryName, categories.color as categoryColor,
          assigneeId, ${memberName(sql`assigneeId`)} as assigneeName,
          waitingOn, waitingOnId, ${memberName(sql`waitingOnId`)} as waitingOnName,
          liveChat, product, snoozedUntil, preview, lastMessageAt, changedAt, ${hasTopClient} as topClient
        from json_each(${JSON.stringify(ids)}) cross join tickets on tickets.id = value
          left join categories on categories.id = categoryId
        where ${visible}`,
  );
  return new Map(rows.map((row) => [row.id, { ticket: asReviewed(row), version: row.changedAt }]));
}

const asReviewed = (row: Row): ReviewTicket => ({
  id: row.id,
  number: row.number,
  subject: row.subject,
  status: row.status,
  automatic: row.automatic === 1,
  priority: row.priority,
  category: categoryOf(row),
  customer: customerOf(row),
  assignee: row.assigneeId ? { membershipId: row.assigneeId, name: row.assigneeName } : null,
  waitingOn: waitingOnOf(row),
  liveChat: row.liveChat === 1,
  product: row.product,
  snoozedUntil: row.snoozedUntil,
  preview: row.preview,
  lastMessageAt: row.lastMessageAt,
  topClient: row.topClient === 1,
});
