/** Finds files by their names and by what stands in them. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, get, sql } from '#server/core/database.ts';
import { dayAt } from '#server/core/days.ts';
import { folded, wordsOf } from '#server/core/word-parts.ts';
import { timezoneOf, todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { LookupArgs, LookupData } from '#shared/rules/sibbo-lookups.ts';
import { kindFromName } from '#shared/vocabulary/files.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { indexNewest } from './indexing.ts';
import {
  clientPart,
  type FoundFile,
  monthPart,
  namePartsToFind,
  placePart,
  sortOf,
  sortPart,
  UNREAD,
  wayPart,
  wordsToFind,
} from './parts.ts';
import { passageWith } from './passages.ts';
import { type FilePlace, placesFor, reachOf, toldOfPlaces } from './places.ts';

export type FileSearch = LookupArgs<'files.search'>;

/** Of those that the index names nearly all are meant. */
const AT_ONCE = 50;
/** Years of months take longer to name than to look through. */
const MOST_MONTHS = 120;
/** Nobody counts on. */
const MOST_UNREAD = 1000;

/**
 * Everything here besides the file and the place is spread into the answer by asFound, so a field
 * added to this type shows up there too.
 */
type Hit = {
  file: Row;
  place: FilePlace;
  matched: FoundFile['matched'];
  fromPicture: boolean;
  line: string | null;
};
/**
 * The rowKey is also the rowid in fileParts and ties a file to its entry in the index.
 */
type Row = { rowKey: number; fileId: string; name: string; text: string; pictureText: string };

/** First those that are called so, then those in which it stands; of each the newest first. */
export function findFiles(member: Member, search: FileSearch): LookupData<'files.search'> {
  // Has to come before the searches below, or a file that has just arrived would be missed.
  indexNewest();
  const reach = reachOf(member);
  const words = wordsOf(search.words);
  // Without words only the reach and the marks would be left to match, and every file within them
  // would be a hit.
  if (reach === undefined || words.length === 0) return { hits: [], more: false, unread: 0 };
  // One more than was asked for shows whether there are more without counting them: with a limit
  // of 10, an eleventh hit sets "more" and is then cut off.
  const most = search.limit + 1;
  const within = [reach, ...marksOf(member, search)];
  const named = words.map((word) => every(namePartsToFind(word)));
  const hits = hitsAmong(member, search, { match: [...within, ...named], words, most, known: new Set() });
  if (hits.length < most) {
    // What is nothing but signs stands in names alone.
    const either = words.map((word, place) => {
      // Each word may stand in the name or inside the file, on its own. So "roof guarantee" also
      // finds roof.jpg with "guarantee" in its text.
      const inside = wordsToFind(word);
      return inside.length > 0 ? `(${named[place]} OR ${every(inside)})` : (named[place] ?? '');
    });
    // The second search matches names as well, so it would bring the hits of the first once more.
    const known = new Set(hits.map(({ file }) => file.fileId));
    const match = [...within, ...either];
    hits.push(...hitsAmong(member, search, { match, words, most: most - hits.length, known }));
  }
  return {
    hits: asFound(member, hits.slice(0, search.limit)),
    more: hits.length === most,
    unread: unreadIn(reach),
  };
}

/** The one file, for whoever may open it. */
export function findFile(member: Member, fileId: string): FoundFile | undefined {
  // Does not go through the index, so a file is found here before it was indexed. The place
  // decides whether this member may have it.
  const [place] = placesFor(member, [fileId]);
  const file = get<Row>(
    sql`select 0 as rowKey, id as fileId, name, '' as text, '' as pictureText from files where id = ${fileId}`,
  );
  if (!place || !file) return undefined;
  const [found] = asFound(member, [{ file, place, matched: 'name', fromPicture: false, line: null }]);
  return found;
}

/**
 * Quotes keep a part from being read as an operator of the full-text query, such as OR. Parts that
 * bring their own quotes stay as they are: roof and "tap" become ("roof" AND "tap").
 */
const every = (parts: readonly string[]) =>
  `(${parts.map((part) => (part.startsWith('"') ? part : `"${part}"`)).join(' AND ')})`;

/** So that the index leaves out most of what is not meant. */
function marksOf({ organizationId }: Member, { sort, place, way, clientId, from, to }: FileSearch): string[] {
  const marks = [
    sort && sortPart(sort),
    place && placePart(place),
    way && wayPart(way),
    clientId && clientPart(clientId),
  ].flatMap((part) => (part ? [`"${part}"`] : []));
  // An end without a beginning names no months; fitting then compares the days alone.
  const months = from ? monthsBetween(from, to ?? todayOf(organizationId)) : [];
  if (months.length > 0) {
    marks.push(`(${months.map((month) => `"${monthPart(month)}"`).join(' OR ')})`);
  }
  return marks;
}

