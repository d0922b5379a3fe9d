/** Sound as it comes in. A piece is kept before its recorder hears that it may forget it. */
import { now, nowInMs } from '#server/core/clock.ts';
import { all, get, insert, sql, update } from '#server/core/database.ts';
import { keepFile, removeFile } from '#server/core/files.ts';
import { Refusal } from '#server/core/refusal.ts';
import { uploadOf } from '#server/core/requests/bodies.ts';
import type { SentPiece } from '#shared/records/meetings.ts';
import type { AudioPieceHeaders } from '#shared/rules/meetings.ts';
import { LONGEST_MS } from './coming-end.ts';
import { countSound, goOnAfterSilence, goOnInPauses, latenessOf, pausesOf } from './life.ts';
import { type MeetingRow, meetingFor, rowOf, tellOfMeeting } from './meetings.ts';
import { coveredMs, isAfterEnd, isWhollyPaused, recordedSpan, type Span } from './recorded-time.ts';
import { writeDownSoon } from './waking.ts';

/** Ten seconds take 40 KB. One that went on longer, as phones may let it, has its room too. */
const MOST_BYTES = 8 * 1024 * 1024;

/** What is known of a piece of sound before it comes. */
type SentSound = {
  seq: number;
  seconds: number;
  /** How long ago it ended; absent where its sender cannot tell. */
  secondsAgo?: number | undefined;
  /** Its media type. */
  type: string;
  /** The meeting is being recorded at this moment. */
  isGoingOn: boolean;
  /** Several devices may record one meeting, and each has numbers of its own. */
  device?: string | undefined;
  /** In a call each piece is of one person. It is written down by itself, and its lines stand under their name. */
  speaker?: Speaker;
};

/** `from`: when they began to talk, in milliseconds. */
export type Speaker = { label: string; personId: string | null; from: number };

/** A piece as it is stored. `from…`, `to…`: when it was recorded. */
export type KeptPiece = {
  seq: number;
  fileId: string | null;
  type: string;
  fromAt: string;
  toAt: string;
  cameAt: string | null;
  state: 'waiting' | 'written' | 'dropped' | 'failed';
  failures: number;
  notBefore: string | null;
  device: string | null;
  /** Its number there. Missing in what an earlier version has kept. */
  sentSeq: number | null;
  /** In calls, of which each piece is of one person. */
  speaker: string | null;
  speakerId: string | null;
};

export const takePiece = (meeting: MeetingRow, headers: AudioPieceHeaders, request: Request) =>
  keepPiece(
    meeting,
    {
      seq: headers['x-audio-seq'],
      seconds: headers['x-audio-seconds'],
      secondsAgo: headers['x-audio-ago'],
      type: headers['content-type'],
      isGoingOn: headers['x-audio-going-on'] !== undefined,
      device: headers['x-audio-device'],
    },
    request,
  );

