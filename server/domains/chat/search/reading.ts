/** Keeps the index of messages. The database notes which are new or changed, and those from before there was an index. */
import { all, anyOf, get, insert, run, sql, writeLightly } from '#server/core/database.ts';
import { keepIndex, takeNewest } from '#server/core/keep-index.ts';
import { partsOf } from '#server/core/word-parts.ts';
import type { MessageExtras } from '#shared/records/chat.ts';
import { linksIn } from '#shared/texts/links-in.ts';
import { isPresentable } from '#shared/vocabulary/calls.ts';
import { kindFromName } from '#shared/vocabulary/files.ts';
import type { StoredExtras } from '../public/add-message.ts';
import {
  authorPart,
  BETWEEN_PEOPLE,
  filePart,
  organizationPart,
  placePart,
  WITH_FILES,
  WITH_LINKS,
  WITH_PRESENTABLE,
} from './marks.ts';

/** Whoever searches waits for the newest messages, but not for years of them. */
const MOST_BEFORE_SEARCH = 1000;

export const keepReading = () => keepIndex({ name: 'messages', take: readMessages, atOnce: 20 });

export const readNewest = () => takeNewest(readMessages, MOST_BEFORE_SEARCH);

type Row = {
  rowKey: number;
  organizationId: string;
  conversationId: string;
  authorId: string | null;
  text: string;
  extras: string;
  /** One a line. */
  fileNames: string | null;
  isBetweenPeople: number;
};

/** The newest ones first. Answers how many there were. */
function readMessages(most: number): number {
  if (!get(sql`select 1 from unreadMessages limit 1`)) return 0;
  return writeLightly(() => {
    const rows = all<Row>(
      sql`select rowKey, organizationId, conversationId, authorId, text, extras,
            (select group_concat(name, char(10)) from files where id in (select value from json_each(fileIds))) as fileNames,
            (select kind in ('direct', 'group') from conversations where id = conversationId) as isBetweenPeople
          from messages
          where rowKey in (select rowKey from unreadMessages order by rowKey desc limit ${most})`,
    );
    const keys = anyOf(rows.map(({ rowKey }) => rowKey));
    run(sql`delete from messageParts where rowid in ${keys}`);
    run(sql`delete from messageLinks where messageKey in ${keys}`);
    run(sql`delete from unreadMessages where rowKey in ${keys}`);
    for (const row of rows) readMessage(row);
    return rows.length;
  });
}

function readMessage({
  rowKey,
  organizationId,
  conversationId,
  authorId,
  text,
  extras,
  fileNames,
  isBetweenPeople,
}: Row): void {
  const parts = partsOf([text, ...wordsBeside(JSON.parse(extras) as StoredExtras)].join(' '));
  parts.add(organizationPart(organizationId));
  parts.add(placePart(conversationId));
  if (isBetweenPeople) parts.add(BETWEEN_PEOPLE);
  if (authorId) parts.add(authorPart(authorId));
  const links = linksIn(text);
  if (links.length > 0) parts.add(WITH_LINKS);
  if (fileNames !== null) {
    parts.add(WITH_FILES);
    if (fileNames.split('\n').some(mayBePresented)) parts.add(WITH_PRESENTABLE);
    for (const part of partsOf(fileNames)) parts.add(filePart(part));
  }
  insert('messageParts', { rowid: rowKey, parts: [...parts].join(' ') });
  links.forEach((url, position) =>
    insert('messageLinks', { conversationId, messageKey: rowKey, position, organizationId, url }),
  );
}

/** Whether a picture can be shown turns out later. */
const mayBePresented = (name: string): boolean =>
  isPresentable({ kind: kindFromName(name), scan: '', viewable: true });

/** What else of a message is searched. The names of colleagues are not among it: they change. */
export function wordsBeside({
  gif,
  forwarded,
  email,
  app,
  importedAuthor,
}: Pick<MessageExtras, 'gif' | 'email' | 'app' | 'importedAuthor'> &
  Pick<StoredExtras, 'forwarded'>): string[] {
  return [
    gif?.title,
    forwarded?.text,
    email?.subject,
    email?.fromName,
    email?.from,
    app?.name,
    importedAuthor,
  ].flatMap((words) => words ?? []);
}
