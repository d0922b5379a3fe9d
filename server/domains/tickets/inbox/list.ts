/** The rows of the inbox. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, joinSql, type Sql, sql } from '#server/core/database.ts';
import { hasTopClient } from '#server/domains/crm/public/link.ts';
import type { DraftMaker } from '#shared/records/messages.ts';
import type { TicketListItem, TicketListPage } from '#shared/records/tickets.ts';
import type { TicketListQuery } from '#shared/rules/tickets.ts';
import { visibleTickets } from '../public/access.ts';
import { waitingDrafts } from '../replies/drafts.ts';
import { asHead, type HeadRow, headColumns, headJoins } from '../ticket/head.ts';
import { ticketsFound, ticketsNamed } from './search.ts';

type Row = HeadRow & {
  rowKey: number;
  preview: string;
  lastMessageAt: string;
  messageCount: number;
  draftBy: DraftMaker | null;
  noReply: number | null;
  topClient: number;
};

/** The tickets that the member sees there, those with the latest message first, and where the list goes on. */
export function listTickets(member: Member, query: TicketListQuery): TicketListPage {
  const { view, assignee, assignees, category, mailbox, clientId, q, match, cursor, limit } = query;
  // The cursor is what `next` was on the page before: the time and the rowKey of its last row,
  // joined by an underscore. Without one, both are undefined and the filter for it falls away.
  const [at, rowKey] = cursor?.split('_') ?? [];
  const drafts = sql`${waitingDrafts(member.organizationId)} as drafts`;
  // The type asks for an entry for each key of the query except match and limit, so a new key does
  // not compile until it is given a filter here.
  const filters: Record<Exclude<keyof TicketListQuery, 'match' | 'limit'>, Sql | '' | undefined> = {
    view: inView(view),
    assignee: assignee && assignedTo([assignee], member),
    assignees: assignees && assignedTo(assignees, member),
    category: category && sql`categoryId = ${category}`,
    mailbox: mailbox && sql`mailboxId = ${mailbox}`,
    clientId: clientId && sql`clientId = ${clientId.toLowerCase()}`,
    q: q && (match ? ticketsFound(q, true) : ticketsNamed(q)),
    cursor: at && sql`(lastMessageAt, tickets.rowKey) < (${at}, ${Number(rowKey)})`,
  };
  // Filters that are undefined or empty drop out. The condition on what the member may see does
  // not depend on the query and is always among them.
  const conditions = [visibleTickets(member), ...Object.values(filters).flatMap((filter) => filter || [])];
  // Few tickets have a draft, so those are found from their drafts.
  const source =
    view === 'drafts' ? sql`${drafts} cross join tickets on tickets.id = ticketId` : sql`tickets`;
  // First which ones, from the index alone, and only then what they are.
  const found = sql`select tickets.rowKey from ${source} where ${joinSql(conditions, ' and ')}
      order by lastMessageAt desc, rowKey desc limit ${limit + 1}`;
  const rows = rowsOf(member.organizationId, found);
  // One row more than the limit was asked for, to learn whether the list goes on. With a limit of
  // 50 and 51 rows found, the cursor is made from rows[49], the last one shown; the next page
  // takes what comes strictly after it and so begins with the 51st.
  const last = rows.length > limit ? rows[limit - 1] : undefined;
  return {
    data: rows.slice(0, limit).map(asItem),
    next: last ? `${last.lastMessageAt}_${last.rowKey}` : null,
  };
}

/** `found`: a statement for the `rowKey` of each. */
export const listItems = (organizationId: string, found: Sql): TicketListItem[] =>
  rowsOf(organizationId, found).map(asItem);

/**
 * The order is given again because `in` does not keep that of `found`. Drafts are joined from the
 * left, so that tickets without one stay in the list.
 */
const rowsOf = (organizationId: string, found: Sql) =>
  all<Row>(
    sql`select ${headColumns}, drafts.madeBy as draftBy, noReply, ${hasTopClient} as topClient
        from tickets ${headJoins} left join ${waitingDrafts(organizationId)} as drafts on drafts.ticketId = tickets.id
        where tickets.rowKey in (${found}) order by lastMessageAt desc, tickets.rowKey desc`,
  );

/**
 * SQLite answers truths as 1 and 0, which become booleans here. A ticket without a draft has null
 * for noReply, and that becomes false.
 */
const asItem = (row: Row): TicketListItem => ({
  ...asHead(row),
  preview: row.preview,
  lastMessageAt: row.lastMessageAt,
  messageCount: row.messageCount,
  topClient: row.topClient === 1,
  draftBy: row.draftBy,
  draftNoReply: row.noReply === 1,
});

function inView(view: TicketListQuery['view']): Sql {
  // These two views cut across the stored inboxView and leave out deleted tickets alone; the
  // others are compared with it by name.
  return view === 'all' || view === 'drafts' ? sql`deletedAt is null` : sql`inboxView = ${view}`;
}

/** `me`, `none` and ids of memberships. */
export function assignedTo(people: readonly string[], { membershipId }: Member): Sql {
  // 'none' is no id and becomes a condition of its own below. For 'none' alone the list of ids is
  // empty and matches nobody, which leaves the tickets without an assignee.
  const ids = people.filter((id) => id !== 'none').map((id) => (id === 'me' ? membershipId : id));
  const theirs = sql`assigneeId in ${anyOf(ids)}`;
  return people.includes('none') ? sql`(assigneeId is null or ${theirs})` : theirs;
}
