/** Saved replies, for those who suggest them. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { all, get, insert, sql } from '#server/core/database.ts';
import type { SavedReply } from '#shared/records/tickets.ts';
import type { SavedReplyText } from '#shared/rules/saved-replies.ts';

/**
 * As the database gives it: SQLite has no booleans, so `mine` is 1 or 0 until `asReply` turns it
 * into one.
 */
type Kept = SavedReply & { mine: number };
const asReply = (reply: Kept): SavedReply & { mine: boolean } => ({ ...reply, mine: reply.mine === 1 });

/** The person's own and the team's. */
export const savedRepliesFor = ({
  organizationId,
  membershipId,
}: Pick<Member, 'organizationId' | 'membershipId'>) =>
  all<Kept>(
    sql`select id, name, text, membershipId is not null as mine from savedReplies
        where organizationId = ${organizationId} and (membershipId is null or membershipId = ${membershipId})
        order by mine desc, used desc, id`,
  ).map(asReply);

/**
 * Those used most come first. The id settles ties, so that the order stays the same from one call
 * to the next.
 */
export const teamReplies = (organizationId: string): SavedReply[] =>
  all(
    sql`select id, name, text from savedReplies where organizationId = ${organizationId} and membershipId is null
        order by used desc, id`,
  );

/**
 * The condition admits only this person's replies, so `mine` is simply 1.
 */
export const ownSavedReplies = ({ organizationId, membershipId }: Member) =>
  all<Kept>(
    sql`select id, name, text, 1 as mine from savedReplies
        where organizationId = ${organizationId} and membershipId = ${membershipId} order by used desc, id`,
  ).map(asReply);

/** Part of a write: one more, unless it is there. Without a person it is the team's. */
export function saveReply(
  { organizationId, membershipId }: { organizationId: string; membershipId: string | null },
  reply: SavedReplyText,
): void {
  // `is` and not `=`, because null equals nothing in SQL: with `=` a team reply would never be
  // found and would be added each time. Only the text is compared, so the same words under another
  // name count as there already.
  const same = sql`select 1 from savedReplies
      where organizationId = ${organizationId} and membershipId is ${membershipId} and text = ${reply.text}`;
  if (!get(same)) insert('savedReplies', { id: randomUUID(), organizationId, membershipId, ...reply });
}
