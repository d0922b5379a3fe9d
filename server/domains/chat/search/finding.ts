import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import { folded, partsToFind } from '#server/core/word-parts.ts';
import { readableMessages } from '../public/access.ts';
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
import { readNewest, wordsBeside } from './reading.ts';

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
  having?: keyof typeof MARKS;
  /** Only messages that are older than the one with this `rowKey`. */
  before?: number | undefined;
  /** Unless told otherwise, whoever wrote it or said it there has every word. */
  isMeant?: (message: FoundMessage) => boolean;
  most: number;
};

const MARKS = { files: WITH_FILES, presentable: WITH_PRESENTABLE, links: WITH_LINKS };

const hasEach =
  (words: readonly string[]) =>
  ({ said, writer }: FoundMessage): boolean =>
    words.every((word) => said.includes(word) || writer.includes(word));

/** Where to look, in the language of the index. */
type Reach = { within: string; without?: string };

/** A conversation and its threads. */
export const inConversation = (id: string): Reach => ({ within: quoted(placePart(id)) });

/**
 * Nearly nothing but what the person reads, so that few messages are looked at in vain: what their colleagues say among
 * themselves, and in channels that are closed to them, may be most of all there is. Nothing when they read nowhere.
 */
export function inReachOf({ organizationId, membershipId, guest }: Member): Reach | undefined {
  const joined = sql`exists (select 1 from conversationMembers
      where conversationId = conversations.id and membershipId = ${membershipId})`;
  const own = placesWhere(
    sql`id in (select conversationId from conversationMembers where membershipId = ${membershipId})
        and ${guest ? sql`true` : sql`kind in ('direct', 'group')`}`,
  );
  if (guest) return own.length > 0 ? { within: anyPart(own) } : undefined;
  const closed = placesWhere(
    sql`organizationId = ${organizationId} and kind = 'channel' and private and not ${joined}`,
  );
  const open = `(${quoted(organizationPart(organizationId))} NOT ${quoted(BETWEEN_PEOPLE)})`;
  return {
    within: own.length > 0 ? `(${open} OR ${anyPart(own)})` : open,
    ...(closed.length > 0 && { without: anyPart(closed) }),
  };
}

/** The rest of what one reaches. */
export const besides = ({ within, without }: Reach, conversationId: string): Reach => {
  const place = quoted(placePart(conversationId));
  return { within, without: without ? `(${place} OR ${without})` : place };
};

const placesWhere = (which: Sql): string[] =>
  all<{ id: string }>(sql`select id from conversations where lastSeq > 0 and ${which}`).map(({ id }) =>
    placePart(id),
  );
const anyPart = (parts: readonly string[]) => `(${parts.map(quoted).join(' OR ')})`;

/** The newest first. */
export function findMessages(member: Member, { within, without }: Reach, search: Search): FoundMessage[] {
  const { words, having, isMeant = hasEach(words), most, before: from = Number.MAX_SAFE_INTEGER } = search;
  readNewest();
  const names = namesIn(member.organizationId);
  const match = [within, ...(having ? [quoted(MARKS[having])] : [])];
  const hasNames = having === 'files' || having === 'presentable';
  for (const word of words) {
    const parts = partsToFind(word);
    const ways = [every(parts), ...(hasNames ? [every(parts.map(filePart))] : [])];
    for (const [id, name] of names) if (name.includes(word)) ways.push(quoted(authorPart(id)));
    match.push(`(${ways.join(' OR ')})`);
  }

  const wanted = `(${match.join(' AND ')})${without ? ` NOT ${without}` : ''}`;
  const found: FoundMessage[] = [];
  let before = from;
  for (;;) {
    const keys = all<{ rowKey: number }>(
      sql`select rowid as rowKey from messageParts where messageParts match ${wanted}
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
