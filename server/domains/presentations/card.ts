/** A presentation on the messages that invite to it. */
import { all, anyOf, sql } from '#server/core/database.ts';
import type { MessageCard } from '#server/core/message-card.ts';
import type { PresentationCard } from '#shared/records/presentations.ts';

export const presentationCard: MessageCard<PresentationCard> = {
  inPlaceOfText: true,
  read: (_, ids) =>
    new Map(
      all<{ id: string; title: string; live: number }>(
        sql`select id, title, endedAt is null as live from presentations where id in ${anyOf(ids)}`,
      ).map(({ live, ...card }) => [card.id, { ...card, live: live === 1 }]),
    ),
};
