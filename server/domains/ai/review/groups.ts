/** What all kinds of the review have in common: whose eyes it is made for, and how a row comes about. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import { ticketsById } from '#server/domains/tickets/public/found-tickets.ts';
import type {
  ReviewEvidence,
  ReviewGroup,
  ReviewItem,
  ReviewTicket,
  SpamRuleProposal,
} from '#shared/records/qimo-reviews.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import type { ReviewKind } from '#shared/vocabulary/qimo-reviews.ts';

export type Look = {
  member: Member;
  /** A condition on the table `tickets`: everybody's, or only those with the person. */
  whose: Sql;
  /** Lets others get their turn in between (`inParts`). */
  pause: () => Promise<void>;
};

/** Of one kind. What is done makes room for the others. */
export const MOST_LISTED = 100;

export type Found = Pick<ReviewItem, 'reason'> &
  Partial<Omit<ReviewItem, 'ticket' | 'version' | 'reason'>> & { ticketId: string };

/** Nothing where nothing was found. `found`: in the order in which people see them; one more than `MOST_LISTED` tells of others. */
export function groupOf(
  member: Member,
  kind: ReviewKind,
  found: readonly Found[],
  rules: SpamRuleProposal[] = [],
): ReviewGroup[] {
  const items = itemsOf(member, found.slice(0, MOST_LISTED));
  return items.length > 0 ? [{ kind, items, more: found.length > MOST_LISTED, rules }] : [];
}

export function itemsOf(member: Member, found: readonly Found[]): ReviewItem[] {
  if (found.length === 0) return [];
  const ids = found.map(({ ticketId }) => ticketId);
  const versions = new Map(
    all<{ id: string; changedAt: string }>(
      sql`select id, changedAt from tickets where id in ${anyOf(ids)}`,
    ).map(({ id, changedAt }) => [id, changedAt]),
  );
  const tickets = new Map(ticketsById(member, ids).map((ticket) => [ticket.id, ticket]));
  return found.flatMap(({ ticketId, ...more }) => {
    const ticket = tickets.get(ticketId);
    if (!ticket) return [];
    return {
      ticket: asReviewed(ticket),
      uncertain: false,
      quote: null,
      evidence: [],
      candidates: [],
      owner: null,
      draft: null,
      at: null,
      ...more,
      version: versions.get(ticketId) ?? '',
    };
  });
}

/** Pages ask for all of it each minute. */
const asReviewed = (ticket: TicketListItem): ReviewTicket => ({
  id: ticket.id,
  number: ticket.number,
  subject: ticket.subject,
  status: ticket.status,
  automatic: ticket.automatic,
  priority: ticket.priority,
  category: ticket.category,
  customer: ticket.customer,
  assignee: ticket.assignee,
  waitingOn: ticket.waitingOn,
  liveChat: ticket.liveChat,
  product: ticket.product,
  snoozedUntil: ticket.snoozedUntil,
  preview: ticket.preview,
  lastMessageAt: ticket.lastMessageAt,
  topClient: ticket.topClient,
});

const MOST_EVIDENCE = 3;

/** The sender's latest tickets, as far as the reader sees them. `which` is a condition on the table `tickets`. */
export const ticketsOfSender = (member: Member, sender: string, which: Sql): ReviewEvidence[] =>
  all<Omit<ReviewEvidence, 'assignee'> & { assignee: string | null }>(
    sql`select id, number, subject, lastMessageAt as at, ${memberName(sql`assigneeId`)} as assignee from tickets
        where ${visibleTickets(member)} and customerEmail = ${sender} and deletedAt is null and ${which}
        order by rowKey desc limit ${MOST_EVIDENCE}`,
  ).map(({ assignee, ...ticket }) => ({
    ...ticket,
    assignee: assignee === null ? null : { name: assignee },
  }));
