/**
 * What is written down at once is a passage. It ends where it is quiet, or where nothing more had come, and there a word may be torn.
 * So whatever comes later is written down together with the passages that it touches, in whichever order the pieces come.
 */
import { all, anyOf, get, insert, run, sql, update } from '#server/core/database.ts';
import type { KeptPiece } from './pieces.ts';

/** A part of a piece, in ms; `to` is null where it goes on to the piece's end. `passage`: null until it is written down. */
export type Stretch = { piece: KeptPiece; from: number; to: number | null; passage: number | null };
type Written = { seq: number; fromMs: number; toMs: number | null; passage: number };

export type NextPassage = {
  stretches: Stretch[];
  /** `written`: it ends where the next one begins. `more`: there is more than is written down at once. */
  follows: 'nothing yet' | 'written' | 'more';
  /** The passages that were said right before it and after it. */
  beside: [before: number | null, after: number | null];
};

/** The passage of what is never written down again: its sound is gone, or an earlier version has kept it. */
const STAYS = 0;
/** The passage of lines whose sound is written down once more. Until that is done they stand there. */
export const WRITTEN_AGAIN = -1;
/** Part of a write: this piece cannot be read any more. */
export const leavePassagesOf = (meetingId: string, { seq }: Pick<KeptPiece, 'seq'>): number =>
  run(
    sql`update writtenSound set passage = ${STAYS} where meetingId = ${meetingId} and passage in
          (select passage from writtenSound where meetingId = ${meetingId} and seq = ${seq})`,
  );

/** Pieces of ten seconds that are looked at. */
const MOST_PIECES = 12;
/** A recorder numbers what follows at once without a gap, and so does a phone after a pause. */
const SAME_RUN_MS = 30_000;

/** The oldest sound of a meeting that nobody has written down. */
export function nextPassage(meetingId: string): NextPassage | undefined {
  const first = get<KeptPiece>(
    sql`select * from meetingPieces where meetingId = ${meetingId} and state = 'waiting' order by fromAt, seq limit 1`,
  );
  if (!first) return undefined;
  // In a call each stands for itself.
  if (first.speaker !== null) {
    const own = stretchesOf(first, writtenOf(meetingId, [first]));
    return { ...passageIn(own, new Set()), follows: 'written' };
  }
  const pieces = runAround(meetingId, first);
  const written = writtenOf(meetingId, pieces);
  const stretches = pieces.flatMap((piece) => stretchesOf(piece, written));
  const last = pieces.findIndex(({ seq }) => seq === first.seq) + MOST_PIECES;
  return passageIn(stretches, new Set(pieces.slice(last)));
}

const numberOf = ({ sentSeq, seq }: KeptPiece): number => sentSeq ?? seq;

/** The pieces that follow each other at once, with all those of which one passage was written down. What failed waits for its host. */
function runAround(meetingId: string, first: KeptPiece): KeptPiece[] {
  const number = numberOf(first);
  const inMeeting = sql`meetingId = ${meetingId}`;
  const near = sql`select seq from meetingPieces where ${inMeeting} and device is ${first.device}
    and coalesce(sentSeq, seq) between ${number - 1} and ${number + MOST_PIECES}`;
  const passages = sql`select passage from writtenSound where ${inMeeting} and seq in (${near})`;
  const theirs = sql`select seq from writtenSound where ${inMeeting} and passage in (${passages})`;
  const pieces = all<KeptPiece>(
    sql`select * from meetingPieces
        where ${inMeeting} and device is ${first.device} and speaker is null
          and (fileId is not null or seq = ${first.seq})
          and (seq in (${near}) or seq in (${theirs}))
          and (state = 'waiting' or (state = 'written' and seq in (select seq from writtenSound where ${inMeeting})))
        order by coalesce(sentSeq, seq)`,
  );
  const place = pieces.findIndex(({ seq }) => seq === first.seq);
  const isEdge = (at: number) => !follows(pieces[at - 1], pieces[at]);
  let [from, to] = [place, place + 1];
  while (!isEdge(from)) from -= 1;
  while (!isEdge(to)) to += 1;
  return pieces.slice(from, to);
}

