/**
 * Writes down what was said. Every ten seconds a border could cut a word, so pieces that follow each other are joined, and cut where it
 * is quiet; what is left over waits for the next piece. What waits is in the database, so it goes on after the server has stopped.
 */
import { fromNow, now, nowInMs } from '#server/core/clock.ts';
import { all, get, run, sql, update, write } from '#server/core/database.ts';
import { onceThereIsRoom } from '#server/core/no-room.ts';
import { Refusal } from '#server/core/refusal.ts';
import {
  type HeardPart,
  hasSpeechEngine,
  SAMPLE_RATE,
  wordsFor,
  writeDownSamples,
} from '#server/domains/voice/public/sound.ts';
import { inMs, type JoinedSound, joined, type KeptPiece, soundOf } from './joined-sound.ts';
import { countSound, pausesOf } from './life.ts';
import { type MeetingRow, rowOf, tellOfMeeting } from './meetings.ts';
import { isSilence, loudness, quietPlace } from './quiet-place.ts';
import { keepLines } from './said-lines.ts';
import { allToldApart, isTellingApart, isToldBySpeaker, tellSpeakersApart } from './speakers.ts';
import { beginSummary, hasHostsSummary } from './summary/summarizing.ts';
import { wakeWith, writeDownSoon } from './waking.ts';

/** Meetings at once. */
const MOST_AT_ONCE = 4;
/** Somebody who talks for so long without a break is cut where it is quietest. */
const LONGEST_S = 30;
/** A piece that comes later than this after the one before does not follow it at once. */
const SAME_RUN_MS = 1500;
/** When nothing follows, the rest is written down, too. */
const REST_MS = 15_000;
const MOST_PIECES = 12;
const FIRST_RETRY_MS = 15_000;
const MOST_FAILURES = 8;
const SAMPLE = 'These are sample words, since talking is not set up here yet.';

const wanted = new Set<string>();
const busy = new Map<string, Promise<void>>();
const timers = new Map<string, NodeJS.Timeout>();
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
    for (const timer of timers.values()) clearTimeout(timer);
    timers.clear();
  };
}

