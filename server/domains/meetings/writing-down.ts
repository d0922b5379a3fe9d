/**
 * Writes down what was said. Every ten seconds a border could cut a word, so pieces that follow each other are joined, and cut where it
 * is quiet; what is left over waits for the next piece. What waits is in the database, so it goes on after the server has stopped.
 */
import { fromNow, now, nowInMs } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { pathOf } from '#server/core/files.ts';
import { onceThereIsRoom } from '#server/core/no-room.ts';
import { Refusal } from '#server/core/refusal.ts';
import {
  type HeardPart,
  hasSpeechEngine,
  SAMPLE_RATE,
  samplesOf,
  wordsFor,
  writeDownSamples,
} from '#server/domains/voice/public/sound.ts';
import { listenSettings } from '#shared/vocabulary/listening.ts';
import { MEETING_LIMITS as limits } from '#shared/vocabulary/meetings.ts';
import { countSound, hearLate, pauseAt, pausesOf } from './life.ts';
import { type MeetingRow, rowOf, tellOfMeeting } from './meetings.ts';
import { isSilence, loudness, quietPlace } from './quiet-place.ts';
import { isAfterEnd, isPausedAt } from './recorded-time.ts';
import { sharedBy } from './seam.ts';
import { commandIn } from './spoken-commands.ts';
import { beginNotes } from './summary/notes.ts';
import { beginSummary } from './summary/summarizing.ts';
import { wakeWith, writeDownSoon } from './waking.ts';

/** Meetings at once. */
const MOST_AT_ONCE = 4;
/** Somebody who talks for so long without a break is cut where it is quietest. */
const LONGEST_S = 30;
/** A piece that comes later than this after the one before does not follow it at once. */
const SAME_RUN_MS = 1500;
/** When nothing follows, the rest is written down, too. */
const REST_MS = 15_000;
/** Phones may let a piece go on for longer. */
const LONGEST_PIECE_S = 600;
const MOST_PIECES = 12;
const FIRST_RETRY_MS = 15_000;
const MOST_FAILURES = 8;
const LONGEST_SPEECH_MS = listenSettings.piece.maxMs;
const SAMPLE = 'These are sample words, since talking is not set up here yet.';

type Piece = {
  seq: number;
  /** Who talks there, by their place in a call; null for a room, of which one microphone hears everybody. */
  speaker: string | null;
  speakerName: string | null;
  personId: string | null;
  fileId: string | null;
  type: string;
  fromAt: string;
  toAt: string;
  writtenMs: number;
  failures: number;
  notBefore: string | null;
};

const wanted = new Set<string>();
const busy = new Map<string, Promise<void>>();
const timers = new Map<string, { at: number; timer: NodeJS.Timeout }>();
let isStopped = true;

const want = (meetingId: string) => {
  wanted.add(meetingId);
  begin();
};

/** Goes on with what the server had not done when it stopped. Returns what ends it. */
export function goOnWritingDown(): () => void {
  isStopped = false;
  const waiting = all<{ id: string }>(
    sql`select distinct meetingId as id from meetingPieces where state = 'waiting'
        union select id from meetings where summaryStatus = 'pending' and endedAt is not null`,
  );
  const forget = wakeWith(want);
  for (const { id } of waiting) want(id);
  return () => {
    isStopped = true;
    forget();
    for (const { timer } of timers.values()) clearTimeout(timer);
    timers.clear();
  };
}

/** Resolves once nothing is being written down. */
export async function allWrittenDown(): Promise<void> {
  while (busy.size > 0) {
    // oxlint-disable-next-line no-await-in-loop -- each may begin the next
    await Promise.all(busy.values());
  }
}

function begin(): void {
  for (const meetingId of wanted) {
    if (busy.size >= MOST_AT_ONCE) return;
    if (busy.has(meetingId)) continue;
    wanted.delete(meetingId);
    const work = writeDown(meetingId)
      .catch((error: unknown) => {
        console.error(error);
        wakeLater(meetingId, REST_MS);
      })
      .finally(() => {
        busy.delete(meetingId);
        begin();
      });
    busy.set(meetingId, work);
  }
}

/** Or sooner, where somebody else's words wait for an earlier moment. */
function wakeLater(meetingId: string, ms: number): void {
  const at = Date.now() + ms;
  const known = timers.get(meetingId);
  if (known && known.at <= at) return;
  clearTimeout(known?.timer);
  const wake = () => {
    timers.delete(meetingId);
    writeDownSoon(meetingId);
  };
  timers.set(meetingId, { at, timer: setTimeout(wake, ms).unref() });
}