/** With one more on both sides: days begin at other times elsewhere. */
function monthsBetween(from: string, to: string): string[] {
  // Counts months from year 0, so that steps across a new year need no special case: March 2024 is
  // 2024 * 12 + 2 = 24290.
  const numberOf = (day: string) => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1;
  const first = numberOf(from) - 1;
  // From March to April 2024 that is 24291 + 2 - 24289 = 4 months, February to May. An end long
  // before the beginning would give a negative count, hence the zero.
  const count = Math.max(0, numberOf(to) + 2 - first);
  // An empty list means that the index is not narrowed by month, not that nothing fits.
  if (count > MOST_MONTHS) return [];
  return Array.from({ length: count }, (_, place) => {
    const month = first + place;
    return `${Math.floor(month / 12)}-${String((month % 12) + 1).padStart(2, '0')}`;
  });
}

type Looking = {
  match: readonly string[];
  words: readonly string[];
  most: number;
  known: ReadonlySet<string>;
};

/**
 * Goes through the index from the newest entry to the oldest, a page at a time, until there are
 * enough hits or no entries left. The index only suggests files: each one must still have a place
 * that this member may see and that fits the search, and then pass hitOf.
 */
function hitsAmong(member: Member, search: FileSearch, { match, words, most, known }: Looking): Hit[] {
  const hits: Hit[] = [];
  const fits = fitting(member, search);
  for (let before = Number.MAX_SAFE_INTEGER; ; ) {
    const keys = all<{ rowKey: number }>(
      sql`select rowid as rowKey from fileParts where fileParts match ${match.join(' AND ')} and rowid < ${before}
          order by rowid desc limit ${AT_ONCE}`,
    ).map(({ rowKey }) => rowKey);
    // The texts are left out here, since they may be long; hitOf reads them for those files that
    // are still in question. The order is given again because a list of keys does not keep one.
    const files = all<Pick<Row, 'rowKey' | 'fileId' | 'name'>>(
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
      // A file may lie in several places; the first that fits the search stands for it.
      const place = places.get(file.fileId)?.[0];
      const hit = place && !known.has(file.fileId) && hitOf(file, place, words);
      if (hit) hits.push(hit);
      if (hits.length === most) return hits;
    }
    // Moves on by the keys of the index and not by the files, so a page of which nothing was left
    // still leads to the next. With no keys at all, the next line ends the loop.
    before = keys.at(-1) ?? 0;
    if (keys.length < AT_ONCE) return hits;
  }
}

/** The index leaves some in that are not meant. */
function fitting({ organizationId }: Member, { place, way, clientId, from, to }: FileSearch) {
  const zone = timezoneOf(organizationId);
  return (one: FilePlace): boolean => {
    // A day is the one in the organization's timezone, and days are compared as text. The sort is
    // not compared here; the mark in the index settles it.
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
function hitOf(
  { rowKey, fileId, name }: Pick<Row, 'rowKey' | 'fileId' | 'name'>,
  place: FilePlace,
  words: readonly string[],
): Hit | undefined {
  const called = folded(name);
  // The words that the name does not account for. They have to be found in the text or in the
  // picture.
  const others = words.filter((word) => !called.includes(word));
  const read = get<Pick<Row, 'text' | 'pictureText'>>(
    sql`select text, pictureText from foundFiles where rowKey = ${rowKey}`,
  );
  const file = { rowKey, fileId, name, text: read?.text ?? '', pictureText: read?.pictureText ?? '' };
  const written = passageWith(file.text, words.flatMap(partsOfWord));
  const seen = passageWith(file.pictureText, words.flatMap(partsOfWord));
  const inside = new Set([...written.found, ...seen.found]);
  // The parts may be spread over both: one in the text and another in the picture is enough. If
  // the name has all words, nothing is left to look for and this lets the file through.
  if (!others.flatMap(partsOfWord).every((part) => inside.has(part))) return undefined;
  const isInside = inside.size > 0;
  const isCalledSo = others.length === 0;
  // For "roof guarantee" and roof.jpg, "guarantee" is left over. If it stands only in the picture,
  // the match is "both" and fromPicture is true; had the name neither word and the inside both, it
  // would be "inside".
  return {
    file,
    place,
    matched: isCalledSo ? (isInside ? 'both' : 'name') : others.length === words.length ? 'inside' : 'both',
    // Without the picture it would not have been found.
    fromPicture: !others.flatMap(partsOfWord).every((part) => written.found.includes(part)),
    line: written.line ?? seen.line,
  };
}

/** "Boiler's" is two words for whoever reads a text. */
const partsOfWord = (word: string): string[] => word.match(/[\p{L}\p{N}\p{M}]+/gu) ?? [];

function asFound(member: Member, hits: readonly Hit[]): FoundFile[] {
  // Asked once for all hits together and then looked up by carrier. A carrier that nothing is told
  // of leaves its fields null.
  const told = toldOfPlaces(
    member,
    hits.map(({ place }) => place),
  );
  const zone = timezoneOf(member.organizationId);
  // Slicing can split a character that takes two units, such as an emoji; toWellFormed replaces
  // the broken half. What is blank after trimming becomes null.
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
