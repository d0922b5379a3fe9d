/** The rows of the inbox. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, joinSql, type Sql, sql } from '#server/core/database.ts';
import type { DraftMaker } from '#shared/records/messages.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import type { TicketListQuery } from '#shared/rules/tickets.ts';
import { visibleTickets } from './access.ts';
import { waitingDrafts } from './drafts.ts';
import { asHead, type HeadRow, headColumns, headJoins } from './head.ts';
import { ticketsFound } from './search.ts';

/**
 * Builds the rows of the inbox in one query. What the member may see, the view and each filter
 * that was given become conditions joined with `and`, and the rows that come back are turned into
 * list items. The waiting drafts are a piece of SQL made once per call: the join takes from it who
 * made a draft, and the `drafts` view asks it which tickets have one.
 */
type Row = HeadRow & {
  preview: string;
  lastMessageAt: string;
  messageCount: number;
  draftBy: DraftMaker | null;
  noReply: number | null;
};

/** The tickets that the member sees there, those with the latest message first. */
export function listTickets(member: Member, query: TicketListQuery): TicketListItem[] {
  const { view, assignee, assignees, category, mailbox, clientId, q, match, limit } = query;
  const drafts = waitingDrafts(member.organizationId);
  // The first two hold for every query, and as all are joined with `and`, a filter can only narrow
  // what the member sees.
  const conditions = [
    visibleTickets(member),
    inView(view, drafts),
    ...(assignee ? [assignedTo([assignee], member)] : []),
    ...(assignees ? [assignedTo(assignees, member)] : []),
    ...(category ? [sql`categoryId = ${category}`] : []),
    ...(mailbox ? [sql`mailboxId = ${mailbox}`] : []),
    ...(clientId ? [sql`clientId = ${clientId}`] : []),
    ...(q ? [ticketsFound(q, match === 'words')] : []),
  ];
  // The left join keeps tickets without a draft. Their `draftBy` and `noReply` are null, and
  // `noReply === 1` makes that false.
  const rows = all<Row>(
    sql`select ${headColumns}, drafts.madeBy as draftBy, noReply
        from tickets ${headJoins} left join ${drafts} as drafts on drafts.ticketId = tickets.id
        where ${joinSql(conditions, ' and ')} order by lastMessageAt desc limit ${limit}`,
  );
  return rows.map((row) => ({
    ...asHead(row),
    preview: row.preview,
    lastMessageAt: row.lastMessageAt,
    messageCount: row.messageCount,
    // The CRM tells who they are, once it is linked.
    topClient: false,
    draftBy: row.draftBy,
    draftNoReply: row.noReply === 1,
  }));
}

function inView(view: TicketListQuery['view'], drafts: Sql): Sql {
  if (view === 'all') return sql`inboxView <> 'deleted'`;
  if (view !== 'drafts') return sql`inboxView = ${view}`;
  return sql`inboxView <> 'deleted' and tickets.id in (select ticketId from ${drafts})`;
}

/** `me`, `none` and ids of memberships. */
export function assignedTo(people: readonly string[], { membershipId }: Member): Sql {
  // `none` has no id to compare, and null is in no list, so it gets its own test. For `none` and
  // `me` this gives `(assigneeId is null or assigneeId in …)` with the member's own id. The
  // brackets keep that `or` from loosening the other conditions.
  const ids = people.filter((id) => id !== 'none').map((id) => (id === 'me' ? membershipId : id));
  const theirs = sql`assigneeId in ${anyOf(ids)}`;
  return people.includes('none') ? sql`(assigneeId is null or ${theirs})` : theirs;
}