/** Resolves once nothing is being written down. */
export async function allWrittenDown(): Promise<void> {
  while (busy.size > 0 || isTellingApart()) {
    // Each may begin the next.
    await Promise.all([...busy.values(), allToldApart()]);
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

function wakeLater(meetingId: string, ms: number): void {
  clearTimeout(timers.get(meetingId));
  const wake = () => {
    timers.delete(meetingId);
    writeDownSoon(meetingId);
  };
  timers.set(meetingId, setTimeout(wake, ms).unref());
}

async function writeDown(meetingId: string): Promise<void> {
  if (!isStopped && (await writeDownNext(meetingId))) await writeDown(meetingId);
}

/** Whether there may be more to write down at once. */
async function writeDownNext(meetingId: string): Promise<boolean> {
  const meeting = get<MeetingRow>(sql`select * from meetings where id = ${meetingId}`);
  if (!meeting) return false;
  const pieces = nextRun(meetingId);
  const [first] = pieces;
  if (!first) {
    write(() => allIsWritten(meetingId));
    return false;
  }
  if (first.notBefore && first.notBefore > now()) {
    wakeLater(meetingId, Date.parse(first.notBefore) - nowInMs());
    return false;
  }
  const sound = await readSound(meetingId, pieces);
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
      keepLines(
        meetingId,
        { ...sound, cut },
        isSample ? [{ text: SAMPLE, from: 0, to: 1 }] : heard,
        isSample,
      );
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

/** The oldest pieces that nobody has written down, of one device and up to a gap. In a call each stands for itself. */
function nextRun(meetingId: string): KeptPiece[] {
  const waiting = all<KeptPiece>(
    sql`select * from meetingPieces where meetingId = ${meetingId} and state = 'waiting'
        order by fromAt, seq limit ${MOST_PIECES}`,
  );
  const [first] = waiting;
  if (!first || first.speaker !== null) return waiting.slice(0, 1);
  const pieces = waiting.filter(({ device }) => device === first.device);
  const gap = pieces.findIndex(({ fromAt }, place) => {
    const before = pieces[place - 1];
    return before !== undefined && Date.parse(fromAt) - Date.parse(before.toAt) > SAME_RUN_MS;
  });
  return gap < 0 ? pieces : pieces.slice(0, gap);
}

/** Whether the next piece may go on in the middle of a word. */
function mayFollow({ id, endedAt, pieceAt }: MeetingRow, pieces: readonly KeptPiece[]): boolean {
  const last = pieces.at(-1);
  if (!last || last.speaker !== null || endedAt || pausesOf(id).some(({ to }) => to === null)) return false;
  const later = get(
    sql`select 1 from meetingPieces
        where meetingId = ${id} and state = 'waiting' and fromAt > ${last.fromAt} and device is ${last.device}`,
  );
  return !later && Date.parse(pieceAt ?? '') > nowInMs() - REST_MS;
}

/** Null where one of them cannot be read, which is then known. */
async function readSound(meetingId: string, pieces: readonly KeptPiece[]): Promise<JoinedSound | null> {
  const sounds: Int16Array[] = [];
  for (const piece of pieces) {
    try {
      // One program at a time for each meeting.
      sounds.push(await soundOf(piece));
    } catch (error) {
      await onceThereIsRoom(() => write(() => giveUp(meetingId, piece, 'audio_unreadable', error)));
      return null;
    }
  }
  const before = await writtenBefore(meetingId, pieces[0]);
  const sound = before
    ? joined([before.piece, ...pieces], [before.samples, ...sounds])
    : joined(pieces, sounds);
  // The files tell how long they are, whatever their sender says.
  await onceThereIsRoom(() =>
    write(() => {
      for (const { piece, seconds } of sound.parts)
        update('meetingPieces', { seconds }, isPiece(meetingId, piece));
    }),
  );
  return sound;
}

/** The line was gone between two pieces: the first is written down whole, and the next one begins with a moment of it. */
async function writtenBefore(meetingId: string, first: KeptPiece | undefined) {
  if (!first || first.speaker !== null || first.writtenMs > 0) return null;
  const earliest = new Date(Date.parse(first.fromAt) - SAME_RUN_MS).toISOString();
  const piece = get<KeptPiece>(
    sql`select * from meetingPieces
        where meetingId = ${meetingId} and state = 'written' and fileId is not null and device is ${first.device}
          and toAt between ${earliest} and ${first.fromAt} order by toAt desc limit 1`,
  );
  const samples = piece && (await soundOf(piece).catch(() => null));
  return samples ? { piece: { ...piece, writtenMs: inMs(samples.length) }, samples } : null;
}

const isPiece = (meetingId: string, { seq }: Pick<KeptPiece, 'seq'>) =>
  sql`meetingId = ${meetingId} and seq = ${seq}`;

/** Part of a write. */
function giveUp(meetingId: string, piece: KeptPiece, reason: string | null, error: unknown): void {
  const why = error instanceof Error ? error.message.slice(0, 200).toWellFormed() : 'unknown';
  update(
    'meetingPieces',
    { state: 'failed', reason, error: why, failures: piece.failures + 1, failedAt: now() },
    isPiece(meetingId, piece),
  );
  tellOfMeeting(rowOf(meetingId));
}

/** Part of a write: the engine has no time, or is away. */
function tryLater(meetingId: string, pieces: readonly KeptPiece[], error: unknown): void {
  if (!(error instanceof Refusal)) console.error(error);
  for (const piece of pieces) {
    if (piece.failures + 1 >= MOST_FAILURES) giveUp(meetingId, piece, null, error);
    else {
      const notBefore = fromNow(FIRST_RETRY_MS * 2 ** piece.failures);
      update('meetingPieces', { failures: piece.failures + 1, notBefore }, isPiece(meetingId, piece));
    }
  }
}

/** Part of a write: no sound of it waits. */
function allIsWritten(meetingId: string): void {
  const meeting = rowOf(meetingId);
  if (!meeting.endedAt || meeting.summaryStatus !== 'pending') return;
  countSound(meetingId);
  // What the host has read or changed keeps its names.
  if (hasHostsSummary(meetingId) || isToldBySpeaker(meeting)) beginSummary(meetingId);
  else tellSpeakersApart(meetingId);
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
