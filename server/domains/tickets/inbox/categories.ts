/*
 * Joins the organization's categories, in their set order, with one grouped count of the tickets
 * that the person sees.
 */
import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import type { Category } from '#shared/records/tickets.ts';
import { visibleTickets } from '../public/access.ts';

/** The organization's categories, each with how many open tickets the person sees in it. */
export function categoriesFor(member: Member): Category[] {
  // Tickets without a category form a group of their own that joins to nothing. A category without
  // open tickets has no group and gets its 0 from coalesce.
  const open = sql`select categoryId, count(*) as openCount from tickets
      where ${visibleTickets(member)} and inboxView in ('needs_reply', 'waiting', 'snoozed') group by categoryId`;
  return all<Category>(
    sql`select id, name, color, coalesce(openCount, 0) as openCount
        from categories left join (${open}) on categoryId = id
        where organizationId = ${member.organizationId} order by position`,
  );
}
