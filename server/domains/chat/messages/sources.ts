/** Where the messages stand that others were made from. Only those who read them there are told. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import type { MessageSource } from '#shared/records/chat.ts';
import { conversationNames } from '../conversations/conversations.ts';
import { readableMessages } from '../public/access.ts';

/** By the messages' ids. */
export function sourcesOf(reader: Member, messageIds: readonly string[]): Map<string, MessageSource> {
  if (messageIds.length === 0) return new Map();
  const rows = all<{ messageId: string; conversationId: string }>(
    sql`select id as messageId, conversationId from messages
        where id in ${anyOf(messageIds)} and ${readableMessages(reader)}`,
  );
  const names = conversationNames(
    reader,
    rows.map(({ conversationId }) => conversationId),
  );
  return new Map(rows.map((row) => [row.messageId, { ...row, title: names.get(row.conversationId) ?? '' }]));
}
