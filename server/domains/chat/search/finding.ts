import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { readableMessages } from '../public/access.ts';
import type { StoredExtras } from '../public/add-message.ts';
import { readNewest, wordsBeside } from './reading.ts';
import {
  authorPart,
  filePart,
  folded,
  partsToFind,
  placePart,
  WITH_FILES,
  WITH_LINKS,
} from './word-parts.ts';

/** Of those that the index names nearly all are meant. */
const LOOKED_AT = 100;

export type FoundMessage = {
  rowKey: number;
  id: string;
  text: string;
  /** Everything in which words are searched, folded; and the name of its writer, if that is a colleague. */
  said: string;
  writer: string;
  fileIds: string[];
};

type Search = {
  words: readonly string[];
  /** Only messages that brought some. The words may stand in the names of the files too. */
  having?: 'files' | 'links';
  isMeant: (message: FoundMessage) => boolean;
  most: number;
};

/** Messages of a conversation and its threads, the newest first. */
export function findMessages(member: Member, conversationId: string, search: Search): FoundMessage[] {
  const { words, having, isMeant, most } = search;
  readNewest();
  const names = namesIn(member.organizationId);
  const match = [
    placePart(conversationId),
    ...(having ? [having === 'files' ? WITH_FILES : WITH_LINKS] : []),
  ].map(quoted);
  for (const word of words) {
    const parts = partsToFind(word);
    const ways = [every(parts), ...(having === 'files' ? [every(parts.map(filePart))] : [])];
    for (const [id, name] of names) if (name.includes(word)) ways.push(quoted(authorPart(id)));
    match.push(`(${ways.join(' OR ')})`);
  }

  const found: FoundMessage[] = [];
  let before = Number.MAX_SAFE_INTEGER;
  for (;;) {
    const keys = all<{ rowKey: number }>(
      sql`select rowid as rowKey from messageParts where messageParts match ${match.join(' AND ')}
            and rowid < ${before} order by rowid desc limit ${Math.max(LOOKED_AT, most)}`,
    ).map(({ rowKey }) => rowKey);
    found.push(...readableAmong(member, keys, names).filter(isMeant));
    before = keys.at(-1) ?? 0;
    if (found.length >= most || keys.length < LOOKED_AT) return found.slice(0, most);
  }
}

const quoted = (part: string) => `"${part}"`;
const every = (parts: readonly string[]) => `(${parts.map(quoted).join(' AND ')})`;

type Row = {
  rowKey: number;
  id: string;
  text: string;
  extras: string;
  authorId: string | null;
  fileIds: string;
};

function readableAmong(
  member: Member,
  keys: readonly number[],
  names: ReadonlyMap<string, string>,
): FoundMessage[] {
  const rows = all<Row>(
    sql`select rowKey, id, text, extras, authorId, fileIds from messages
        where rowKey in ${anyOf(keys)} and kind <> 'system' and deletedAt is null and ${readableMessages(member)}
        order by rowKey desc`,
  );
  return rows.map(({ rowKey, id, text, extras, authorId, fileIds }) => ({
    rowKey,
    id,
    text,
    said: folded([text, ...wordsBeside(JSON.parse(extras) as StoredExtras)].join(' ')),
    writer: names.get(authorId ?? '') ?? '',
    fileIds: JSON.parse(fileIds) as string[],
  }));
}

/** Of everyone who ever was on the team, by their memberships. */
function namesIn(organizationId: string): Map<string, string> {
  const people = all<{ id: string; name: string }>(
    sql`select memberships.id, displayName as name from memberships join users on users.id = userId
        where organizationId = ${organizationId}`,
  );
  return new Map(people.map(({ id, name }) => [id, folded(name)]));
}