async function writeDown(meetingId: string): Promise<void> {
  if (!isStopped && (await writeDownNext(meetingId))) await writeDown(meetingId);
}

/** Whether there may be more to write down at once. */
async function writeDownNext(meetingId: string): Promise<boolean> {
  const speakers = all<Pick<Piece, 'speaker'>>(
    sql`select speaker from meetingPieces where meetingId = ${meetingId} and state = 'waiting'
        group by speaker order by min(fromAt)`,
  );
  if (speakers.length === 0) {
    const isThere = get(sql`select 1 from meetings where id = ${meetingId}`);
    if (isThere) write(() => allIsWritten(meetingId));
    return false;
  }
  let hasMore = false;
  for (const { speaker } of speakers) {
    // oxlint-disable-next-line no-await-in-loop -- one after the other
    if (await writeDownRun(meetingId, speaker)) hasMore = true;
  }
  return hasMore;
}

/** Whether there may be more of them to write down at once. */
async function writeDownRun(meetingId: string, speaker: string | null): Promise<boolean> {
  const meeting = get<MeetingRow>(sql`select * from meetings where id = ${meetingId}`);
  const pieces = nextRun(meetingId, speaker);
  const [first] = pieces;
  if (!meeting || !first) return false;
  if (first.notBefore && first.notBefore > now()) {
    wakeLater(meetingId, Date.parse(first.notBefore) - nowInMs());
    return false;
  }
  const sound = await joined(meetingId, pieces);
  if (!sound) return true;
  const mayGoOn = mayFollow(meeting, pieces);
  const cut = mayGoOn
    ? quietPlace(sound.samples, SAMPLE_RATE, sound.samples.length > LONGEST_S * SAMPLE_RATE)
    : sound.samples.length;
  if (cut === null) {
    wakeLater(meetingId, REST_MS);
    return false;
  }
  const part = sound.samples.slice(0, cut);
  const levels = loudness(part, SAMPLE_RATE);
  let heard: HeardPart[] = [];
  try {
    if (!isSilence(levels) && hasSpeechEngine()) heard = await writeDownSamples(part, wordsOf(meeting));
  } catch (error) {
    await onceThereIsRoom(() => write(() => tryLater(meetingId, pieces, error)));
    return true;
  }
  const isSample = !hasSpeechEngine() && !isSilence(levels);
  await onceThereIsRoom(() =>
    write(() => {
      keep(meetingId, { ...sound, cut }, isSample ? [{ text: SAMPLE, from: 0 }] : heard, isSample);
    }),
  );
  if (mayGoOn) wakeLater(meetingId, REST_MS);
  return !mayGoOn;
}

/** The host's words and the team's, and the name by which people speak to it. */
const wordsOf = ({ organizationId, hostId }: MeetingRow) => [
  { text: 'Sibbo', soundsLike: null },
  ...wordsFor({ organizationId, membershipId: hostId }),
];

/** The oldest pieces that nobody has written down, up to a gap. */
function nextRun(meetingId: string, speaker: string | null): Piece[] {
  const pieces = all<Piece>(
    sql`select * from meetingPieces where meetingId = ${meetingId} and state = 'waiting' and speaker is ${speaker}
        order by fromAt, seq limit ${MOST_PIECES}`,
  );
  const gap = pieces.findIndex(({ fromAt }, place) => {
    const before = pieces[place - 1];
    return before !== undefined && Date.parse(fromAt) - Date.parse(before.toAt) > SAME_RUN_MS;
  });
  return gap < 0 ? pieces : pieces.slice(0, gap);
}

/** Whether the next piece may go on in the middle of a word. */
function mayFollow({ id, endedAt }: MeetingRow, pieces: readonly Piece[]): boolean {
  const last = pieces.at(-1);
  if (!last || endedAt || pausesOf(id).some(({ to }) => to === null)) return false;
  // What one person says ends where it is quiet, unless they talked for too long.
  if (last.speaker !== null && Date.parse(last.toAt) - Date.parse(last.fromAt) < LONGEST_SPEECH_MS)
    return false;
  const later = get(
    sql`select 1 from meetingPieces where meetingId = ${id} and state = 'waiting'
          and speaker is ${last.speaker} and fromAt > ${last.fromAt}`,
  );
  const arrival = get<{ pieceAt: string | null }>(sql`select pieceAt from meetings where id = ${id}`);
  const isRecent = Date.parse(arrival?.pieceAt ?? '') > nowInMs() - REST_MS;
  return !later && isRecent;
}

