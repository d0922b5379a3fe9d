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
import { waitAfter } from '#shared/wait-after.ts';
import { type JoinedSound, joined, soundOf } from './joined-sound.ts';
import { countSound, pausesOf } from './life.ts';
import { type MeetingRow, rowOf, tellOfMeeting } from './meetings.ts';
import { leavePassagesOf, nextPassage, type Stretch } from './passages.ts';
import type { KeptPiece } from './pieces.ts';
import { isSilence, loudness, quietPlace } from './quiet-place.ts';
import { keepLines } from './said-lines.ts';
import { allToldApart, isTellingApart, isToldBySpeaker, tellSpeakersApart } from './speakers.ts';
import { beginSummary, hasHostsSummary } from './summary/summarizing.ts';
import { wakeWith, writeDownSoon } from './waking.ts';

/** Meetings at once. */
const MOST_AT_ONCE = 4;
/** Somebody who talks for so long without a break is cut where it is quietest. */
const LONGEST_S = 30;
/** Nothing longer goes to the engine at once. */
const MOST_S = 60;
/** When nothing follows, the rest is written down, too; whatever comes after that is joined with it. */
const REST_MS = 15_000;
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
  const next = nextPassage(meetingId);
  if (!next) {
    write(() => allIsWritten(meetingId));
    return false;
  }
  const waiting = [...new Set(next.stretches.map(({ piece }) => piece))].filter(
    ({ state }) => state === 'waiting',
  );
  const notBefore = waiting[0]?.notBefore;
  if (notBefore && notBefore > now()) {
    wakeLater(meetingId, Date.parse(notBefore) - nowInMs());
    return false;
  }
  const sound = await readSound(meetingId, next.stretches);
  if (!sound) return true;
  const isMore = next.follows === 'more' || sound.samples.length > MOST_S * SAMPLE_RATE;
  const mayGoOn = next.follows === 'nothing yet' && mayFollow(meeting, waiting.at(-1));
  const cut = isMore
    ? quietPlace(sound.samples.subarray(0, MOST_S * SAMPLE_RATE), SAMPLE_RATE, true)
    : mayGoOn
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
    await onceThereIsRoom(() => write(() => tryLater(meetingId, waiting, error)));
    return true;
  }
  const isSample = !hasSpeechEngine() && !isSilence(levels);
  await onceThereIsRoom(() =>
    write(() => {
      keepLines(
        meetingId,
        { ...next, ...sound, cut },
        isSample ? [{ text: SAMPLE, from: 0, to: 1 }] : heard,
        isSample,
      );
    }),
  );
  if (isMore || !mayGoOn) return true;
  wakeLater(meetingId, REST_MS);
  return false;
}

/** The host's words and the team's, and the name by which people speak to it. */
const wordsOf = ({ organizationId, hostId }: MeetingRow) => [
  { text: 'Sibbo', soundsLike: null },
  ...wordsFor({ organizationId, membershipId: hostId }),
];

/** Whether the next piece of this device may go on in the middle of a word. Another one may have left. */
function mayFollow({ id, endedAt }: MeetingRow, last: KeptPiece | undefined): boolean {
  if (!last || endedAt || pausesOf(id).some(({ to }) => to === null)) return false;
  const later = get(
    sql`select 1 from meetingPieces
        where meetingId = ${id} and state = 'waiting' and fromAt > ${last.fromAt} and device is ${last.device}`,
  );
  return !later && Date.parse(last.cameAt ?? '') > nowInMs() - REST_MS;
}

/** Null where one of them cannot be read, which is then known. */
async function readSound(meetingId: string, stretches: readonly Stretch[]): Promise<JoinedSound | null> {
  const sounds = new Map<KeptPiece, Int16Array>();
  for (const piece of new Set(stretches.map((stretch) => stretch.piece))) {
    try {
      sounds.set(piece, await soundOf(piece));
    } catch (error) {
      await onceThereIsRoom(() => write(() => leaveOut(meetingId, piece, error)));
      return null;
    }
  }
  const sound = joined(stretches, sounds);
  // The files tell how long they are, whatever their sender says.
  await onceThereIsRoom(() =>
    write(() => {
      for (const { stretch, seconds } of sound.parts)
        if (stretch.to === null) update('meetingPieces', { seconds }, isPiece(meetingId, stretch.piece));
    }),
  );
  return sound;
}

/** Part of a write: it cannot be read. What stands in the transcript stays, and nothing is joined with it any more. */
function leaveOut(meetingId: string, piece: KeptPiece, error: unknown): void {
  if (piece.state === 'waiting') giveUp(meetingId, piece, 'audio_unreadable', error);
  else leavePassagesOf(meetingId, piece);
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
      const notBefore = fromNow(waitAfter(piece.failures, FIRST_RETRY_MS));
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
