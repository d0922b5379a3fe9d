/** Tickets by conditions on the table `tickets`, for areas that look for them in ways of their own. */
import type { Member } from '#server/core/accounts.ts';
import { joinSql, type Sql, sql } from '#server/core/database.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { assignedTo, listItems } from '../inbox/list.ts';
import { ticketsFound } from '../inbox/search.ts';
import { waitingDrafts } from '../replies/drafts.ts';
import { visibleTickets } from './access.ts';

/** Those of them that the person sees, as the inbox lists them. */
export function findTickets(member: Member, condition: Sql, limit: number): TicketListItem[] {
  return listItems(
    member.organizationId,
    sql`select tickets.rowKey from tickets where ${visibleTickets(member)} and ${condition}
        order by lastMessageAt desc, rowKey desc limit ${limit}`,
  );
}

/** `me`, `none` or somebody's membership. */
export const isWith = (who: string, member: Member): Sql => assignedTo([who], member);

export const hasDraft = (organizationId: string): Sql =>
  sql`tickets.id in (select ticketId from ${waitingDrafts(organizationId)})`;

/** By the subject, the customer and the number. `some`: one of the words is enough. */
export function isAbout(words: string, some = false): Sql {
  if (!some) return ticketsFound(words);
  const each = words.split(/\s+/).filter((word) => word.length > 2);
  return each.length > 0
    ? sql`(${joinSql(
        each.map((word) => ticketsFound(word)),
        ' or ',
      )})`
    : sql`false`;
}
