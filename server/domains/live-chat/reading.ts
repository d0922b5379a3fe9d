/** What a visitor reads of their chat. */
import { all, anyOf, get, type Sql, sql } from '#server/core/database.ts';
import type { StoredFile } from '#server/core/files.ts';
import { notFound } from '#server/core/refusal.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import type { PersonChatMessage } from '#shared/records/live-chat.ts';
import { type Chat, chatWithKey } from './public/chats.ts';
import { widgetOf } from './settings.ts';

/**
 * Only builds the refusal, so callers must throw it themselves. A missing key, an unknown key and
 * a message that isn't in the chat all end in this same answer.
 */
export const chatHasEnded = () => notFound('That chat has ended.');

/** Whoever has a chat's key is its visitor. It is gone with the ticket. */
export function chatOfKey(key: string | null): Chat {
  // Without a key there is nothing to hash, so the lookup is skipped and the caller gets the same
  // refusal as for an unknown key.
  const chat = key === null ? undefined : chatWithKey(key);
  if (!chat) throw chatHasEnded();
  return chat;
}

/**
 * One joined row as the database gives it. `byQimo` is a number read as true or false, `choices`
 * is JSON text, and `author` and `choices` are null where the left joins find nothing.
 */
type Row = {
  id: string;
  kind: 'in' | 'out';
  at: string;
  text: string;
  byQimo: number;
  author: string | null;
  clientKey: string | null;
  choices: string | null;
};

/** A page asks again from the last of them on, and gets the rest of a long chat so. */
const MOST_AT_ONCE = 100;

/** In the order in which they came here, from the one after `after` on. */
export const messagesFor = (chat: Chat, after?: string): PersonChatMessage[] =>
  messagesWhere(
    chat,
    sql`rowKey > coalesce(
          (select rowKey from ticketMessages where ticketId = ${chat.ticketId} and id = ${after}), 0)`,
  );

/**
 * Goes through the same query as the list, so an id from another ticket, or of a message that did
 * not come by chat, is refused rather than shown.
 */
export function messageOf(chat: Chat, messageId: string): PersonChatMessage {
  const [message] = messagesWhere(chat, sql`ticketMessages.id = ${messageId}`);
  if (!message) throw chatHasEnded();
  return message;
}

/**
 * The ticket and `via = 'chat'` are fixed here and the caller's condition only narrows them
 * further. Left joins keep messages that have no member as author or no buttons.
 */
function messagesWhere({ ticketId, organizationId }: Chat, condition: Sql): PersonChatMessage[] {
  const rows = all<Row>(
    sql`select ticketMessages.id, kind, at, text, byQimo, displayName as author, clientKey, choices
        from ticketMessages
          left join memberships on memberships.id = authorId left join users on users.id = userId
          left join visitorChoices on messageId = ticketMessages.id
        where ticketId = ${ticketId} and via = 'chat' and ${condition}
        order by rowKey limit ${MOST_AT_ONCE}`,
  );
  // With no messages, neither the files nor the widget need to be read.
  if (rows.length === 0) return [];
  const files = filesOf(rows.map(({ id }) => id));
  const { showRepNames } = widgetOf(organizationId).design.window;
  return rows.map(({ id, kind, at, text, byQimo, author, clientKey, choices }) => ({
    id,
    from: kind === 'in' ? 'visitor' : byQimo ? 'assistant' : 'person',
    name: kind === 'out' && showRepNames ? author : null,
    at,
    text,
    files: files.get(id) ?? [],
    choices: JSON.parse(choices ?? '[]') as string[],
    // Those of the team's replies are the team's own.
    clientKey: kind === 'in' ? clientKey : null,
  }));
}

/**
 * Rows come sorted by message and position, and the loop appends in that order, so each message
 * keeps its files in their places.
 */
function filesOf(messageIds: readonly string[]): Map<string, PersonChatMessage['files']> {
  const rows = all<{ messageId: string; fileId: string }>(
    sql`select messageId, fileId from attachments
        where messageId in ${anyOf(messageIds)} and fileId is not null order by messageId, position`,
  );
  const infos = fileInfos(rows.map(({ fileId }) => fileId));
  const files = new Map<string, PersonChatMessage['files']>();
  for (const { messageId, fileId } of rows) {
    const info = infos.get(fileId);
    // An attachment whose file has no info is left out, and the message still appears without it.
    if (!info) continue;
    const { id, name, size, kind, viewable: picture } = info;
    files.set(messageId, [...(files.get(messageId) ?? []), { id, name, size, kind, picture }]);
  }
  return files;
}

/** A file that stands in the chat. */
export function fileInChat({ ticketId }: Chat, fileId: string): StoredFile {
  // The id alone is not enough: some chat message of this very ticket must have the file attached.
  const file = get<StoredFile>(
    sql`select files.* from files
        where id = ${fileId} and exists (select 1 from attachments join ticketMessages on ticketMessages.id = messageId
          where fileId = files.id and ticketId = ${ticketId} and via = 'chat')`,
  );
  if (!file) throw notFound('That file is not here any more.');
  return file;
}
