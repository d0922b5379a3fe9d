/** A message's reactions, and what is said of them. */
import type { ChatMessage, ChatReaction } from '#shared/records/chat.ts';
import { REACTION_EMOJI, type Reaction } from '#shared/vocabulary/chat.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { emojiName } from '#web/foundation/compose/emoji-catalogue.ts';
import { translate, withCommas } from '#web/foundation/words.ts';

/**
 * The `Record` type makes a new `Reaction` fail to compile until it has a label. These are keys:
 * the translation happens when `reactionLabel` runs, not on import.
 */
export const namedReactionLabels: Record<Reaction, Word> = {
  thumbs_up: wordKey('Thumbs up'),
  heart: wordKey('Love it'),
  check: wordKey('Done'),
  eyes: wordKey('Looking'),
  thanks: wordKey('Thanks'),
  celebrate: wordKey('Celebrate'),
  fire: wordKey('On fire'),
  question: wordKey('Question'),
};

/** Some servers tell only of those that have names. */
export const messageReactions = ({
  allReactions,
  reactions = [],
}: Pick<ChatMessage, 'allReactions' | 'reactions'>): readonly ChatReaction[] =>
  allReactions ?? reactions.map((one) => ({ ...one, emoji: REACTION_EMOJI[one.reaction] }));

/**
 * Keeps the order of `people` and puts "You" where the person stands. Nobody gives an empty text,
 * and one name stands alone without "and".
 */
export function reactedByText({ people }: Pick<ChatReaction, 'people'>, ownId: string | undefined): string {
  const names = people.map(({ membershipId, name }) => (membershipId === ownId ? translate('You') : name));
  // `pop` also shortens `names`, so the check below asks whether anybody stands before the last
  // one.
  const last = names.pop() ?? '';
  return names.length === 0 ? last : translate('{first} and {last}', { first: withCommas(names), last });
}

export const reactionLabel = ({ reaction, emoji }: Pick<ChatReaction, 'reaction' | 'emoji'>): string =>
  reaction ? translate(namedReactionLabels[reaction]) : emojiLabel(emoji);

/**
 * An emoji without a name in the catalogue is its own label.
 */
export function emojiLabel(emoji: string): string {
  const name = emojiName(emoji);
  return name ? translate(name) : emoji;
}
