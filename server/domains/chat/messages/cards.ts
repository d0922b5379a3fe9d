import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import type { CardPost } from '#server/core/message-card.ts';
import type { MessageCards } from '#shared/records/chat.ts';
import type { Carried } from '../public/cards.ts';

/** What messages carry of other areas, as the reader gets it now, by the messages' ids. */
export function cardsOn(reader: Member, messageIds: readonly string[]): Map<string, Partial<MessageCards>> {
  const carried = Map.groupBy(
    all<Carried & { messageId: string }>(
      sql`select messageId, name, recordId from messageCards where messageId in ${anyOf(messageIds)}`,
    ),
    ({ name }) => name,
  );
  const cards = new Map<string, Partial<MessageCards>>();
  for (const [, given] of fromAreas('messageCards')) {
    for (const [name, { read }] of Object.entries(given)) {
      const messages = carried.get(name as Carried['name']) ?? [];
      const shown =
        messages.length > 0 &&
        read(
          reader,
          messages.map(({ recordId }) => recordId),
        );
      if (!shown) continue;
      for (const { messageId, recordId } of messages) {
        const card = shown.get(recordId);
        if (card) cards.set(messageId, { ...cards.get(messageId), [name]: card });
      }
    }
  }
  return cards;
}

/** Whether one of a message's cards stands in place of its text. Most messages have none, so the areas are not asked for them. */
export const inPlaceOfText = (cards: Partial<MessageCards>): boolean =>
  Object.keys(cards).length > 0 &&
  fromAreas('messageCards').some(([, given]) =>
    Object.entries(given).some(([name, card]) => card.inPlaceOfText && name in cards),
  );

type NamedPost = CardPost & Pick<Carried, 'name'>;

/** What people post as a card, by the field of the request that carries it. */
export const cardPosts = (): Map<string, NamedPost> =>
  new Map(
    fromAreas('messageCards').flatMap(([, given]) =>
      Object.entries(given).flatMap(([name, { post }]): [string, NamedPost][] =>
        post ? [[post.field, { ...post, name: name as Carried['name'] }]] : [],
      ),
    ),
  );

/** Part of a write: the card that somebody adds to their words. */
export function cardAlong(member: Member, message: object): Carried | undefined {
  for (const [, given] of fromAreas('messageCards')) {
    for (const [name, { goesAlong }] of Object.entries(given)) {
      const token = name in message ? (message as Record<string, unknown>)[name] : undefined;
      if (goesAlong && typeof token === 'string') {
        return { name: name as Carried['name'], recordId: goesAlong(member, token) };
      }
    }
  }
  return undefined;
}