type Sound = {
  samples: Int16Array<ArrayBuffer>;
  /** Where each piece begins in it. */
  parts: { piece: Piece; start: number; length: number }[];
};

/** Null where one of them cannot be read, which is then known. */
async function joined(meetingId: string, pieces: readonly Piece[]): Promise<Sound | null> {
  const read: Int16Array[] = [];
  for (const piece of pieces) {
    try {
      // oxlint-disable-next-line no-await-in-loop -- one program at a time for each meeting
      const samples = await soundOf(piece);
      read.push(samples.subarray(Math.round((piece.writtenMs / 1000) * SAMPLE_RATE)));
      // The file tells how long it is, whatever its sender says.
      const seconds = samples.length / SAMPLE_RATE;
      write(() => update('meetingPieces', { seconds }, isPiece(meetingId, piece)));
    } catch (error) {
      // oxlint-disable-next-line no-await-in-loop
      await onceThereIsRoom(() => write(() => giveUp(meetingId, piece, 'audio_unreadable', error)));
      return null;
    }
  }
  read.forEach((own, place) => {
    // Only recorders of a room begin a piece before they end the last one.
    const next = pieces[place]?.speaker === null ? read[place + 1] : undefined;
    const shared = next ? sharedBy(own, next, SAMPLE_RATE) : 0;
    if (shared > 0) read[place] = own.subarray(0, Math.max(0, own.length - shared));
  });
  const samples = new Int16Array(read.reduce((sum, { length }) => sum + length, 0));
  let start = 0;
  const parts = pieces.map((piece, place) => {
    const own = read[place] ?? new Int16Array();
    samples.set(own, start);
    const part = { piece, start, length: own.length };
    start += own.length;
    return part;
  });
  return { samples, parts };
}

async function soundOf({ fileId, type }: Piece): Promise<Int16Array> {
  if (!fileId) throw new Error('Its sound is not here any more.');
  return samplesOf(pathOf(fileId), type, LONGEST_PIECE_S);
}

const isPiece = (meetingId: string, { seq }: Pick<Piece, 'seq'>) =>
  sql`meetingId = ${meetingId} and seq = ${seq}`;

/** Part of a write. */
function giveUp(meetingId: string, piece: Piece, reason: string | null, error: unknown): void {
  const why = error instanceof Error ? error.message.slice(0, 200).toWellFormed() : 'unknown';
  update(
    'meetingPieces',
    { state: 'failed', reason, error: why, failures: piece.failures + 1, failedAt: now() },
    isPiece(meetingId, piece),
  );
  tellOfMeeting(rowOf(meetingId));
}

/** Part of a write: the engine has no time, or is away. */
function tryLater(meetingId: string, pieces: readonly Piece[], error: unknown): void {
  if (!(error instanceof Refusal)) console.error(error);
  for (const piece of pieces) {
    if (piece.failures + 1 >= MOST_FAILURES) giveUp(meetingId, piece, null, error);
    else {
      const notBefore = fromNow(FIRST_RETRY_MS * 2 ** piece.failures);
      update('meetingPieces', { failures: piece.failures + 1, notBefore }, isPiece(meetingId, piece));
    }
  }
}

/** Part of a write. `from` of what was heard: seconds in the joined sound. */
function keep(
  meetingId: string,
  { parts, cut }: Sound & { cut: number },
  heard: readonly HeardPart[],
  isSample: boolean,
): void {
  const meeting = rowOf(meetingId);
  const momentOf = ({ from }: HeardPart) => {
    const sample = Math.min(from * SAMPLE_RATE, cut - 1);
    const part = parts.findLast(({ start }) => start <= sample) ?? parts[0];
    if (!part) throw new Error('There is no sound.');
    const { piece, start } = part;
    const at = Date.parse(piece.fromAt) + piece.writtenMs + ((sample - start) / SAMPLE_RATE) * 1000;
    return { at, pieceSeq: piece.seq };
  };
  const who = parts[0]?.piece;
  const said = heard.map((one) => ({ ...one, ...momentOf(one) }));
  // Only its host decides about it. In a room nobody knows who spoke.
  const mayDecide = !who?.speaker || who.personId === meeting.hostId;
  for (const { text, at } of mayDecide ? said : []) obey(meeting, text, at);
  const pauses = pausesOf(meetingId);
  const end = meeting.endedBy === 'silence' ? null : Date.parse(meeting.endedAt ?? '') || null;
  const counting = said.filter(({ at }) => !isPausedAt(at, pauses) && !isAfterEnd({ from: at }, end));
  const added = addLines(meetingId, counting, { isSample, ...who });
  for (const { piece, start, length } of parts) {
    if (start + length <= cut) update('meetingPieces', { state: 'written' }, isPiece(meetingId, piece));
    else if (start < cut) {
      const writtenMs = piece.writtenMs + Math.round(((cut - start) / SAMPLE_RATE) * 1000);
      update('meetingPieces', { writtenMs }, isPiece(meetingId, piece));
    }
  }
  const last = counting.at(-1);
  if (!last) return;
  const heardAt = new Date(last.at).toISOString();
  run(sql`update meetings set heardAt = max(coalesce(heardAt, ''), ${heardAt}) where id = ${meetingId}`);
  hearLate(meeting, heardAt);
  if (added > 0) {
    beginNotes(meetingId);
    tellOfMeeting(meeting);
  }
}

