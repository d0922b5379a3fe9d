/** What all kinds of the review have in common: whose eyes it is made for, and how a row comes about. */
import type { Member } from '#server/core/accounts.ts';
import { all, type Sql, sql } from '#server/core/database.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { reviewedTickets } from '#server/domains/tickets/public/reviewed-tickets.ts';
import type {
  ReviewEvidence,
  ReviewGroup,
  ReviewItem,
  SpamRuleProposal,
} from '#shared/records/qimo-reviews.ts';
import type { ReviewKind } from '#shared/vocabulary/qimo-reviews.ts';

export type Look = {
  member: Member;
  /** What they see (`visibleTickets`), looked up once for all kinds. */
  visible: Sql;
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
  look: Look,
  kind: ReviewKind,
  found: readonly Found[],
  rules: SpamRuleProposal[] = [],
): ReviewGroup[] {
  const items = itemsOf(look, found.slice(0, MOST_LISTED));
  return items.length > 0 ? [{ kind, items, more: found.length > MOST_LISTED, rules }] : [];
}

export function itemsOf({ visible }: Look, found: readonly Found[]): ReviewItem[] {
  if (found.length === 0) return [];
  const tickets = reviewedTickets(
    visible,
    found.map(({ ticketId }) => ticketId),
  );
  return found.flatMap(({ ticketId, ...more }) => {
    const known = tickets.get(ticketId);
    if (!known) return [];
    return {
      ticket: known.ticket,
      uncertain: false,
      quote: null,
      evidence: [],
      candidates: [],
      owner: null,
      draft: null,
      at: null,
      ...more,
      version: known.version,
    };
  });
}

/**
 * The latest tickets of each of the senders, for statements that begin with `from ${eachSender(…)}`: `sender.value` is their address,
 * `earlier` the ticket. All senders at once, since a statement for each takes longer than what it finds. `which` is a condition on
 * the table `tickets`.
 */
export const eachSender = ({ visible }: Look, senders: readonly string[], which: Sql, most: number): Sql =>
  sql`json_each(${JSON.stringify(senders)}) as sender cross join tickets as earlier on earlier.rowKey in
      (select tickets.rowKey from tickets where ${visible} and tickets.customerEmail = sender.value
        and tickets.deletedAt is null and ${which} order by tickets.rowKey desc limit ${most})`;

/** By their `rowKey`. */
export function evidenceOf(rowKeys: readonly number[]): Map<number, ReviewEvidence> {
  const rows = all<Omit<ReviewEvidence, 'assignee'> & { rowKey: number; assignee: string | null }>(
    sql`select rowKey, tickets.id, number, subject, lastMessageAt as at, ${memberName(sql`assigneeId`)} as assignee
        from json_each(${JSON.stringify(rowKeys)}) cross join tickets on rowKey = value`,
  );
  return new Map(
    rows.map(({ rowKey, assignee, ...ticket }) => [
      rowKey,
      { ...ticket, assignee: assignee === null ? null : { name: assignee } },
    ]),
  );
}

export const MOST_EVIDENCE = 3;