export async function keepPiece(
  { id, organizationId }: Pick<MeetingRow, 'id' | 'organizationId'>,
  sound: SentSound,
  request: Request,
): Promise<SentPiece> {
  const { seq: sentSeq, seconds, isGoingOn, device = null, speaker } = sound;
  // What follows may take long on a slow line, and changes nothing about when it was recorded.
  const arrivedAt = nowInMs();
  return keepFile(uploadOf(request, MOST_BYTES), { organizationId, name: `meeting-${sentSeq}` }, (file) => {
    const meeting = rowOf(id);
    update('meetings', { goingOnAt: isGoingOn ? now() : null, toldCommand: null }, sql`id = ${id}`);
    const answer = (status: SentPiece['result']['status']): SentPiece => ({
      result: { status, seq: sentSeq, ...(meeting.toldCommand && { command: meeting.toldCommand }) },
      meeting: meetingFor(id),
    });
    if (spanOf(id, device, sentSeq)) {
      removeFile(file.id);
      return answer('duplicate');
    }
    const span = speaker
      ? // Between what somebody says nothing is recorded, so no piece follows another at once.
        { from: speaker.from, to: speaker.from + seconds * 1000 }
      : recordedSpan(sound, {
          now: arrivedAt,
          createdAt: Date.parse(meeting.createdAt),
          before: spanOf(id, device, sentSeq - 1),
          after: spanOf(id, device, sentSeq + 1),
          pauses: pausesOf(id, device),
        });
    needCounting(meeting, span, device);
    goOnInPauses(id, span, { device, isGoingOn });
    const isDropped = isWhollyPaused(span, pausesOf(id, device));
    if (isDropped) removeFile(file.id);
    insert('meetingPieces', {
      meetingId: id,
      seq: freeSeq(id, sentSeq),
      sentSeq,
      device,
      state: isDropped ? 'dropped' : 'waiting',
      fileId: isDropped ? null : file.id,
      type: sound.type,
      fromAt: new Date(span.from).toISOString(),
      toAt: new Date(span.to).toISOString(),
      cameAt: now(),
      seconds,
      doubleSeconds: recordedByOthers(id, span, { device, speaker: speaker?.label ?? null }),
      speaker: speaker?.label,
      speakerId: speaker?.personId,
    });
    if (isGoingOn) goOnAfterSilence(meeting);
    update('meetings', { pieceAt: now() }, sql`id = ${id}`);
    if (!isDropped) countSound(id);
    writeDownSoon(id);
    tellOfMeeting(meeting);
    return answer(isDropped ? 'dropped_paused' : 'stored');
  });
}

type Kept = { fromAt: string; toAt: string };
const asSpan = ({ fromAt, toAt }: Kept): Span => ({ from: Date.parse(fromAt), to: Date.parse(toAt) });

function spanOf(meetingId: string, device: string | null, sentSeq: number): Span | undefined {
  const piece = get<Kept>(
    sql`select fromAt, toAt from meetingPieces
        where meetingId = ${meetingId} and device is ${device} and coalesce(sentSeq, seq) = ${sentSeq}`,
  );
  return piece && asSpan(piece);
}

/** Its own number, unless another device was quicker with the same one. */
function freeSeq(meetingId: string, sentSeq: number): number {
  const inMeeting = sql`from meetingPieces where meetingId = ${meetingId}`;
  const isTaken = get(sql`select 1 ${inMeeting} and seq = ${sentSeq}`) !== undefined;
  if (!isTaken) return sentSeq;
  return (get<{ last: number }>(sql`select max(seq) as last ${inMeeting}`)?.last ?? 0) + 1;
}

function recordedByOthers(
  meetingId: string,
  span: Span,
  { device, speaker }: { device: string | null; speaker: string | null },
): number {
  const [from, to] = [new Date(span.from).toISOString(), new Date(span.to).toISOString()];
  const others = all<Kept>(
    sql`select fromAt, toAt from meetingPieces
        where meetingId = ${meetingId} and fromAt < ${to} and toAt > ${from} and state <> 'dropped'
          and (device is not ${device} or speaker is not ${speaker})`,
  );
  return coveredMs(span, others.map(asSpan)) / 1000;
}

/** What was recorded before a meeting ended belongs to it, however late it comes. */
function needCounting(
  { announcedAt, endedAt, endedBy, endedOn, transcriptDeletedAt }: MeetingRow,
  span: Span,
  device: string | null,
): void {
  if (!announcedAt)
    throw new Refusal(409, 'conflict', 'Nobody has announced this recording, so it has ended.');
  // Fifteen minutes without a line look like silence, so what follows may still be part of it.
  const end =
    endedBy === 'silence' ? Date.parse(announcedAt) + LONGEST_MS : Date.parse(endedAt ?? '') || null;
  if (!isAfterEnd(span, end, latenessOf(endedOn, device)) && !transcriptDeletedAt) return;
  throw new Refusal(409, 'conflict', 'This meeting has ended.');
}