type Said = HeardPart & { at: number; pieceSeq: number };

type Source = Partial<Pick<Piece, 'speakerName' | 'personId'>> & { isSample: boolean };

function addLines(
  meetingId: string,
  said: readonly Said[],
  { isSample, speakerName, personId }: Source,
): number {
  const { next, count } = get<{ next: number; count: number }>(
    sql`select coalesce(max(seq) + 1, 0) as next, count(*) as count from meetingLines where meetingId = ${meetingId}`,
  ) ?? { next: 0, count: 0 };
  // One sample tells enough.
  const kept = isSample && count > 0 ? [] : said.slice(0, limits.lines - count);
  kept.forEach(({ text, at, pieceSeq }, place) =>
    insert('meetingLines', {
      meetingId,
      seq: next + place,
      at: new Date(at).toISOString(),
      pieceSeq,
      text: text.slice(0, limits.line).toWellFormed(),
      label: speakerName ?? 'Speaker',
      personId,
      sample: isSample,
    }),
  );
  kept.forEach(({ at }, place) => findMarked(meetingId, next + place, new Date(at)));
  return kept.length;
}

/** Somebody marks what was said just before, and it is written down only after that. */
const MARKED_WITHIN_MS = 30_000;

/** Part of a write. The latest line before a mark is the one that was meant. */
function findMarked(meetingId: string, seq: number, said: Date): void {
  const at = said.toISOString();
  const latest = new Date(said.getTime() + MARKED_WITHIN_MS).toISOString();
  run(
    sql`update meetingNotes set lineSeq = line.seq, text = substr(line.text, 1, 2000)
        from (select seq, text from meetingLines where meetingId = ${meetingId} and seq = ${seq}) as line
        where meetingId = ${meetingId} and label = 'marked' and at between ${at} and ${latest}
          and not exists (select 1 from meetingLines as known
            where known.meetingId = ${meetingId} and known.seq = lineSeq and known.at > ${at})`,
  );
}

/** Part of a write: somebody in the room spoke to Sibbo. */
function obey(meeting: MeetingRow, text: string, at: number): void {
  const spoken = commandIn(text);
  if (!spoken) return;
  const { id, hostId, endedAt } = meeting;
  if (spoken.command === 'pause' && !endedAt) {
    // The words themselves still count.
    pauseAt(meeting, at + 1, { by: hostId, via: 'voice' });
    update('meetings', { toldCommand: 'paused' }, sql`id = ${id}`);
  }
  // Only a tap lets a meeting in a room go on.
  if (spoken.command === 'resume') update('meetings', { toldCommand: 'ignored_in_person' }, sql`id = ${id}`);
  if (spoken.command === 'mark') {
    update('meetings', { toldCommand: 'marked' }, sql`id = ${id}`);
    const { n } = get<{ n: number }>(
      sql`select coalesce(max(n), 0) + 1 as n from meetingNotes where meetingId = ${id}`,
    ) ?? { n: 1 };
    const note = text.slice(0, 2000).toWellFormed();
    insert('meetingNotes', { meetingId: id, n, label: 'marked', text: note, at: new Date(at).toISOString() });
  }
}

/** Part of a write: no sound of it waits. */
function allIsWritten(meetingId: string): void {
  const { endedAt, summaryStatus } = rowOf(meetingId);
  if (!endedAt || summaryStatus !== 'pending') return;
  countSound(meetingId);
  beginSummary(meetingId);
}

/** Part of a write: the host presses “Try again”. */
export function writeDownAgain(meetingId: string): void {
  const again = run(
    sql`update meetingPieces set state = 'waiting', failures = 0, notBefore = null, reason = null, error = null, failedAt = null
        where meetingId = ${meetingId} and state = 'failed' and fileId is not null`,
  );
  if (again > 0) countSound(meetingId);
  writeDownSoon(meetingId);
}
