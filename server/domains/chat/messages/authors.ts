/** `select ${authorColumns} from messages ${authorJoins} …` tells who wrote each message. */
import { sql } from '#server/core/database.ts';
import type { ConversationMember } from '#shared/records/chat.ts';

export type AuthorRow = { authorId: string | null; authorName: string; authorIsGuest: number };

export const authorColumns = sql`authorId, authors.displayName as authorName, author.guest as authorIsGuest`;
/**
 * Needed wherever `authorColumns` is selected, since those columns use the aliases made here. Left
 * joins keep messages without an author in the result.
 */
export const authorJoins = sql`left join memberships as author on author.id = authorId
    left join users as authors on authors.id = author.userId`;

/**
 * A null `authorId` has to be ruled out first, because the joined name and guest flag are then
 * null too.
 */
export function authorOf({ authorId, authorName, authorIsGuest }: AuthorRow): ConversationMember | null {
  if (authorId === null) return null;
  return { membershipId: authorId, name: authorName, guest: authorIsGuest === 1, developer: false };
}
