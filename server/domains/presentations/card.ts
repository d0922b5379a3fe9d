/** A presentation on the messages that invite to it. */
import { all, anyOf, sql } from '#server/core/database.ts';
import type { MessageCard } from '#server/core/message-card.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import type { PresentationCard } from '#shared/records/presentations.ts';
import type { PresentationRow } from './presentations.ts';

type Row = Pick<PresentationRow, 'id' | 'title' | 'presenterId' | 'fileId' | 'endedAt'>;

export const presentationCard: MessageCard<PresentationCard> = {
  inPlaceOfText: true,
  // One query reads the presentations and one call their files, however many messages are shown.
  // An id without a row is simply not in the map.
  read: ({ membershipId }, ids) => {
    const rows = all<Row>(
      sql`select id, title, presenterId, fileId, endedAt from presentations where id in ${anyOf(ids)}`,
    );
    // Only the presenter gets the file on the card, and only until the end: once endedAt is set,
    // their card looks like that of others.
    const isOwn = ({ presenterId, endedAt }: Row) => presenterId === membershipId && endedAt === null;
    // The empty list makes flatMap drop rows without a file.
    const files = fileInfos(rows.filter(isOwn).flatMap(({ fileId }) => fileId ?? []));
    const cards = rows.map((row): PresentationCard => {
      const file = isOwn(row) ? files.get(row.fileId ?? '') : undefined;
      const { id, title, endedAt } = row;
      return {
        id,
        live: endedAt === null,
        title,
        ...(file && { file: { id: file.id, name: file.name, kind: file.kind } }),
      };
    });
    return new Map(cards.map((card) => [card.id, card]));
  },
};
