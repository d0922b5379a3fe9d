/** Sound as it comes in. A piece is kept before its recorder hears that it may forget it. */
import { now, nowInMs } from '#server/core/clock.ts';
import { get, insert, sql, update } from '#server/core/database.ts';
import { keepFile, removeFile } from '#server/core/files.ts';
import { Refusal } from '#server/core/refusal.ts';
import { uploadOf } from '#server/core/requests/bodies.ts';
import type { SentPiece } from '#shared/records/meetings.ts';
import type { AudioPieceHeaders } from '#shared/rules/meetings.ts';
import { LONGEST_MS } from './coming-end.ts';
import { countSound, goOnAfterSilence, pausesOf } from './life.ts';
import { type MeetingRow, meetingFor, rowOf, tellOfMeeting } from './meetings.ts';
import { isAfterEnd, isWhollyPaused, recordedSpan, type Span } from './recorded-time.ts';
import { writeDownSoon } from './waking.ts';

/** Ten seconds take 40 KB. One that went on longer, as phones may let it, has its room too. */
const MOST_BYTES = 8 * 1024 * 1024;

export async function takePiece(
  { id, organizationId }: MeetingRow,
  headers: AudioPieceHeaders,
  request: Request,
): Promise<SentPiece> {
  const { 'x-audio-seq': seq, 'x-audio-seconds': seconds, 'x-audio-ago': secondsAgo } = headers;
  // What follows may take long on a slow line, and changes nothing about when it was recorded.
  const arrivedAt = nowInMs();
  return keepFile(uploadOf(request, MOST_BYTES), { organizationId, name: `meeting-${seq}` }, (file) => {
    const meeting = rowOf(id);
    const isGoingOn = headers['x-audio-going-on'] !== undefined;
    update('meetings', { goingOnAt: isGoingOn ? now() : null, toldCommand: null }, sql`id = ${id}`);
    const answer = (status: SentPiece['result']['status']): SentPiece => ({
      result: { status, seq, ...(meeting.toldCommand && { command: meeting.toldCommand }) },
      meeting: meetingFor(id),
    });
    const span = recordedSpan(
      { seq, seconds, secondsAgo },
      { now: arrivedAt, createdAt: Date.parse(meeting.createdAt), before: spanOf(id, seq - 1) },
    );
    const type = headers['content-type'];
    return answer(keepPiece(meeting, { seq, seconds, type, fileId: file.id, span, isGoingOn }));
  });
}

type Piece = {
  seq: number;
  seconds: number;
  type: string;
  fileId: string;
  span: Span;
  /** The meeting is recorded at this moment. */
  isGoingOn?: boolean;
  /** Who talks, where that is known. */
  who?: { speaker: string; personId: string | null; speakerName: string };
};

/** Part of a write. A piece that does not count is refused. */
export function keepPiece(
  meeting: MeetingRow,
  { seq, seconds, type, fileId, span, isGoingOn = false, who }: Piece,
): SentPiece['result']['status'] {
  const { id } = meeting;
  const isKnown = get(sql`select 1 from meetingPieces where meetingId = ${id} and seq = ${seq}`);
  if (isKnown) {
    removeFile(fileId);
    return 'duplicate';
  }
  needCounting(meeting, span);
  const isDropped = isWhollyPaused(span, pausesOf(id));
  if (isDropped) removeFile(fileId);
  insert('meetingPieces', {
    meetingId: id,
    seq,
    state: isDropped ? 'dropped' : 'waiting',
    fileId: isDropped ? null : fileId,
    type,
    fromAt: new Date(span.from).toISOString(),
    toAt: new Date(span.to).toISOString(),
    seconds,
    ...who,
  });
  if (isGoingOn) goOnAfterSilence(meeting);
  update('meetings', { pieceAt: now() }, sql`id = ${id}`);
  if (!isDropped) countSound(id);
  writeDownSoon(id);
  tellOfMeeting(meeting);
  return isDropped ? 'dropped_paused' : 'stored';
}

function spanOf(meetingId: string, seq: number): Span | undefined {
  const piece = get<{ fromAt: string; toAt: string }>(
    sql`select fromAt, toAt from meetingPieces where meetingId = ${meetingId} and seq = ${seq}`,
  );
  return piece && { from: Date.parse(piece.fromAt), to: Date.parse(piece.toAt) };
}

/** What was recorded before a meeting ended belongs to it, however late it comes. */
function needCounting({ announcedAt, endedAt, endedBy, audioDeletedAt }: MeetingRow, span: Span): void {
  if (!announcedAt)
    throw new Refusal(409, 'conflict', 'Nobody has announced this recording, so it has ended.');
  // Fifteen minutes without a line look like silence, so what follows may still be part of it.
  const end =
    endedBy === 'silence' ? Date.parse(announcedAt) + LONGEST_MS : Date.parse(endedAt ?? '') || null;
  if (!isAfterEnd(span, end) && !audioDeletedAt) return;
  throw new Refusal(409, 'conflict', 'This meeting has ended.');
}