const follows = (before: KeptPiece | undefined, piece: KeptPiece | undefined): boolean =>
  before !== undefined &&
  piece !== undefined &&
  numberOf(piece) === numberOf(before) + 1 &&
  Date.parse(piece.fromAt) - Date.parse(before.toAt) < SAME_RUN_MS;

/** What of these pieces is written down. A passage of which some sound is missing stays as it is. */
function writtenOf(meetingId: string, pieces: readonly KeptPiece[]): Written[] {
  const theirs = anyOf(pieces.map(({ seq }) => seq));
  return all<Written>(
    sql`select seq, fromMs, toMs, iif(exists (select 1 from writtenSound as other
            where other.meetingId = ${meetingId} and other.passage = own.passage and other.seq not in ${theirs}),
          ${STAYS}, passage) as passage
        from writtenSound as own where meetingId = ${meetingId} and seq in ${theirs} order by seq, fromMs`,
  );
}

/** All of a piece, from its beginning to its end. */
export function stretchesOf(piece: KeptPiece, written: readonly Written[]): Stretch[] {
  const stretches: Stretch[] = [];
  let reached: number | null = 0;
  for (const { fromMs: from, toMs: to, passage } of written.filter(({ seq }) => seq === piece.seq)) {
    if (reached !== null && from > reached) stretches.push({ piece, from: reached, to: from, passage: null });
    stretches.push({ piece, from, to, passage });
    reached = to;
  }
  if (reached !== null) stretches.push({ piece, from: reached, to: null, passage: null });
  return stretches;
}

/** `beyond`: pieces that are left for the next time. */
export function passageIn(all: readonly Stretch[], beyond: ReadonlySet<KeptPiece>): NextPassage {
  const first = all.findIndex(({ passage }) => passage === null);
  const isSeam = (place: number) => all[place]?.from === 0;
  const before = (isSeam(first) && all[first - 1]?.passage) || null;
  const from = before === null ? first : all.findIndex(({ passage }) => passage === before);
  const touched = new Set<number | null>([null]);
  const until = (to: number, follows: NextPassage['follows']): NextPassage => ({
    stretches: all.slice(from, to),
    follows,
    beside: [all[from - 1]?.passage ?? null, all[to]?.passage ?? null],
  });
  for (const [place, { piece, passage }] of all.entries()) {
    if (place <= first) continue;
    if (!touched.has(passage) && (!isSeam(place) || passage === STAYS)) return until(place, 'written');
    if (beyond.has(piece) && isSeam(place) && !(passage && touched.has(passage))) return until(place, 'more');
    touched.add(passage);
  }
  return until(all.length, 'nothing yet');
}

/**
 * Part of a write: `written` stands in the transcript as one passage now, and those are gone of which the stretches had been a part.
 * Answers its number, which no line has: those of passages that are left as they are keep theirs.
 */
export function keepPassage(
  meetingId: string,
  stretches: readonly Stretch[],
  written: readonly Omit<Stretch, 'passage'>[],
): number {
  const { passage } = get<{ passage: number }>(
    sql`select coalesce(max(passage), 0) + 1 as passage
        from (select passage from writtenSound where meetingId = ${meetingId}
          union all select passage from meetingLines where meetingId = ${meetingId})`,
  ) ?? { passage: 1 };
  const before = anyOf(passagesOf(stretches));
  run(sql`delete from writtenSound where meetingId = ${meetingId} and passage in ${before}`);
  for (const [{ seq }, parts] of Map.groupBy(written, ({ piece }) => piece)) {
    const [fromMs, toMs] = [parts[0]?.from ?? 0, parts.at(-1)?.to ?? null];
    if (toMs !== fromMs) insert('writtenSound', { meetingId, seq, fromMs, toMs, passage });
  }
  const pieces = [...new Set(stretches.map(({ piece }) => piece))];
  const known = writtenOf(meetingId, pieces);
  for (const piece of pieces) {
    const isWhole = stretchesOf(piece, known).every((one) => one.passage !== null);
    const state = isWhole ? 'written' : 'waiting';
    update('meetingPieces', { state }, sql`meetingId = ${meetingId} and seq = ${piece.seq}`);
  }
  return passage;
}

/** Those that are written down once more. */
export const passagesOf = (stretches: readonly Stretch[]): number[] => [
  ...new Set(stretches.flatMap(({ passage }) => passage ?? [])),
];
