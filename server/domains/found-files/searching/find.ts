/** Finds files by their names and by what stands in them. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, get, sql } from '#server/core/database.ts';
import { dayAt, todayIn } from '#server/core/days.ts';
import { folded, wordsOf } from '#server/core/word-parts.ts';
import type { LookupArgs, LookupData } from '#shared/rules/sibbo-lookups.ts';
import { kindFromName } from '#shared/vocabulary/files.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { indexNewest } from './indexing.ts';
import {
  clientPart,
  type FoundFile,
  namePartsToFind,
  placePart,
  sortOf,
  sortPart,
  timePart,
  UNREAD,
  wayPart,
  wordsToFind,
} from './parts.ts';
import { passageWith } from './passages.ts';
import { type FilePlace, placesFor, reachOf, toldOfPlaces } from './places.ts';

export type FileSearch = LookupArgs<'files.search'>;
/** `zone`: by whose clocks its days are meant, and told. */
type Search = FileSearch & { zone: string };

/** Of those that the index names nearly all are meant. */
const AT_ONCE = 50;
/** After so many looks in vain, many files have words that only begin alike. */
const QUICK_LOOKS = 4;
const MOST_MONTHS = 36;
/** Before it nobody sent files. */
const EARLIEST = '1970-01-01';
/** Nobody counts on. */
const MOST_UNREAD = 1000;

type Hit = {
  file: Row;
  place: FilePlace;
  matched: FoundFile['matched'];
  fromPicture: boolean;
  line: string | null;
};
type Row = { rowKey: number; fileId: string; name: string };

/** First those that are called so, then those in which it stands; of each the newest first. */
export function findFiles(member: Member, asked: FileSearch, zone: string): LookupData<'files.search'> {
  const search = { ...asked, zone };
  indexNewest();
  const reach = reachOf(member);
  const words = wordsOf(search.words);
  if (reach === undefined || words.length === 0) return { hits: [], more: false, unread: 0 };
  const most = search.limit + 1;
  const within = [reach, ...marksOf(search)];
  const named = words.map((word) => every(namePartsToFind(word)));
  const hits = hitsAmong(member, search, { match: [...within, ...named], words, most }).hits;
  if (hits.length < most) {
    const known = new Set(hits.map(({ file }) => file.fileId));
    const look = (quickly: boolean) => {
      // What is nothing but signs stands in names alone.
      const either = words.map((word, place) => {
        const inside = wordsToFind(word, quickly);
        return inside.length > 0 ? `(${named[place]} OR ${every(inside)})` : (named[place] ?? '');
      });
      const match = [...within, ...either];
      const looks = quickly ? QUICK_LOOKS : Infinity;
      return hitsAmong(member, search, { match, words, most: most - hits.length, known, looks });
    };
    const quick = look(true);
    hits.push(...(quick.isAll ? quick : look(false)).hits);
  }
  return {
    hits: asFound(member, hits.slice(0, search.limit), zone),
    more: hits.length === most,
    unread: unreadIn(reach),
  };
}

/** The one file, for whoever may open it. */
export function findFile(member: Member, fileId: string, zone: string): FoundFile | undefined {
  const [place] = placesFor(member, [fileId]);
  const file = get<Row>(sql`select 0 as rowKey, id as fileId, name from files where id = ${fileId}`);
  if (!place || !file) return undefined;
  const [found] = asFound(member, [{ file, place, matched: 'name', fromPicture: false, line: null }], zone);
  return found;
}

const every = (parts: readonly string[]) =>
  `(${parts.map((part) => (part.startsWith('"') ? part : `"${part}"`)).join(' AND ')})`;

/** So that the index leaves out most of what is not meant. */
function marksOf({ sort, place, way, clientId, from, to, zone }: Search): string[] {
  const marks = [
    sort && sortPart(sort),
    place && placePart(place),
    way && wayPart(way),
    clientId && clientPart(clientId),
  ].flatMap((part) => (part ? [`"${part}"`] : []));
  if (from || to) {
    const times = timesBetween(from ?? EARLIEST, to ?? todayIn(zone));
    marks.push(`(${times.map((time) => `"${timePart(time)}"`).join(' OR ')})`);
  }
  return marks;
}

/** The months from one day to the other, or the years where they are many; with one more on both sides, as days begin at other times elsewhere. */
function timesBetween(from: string, to: string): string[] {
  const monthOf = (day: string) => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1;
  const [first, last] = [monthOf(from) - 1, monthOf(to) + 1];
  if (last - first < MOST_MONTHS) {
    return Array.from({ length: Math.max(1, last - first + 1) }, (_, place) => {
      const month = first + place;
      return `${Math.floor(month / 12)}-${String((month % 12) + 1).padStart(2, '0')}`;
    });
  }
  const year = Math.floor(first / 12);
  return Array.from({ length: Math.floor(last / 12) - year + 1 }, (_, place) => String(year + place));
}

