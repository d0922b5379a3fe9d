/*
 * Turns the messages that others answer into the short quotes shown above the answers. Rows are
 * first narrowed to what the reader may read, then files and cards are fetched once for all of
 * them, and `makeQuote` shapes each result. An id that is unknown or not readable is simply absent
 * from the map, so a caller must expect gaps.
 */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import type { ChatMessage, MessageExtras, MessageQuote } from '#shared/records/chat.ts';
import { makeQuote } from '#shared/vocabulary/chat-messages.ts';
import { readableMessages } from '../public/access.ts';
import { type AuthorRow, authorColumns, authorJoins, authorOf } from './authors.ts';
import { cardsOn } from './cards.ts';

type Row = AuthorRow & {
  id: string;
  seq: number;
  kind: ChatMessage['kind'];
  text: string;
  fileIds: string;
  extras: string;
  deletedAt: string | null;
};

/**
 * How messages that were answered are shown above the answers, by their ids. Whoever came later does not learn from an
 * answer what was said before.
 */
export function quotesOf(reader: Member, messageIds: readonly string[]): Map<string, MessageQuote> {
  if (messageIds.length === 0) return new Map();
  const rows = all<Row>(
    sql`select messages.id, seq, kind, authorId, text, fileIds, extras, deletedAt, ${authorColumns}
        from messages ${authorJoins} where messages.id in ${anyOf(messageIds)} and ${readableMessages(reader)}`,
  ).map((row) => ({ ...row, fileIds: JSON.parse(row.fileIds) as string[] }));
  const files = fileInfos(rows.flatMap(({ fileIds }) => fileIds));
  // Cards are fetched only for messages without words; where there is text, the quote is made
  // without them.
  const cards = cardsOn(
    reader,
    rows.filter(({ text }) => text === '').map(({ id }) => id),
  );
  return new Map(
    rows.map((row) => {
      // Extras and cards are spread first, so the message's own columns win over a key of the same
      // name. A file without a record is left out.
      const message = {
        ...(JSON.parse(row.extras) as MessageExtras),
        ...cards.get(row.id),
        id: row.id,
        seq: row.seq,
        kind: row.kind,
        text: row.text,
        author: authorOf(row),
        deleted: row.deletedAt !== null,
        files: row.fileIds.flatMap((id) => files.get(id) ?? []),
      };
      return [row.id, makeQuote(message)];
    }),
  );
}
