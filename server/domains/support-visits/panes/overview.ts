/*
 * Sums up an organization in numbers: tickets, conversations, members, mailboxes and files. Three
 * grouped queries each become a lookup by name, from which the answer is put together, while
 * mailboxes and files are counted by queries of their own. A name that has no rows counts as 0.
 */
import { all, get, sql } from '#server/core/database.ts';
import { storageOf } from '#server/domains/files/public/storage.ts';
import type { VisitOverview } from '#shared/records/support-visits.ts';
import { listedConversations } from './conversations.ts';

/** How much there is of everything. */
export function overviewOf(organizationId: string): VisitOverview {
  const tickets = countsBy(
    sql`select inboxView as name, count(*) as count from tickets where organizationId = ${organizationId} group by inboxView`,
  );
  // The same condition as the list of conversations uses, so a direct one in which nothing was
  // said is missing from both.
  const conversations = countsBy(
    sql`select kind as name, count(*) as count from conversations where ${listedConversations(organizationId)} group by kind`,
  );
  // Guests are grouped as guests whatever their role is, so nobody counts twice.
  const people = countsBy(
    sql`select iif(guest, 'guest', role) as name, count(*) as count from members
        where organizationId = ${organizationId} group by 1`,
  );
  return {
    tickets: {
      needsReply: tickets('needs_reply'),
      waiting: tickets('waiting'),
      done: tickets('done'),
      spam: tickets('spam'),
      deleted: tickets('deleted'),
    },
    conversations: {
      channels: conversations('channel'),
      direct: conversations('direct'),
      groups: conversations('group'),
    },
    people: {
      owners: people('owner'),
      admins: people('admin'),
      members: people('manager') + people('staff') + people('read_only'),
      guests: people('guest'),
    },
    mailboxes: countOf(
      sql`select count(*) as count from mailboxes where organizationId = ${organizationId} and removedAt is null`,
    ),
    files: {
      count: countOf(sql`select count(*) as count from fileRecords where organizationId = ${organizationId}`),
      bytes: storageOf({ organizationId }).usedBytes,
    },
  };
}

const countOf = (query: ReturnType<typeof sql>): number => get<{ count: number }>(query)?.count ?? 0;

/**
 * The query runs once, here; the function returned only reads the map. If all tickets are done,
 * the map holds one entry and asking for `spam` gives 0.
 */
function countsBy(query: ReturnType<typeof sql>): (name: string) => number {
  const counts = new Map(all<{ name: string; count: number }>(query).map(({ name, count }) => [name, count]));
  return (name) => counts.get(name) ?? 0;
}