type Looking = {
  /** How often to look before giving up. */
  looks?: number;
  match: readonly string[];
  words: readonly string[];
  most: number;
  known?: ReadonlySet<string>;
};

/** `isAll`: there are no others, or enough. */
function hitsAmong(
  member: Member,
  search: Search,
  { match, words, most, known, looks = Infinity }: Looking,
): { hits: Hit[]; isAll: boolean } {
  const hits: Hit[] = [];
  const fits = fitting(search);
  const typed = typedIn(search.words);
  let before = Number.MAX_SAFE_INTEGER;
  for (let look = 1; ; look += 1) {
    const keys = all<{ rowKey: number }>(
      sql`select rowid as rowKey from fileParts where fileParts match ${match.join(' AND ')} and rowid < ${before}
          order by rowid desc limit ${AT_ONCE}`,
    ).map(({ rowKey }) => rowKey);
    const files = all<Row>(
      sql`select rowKey, fileId, name from foundFiles join files on files.id = fileId
          where rowKey in ${anyOf(keys)} order by rowKey desc`,
    );
    const places = Map.groupBy(
      placesFor(
        member,
        files.map(({ fileId }) => fileId),
      ).filter(fits),
      ({ fileId }) => fileId,
    );
    for (const file of files) {
      const place = places.get(file.fileId)?.[0];
      const hit = place && !known?.has(file.fileId) && hitOf(file, place, words, typed);
      if (hit) hits.push(hit);
      if (hits.length === most) return { hits, isAll: true };
    }
    before = keys.at(-1) ?? 0;
    const isAll = keys.length < AT_ONCE;
    if (isAll || look >= looks) return { hits, isAll };
  }
}

/** The index leaves some in that are not meant. */
function fitting({ place, way, clientId, from, to, zone }: Search) {
  return (one: FilePlace): boolean => {
    const day = from || to ? dayAt(Date.parse(one.at), zone) : '';
    return (
      (!place || one.place === place) &&
      (!way || one.way === way) &&
      (!clientId || one.clientId?.toLowerCase() === clientId.toLowerCase()) &&
      (!from || day >= from) &&
      (!to || day <= to)
    );
  };
}

/** Nothing where the parts of a word stand in the name, and the word does not. */
function hitOf(file: Row, place: FilePlace, words: readonly string[], typed: Typed): Hit | undefined {
  const called = folded(file.name);
  const others = words.filter((word) => !called.includes(word)).flatMap(partsOfWord);
  const kept = get<{ text: string; pictureText: string }>(
    sql`select text, pictureText from foundFiles where rowKey = ${file.rowKey}`,
  );
  const sought = words.flatMap(partsOfWord).map((word) => ({ word, typed: typed.get(word) ?? word }));
  const written = passageWith(kept?.text ?? '', sought);
  const seen = passageWith(kept?.pictureText ?? '', sought);
  const inside = new Set([...written.found, ...seen.found]);
  if (!others.every((word) => inside.has(word))) return undefined;
  const isCalledSo = words.some((word) => called.includes(word));
  return {
    file,
    place,
    matched: !isCalledSo ? 'inside' : inside.size > 0 ? 'both' : 'name',
    // Without the picture it would not have been found.
    fromPicture: !others.every((word) => written.found.includes(word)),
    line: written.line ?? seen.line,
  };
}

/** "Boiler's" is two words for whoever reads a text. */
const partsOfWord = (word: string): string[] => word.match(/[\p{L}\p{N}\p{M}]+/gu) ?? [];

/** By the words without their accents. */
type Typed = ReadonlyMap<string, string>;
const typedIn = (words: string): Typed =>
  new Map(partsOfWord(words.toLowerCase()).map((word) => [folded(word), word]));

function asFound(member: Member, hits: readonly Hit[], zone: string): FoundFile[] {
  const told = toldOfPlaces(
    member,
    hits.map(({ place }) => place),
  );
  const cut = (text: string | null | undefined, most: number) =>
    text?.slice(0, most).toWellFormed().trim() || null;
  return hits.map(({ file: { fileId, name }, place: { carrierId, place, way, at }, ...matched }) => {
    const { who, where, client, ticketId } = told.get(carrierId) ?? {};
    return {
      fileId,
      place,
      name: cut(name, limits.fileName) ?? '',
      sort: sortOf(kindFromName(name)),
      on: dayAt(Date.parse(at), zone),
      way,
      who: cut(who, 80),
      where: cut(where, 160),
      client: client ? { id: client.id, name: cut(client.name, 160) ?? '' } : null,
      ticketId: ticketId ?? null,
      ...matched,
    };
  });
}

/** How many files that the person may open wait to be read. */
const unreadIn = (reach: string): number =>
  get<{ n: number }>(
    sql`select count(*) as n from
          (select 1 from fileParts where fileParts match ${`${reach} AND "${UNREAD}"`} limit ${MOST_UNREAD})`,
  )?.n ?? 0;
