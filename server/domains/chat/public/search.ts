import type { Member } from '#server/core/accounts.ts';
import { wordsOf } from '#server/core/word-parts.ts';
import type { PlacedMessage } from '#shared/records/chat.ts';
import { findMessages, inReachOf } from '../search/finding.ts';
import { placedMessages } from './message-lines.ts';

export { searchConversation } from '../search/search.ts';

/** So much of a message is searched for the words to show. */
const LONGEST = 4000;

/** The newest messages with the words, wherever the person reads. */
export function searchMessages(member: Member, q: string, most: number): PlacedMessage[] {
  const reach = inReachOf(member);
  const found = reach ? findMessages(member, reach, { words: wordsOf(q), most }) : [];
  return placedMessages(
    member,
    found.map(({ id }) => id),
    LONGEST,
  );
}
