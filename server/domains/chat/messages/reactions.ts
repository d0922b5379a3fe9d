/** What people put under messages. One emoji is written in several ways, and counts as one: see `plainEmoji`. */

import type { Member } from '#server/core/accounts.ts';
import { fromNow } from '#server/core/clock.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import type { ChatReaction } from '#shared/records/chat.ts';
import { plainEmoji, REACTION_EMOJI, REACTIONS } from '#shared/vocabulary/chat.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

/**
 * `emoji` is the plain form that identifies the reaction, `written` the form in which someone sent
 * it.
 */
type Row = { emoji: string; written: string };

/**
 * Keyed by the plain form, as that is what the rows hold.
 */
const named = new Map(REACTIONS.map((reaction) => [plainEmoji(REACTION_EMOJI[reaction]), reaction]));

/**
 * A named reaction is always shown with its one set emoji, however it was sent. Others have no set
 * form and appear as written.
 */
function asReaction({ emoji, written }: Row): Pick<ChatReaction, 'reaction' | 'emoji'> {
  const reaction = named.get(emoji) ?? null;
  return { reaction, emoji: reaction ? REACTION_EMOJI[reaction] : written };
}

/** By the ids of the messages: each emoji with its people, both in the order in which they came. */
export function reactionsTo(messageIds: readonly string[], reader: Member): Map<string, ChatReaction[]> {
  const rows = all<Row & { messageId: string; membershipId: string; name: string }>(
    sql`select messageId, emoji, written, membershipId, displayName as name
        from chatReactions join memberships on memberships.id = membershipId join users on users.id = userId
        where messageId in ${anyOf(messageIds)} order by rowKey`,
  );
  const reactions = new Map<string, ChatReaction[]>();
  // Rows come oldest first, so the first person to use an emoji fixes its place in the list. A
  // message without reactions gets no entry in the map.
  for (const { messageId, membershipId, name, ...row } of rows) {
    const ofMessage = reactions.get(messageId) ?? [];
    reactions.set(messageId, ofMessage);
    // The list holds emoji as they are shown, the row holds the plain form, so the shown one has
    // to be reduced before comparing. Compared directly, a heart with its selector would start a
    // new reaction for each person.
    let reaction = ofMessage.find(({ emoji }) => plainEmoji(emoji) === row.emoji);
    if (!reaction) {
      reaction = { ...asReaction(row), count: 0, mine: false, people: [] };
      ofMessage.push(reaction);
    }
    reaction.people.push({ membershipId, name });
    reaction.count += 1;
    // Once true it stays true, whoever comes after the reader.
    reaction.mine ||= membershipId === reader.membershipId;
  }
  return reactions;
}

/**
 * Only the last 60 days count, so habits that a team gave up fade away.
 */
const USUAL_SINCE_MS = 60 * DAY_MS;
/** Once or twice is a whim. */
const USUAL_FROM = 3;

/**
 * Counts rows, not people: one person using an emoji on three messages is enough. At most five
 * come back, the most used first, and among equals the one used last.
 */
export function usualReactions({ organizationId }: Member): string[] {
  const rows = all<Row>(
    sql`select emoji, written from chatReactions
        where organizationId = ${organizationId} and at > ${fromNow(-USUAL_SINCE_MS)}
        group by emoji having count(*) >= ${USUAL_FROM} order by count(*) desc, max(at) desc limit 5`,
  );
  return rows.map((row) => asReaction(row).emoji);
}
