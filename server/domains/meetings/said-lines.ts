/** What was heard becomes lines of the transcript, and what people said to Sibbo itself is done. */
import { all, get, insert, run, sql, update } from '#server/core/database.ts';
import { type HeardPart, SAMPLE_RATE } from '#server/domains/voice/public/sound.ts';
import { MEETING_LIMITS as limits } from '#shared/vocabulary/meetings.ts';
import type { JoinedSound, KeptPiece } from './joined-sound.ts';
import { hearLate, pauseAt, pausesOf } from './life.ts';
import { type MeetingRow, rowOf, tellOfMeeting } from './meetings.ts';
import { coveredMs, isAfterEnd, isPausedAt, type Span } from './recorded-time.ts';
import { SOMEBODY } from './somebody.ts';
import { commandIn } from './spoken-commands.ts';
import { beginNotes } from './summary/notes.ts';

/** `at`, `to`: when it was said. */
type Said = { text: string; at: number; to: number; piece: KeptPiece };

/**
 * Part of a write. `heard`: in the joined sound, of which everything up to the sample `cut` is written down now. Without an engine
 * that is a sample.
 */
export function keepLines(
  meetingId: string,
  { parts, cut }: JoinedSound & { cut: number },
  heard: readonly HeardPart[],
  isSample: boolean,
): void {
  const meeting = rowOf(meetingId);
  const said = heard.map(({ text, from, to }): Said => {
    const sample = Math.min(from * SAMPLE_RATE, cut - 1);
    const part = parts.findLast(({ start }) => start <= sample) ?? parts[0];
    if (!part) throw new Error('There is no sound.');
    const { piece, start } = part;
    const at = Date.parse(piece.fromAt) + piece.writtenMs + ((sample - start) / SAMPLE_RATE) * 1000;
    return { text, at, to: at + Math.max(0, to - from) * 1000, piece };
  });
  for (const one of said) obey(meeting, one);
  const pauses = pausesOf(meetingId);
  const end = meeting.endedBy === 'silence' ? null : Date.parse(meeting.endedAt ?? '') || null;
  const counting = said.filter(({ at }) => !isPausedAt(at, pauses) && !isAfterEnd({ from: at }, end));
  const added = addLines(meetingId, withoutDoubles(meeting, counting), isSample);
  for (const { piece, start, length } of parts) {
    const isPiece = sql`meetingId = ${meetingId} and seq = ${piece.seq}`;
    if (start + length <= cut) update('meetingPieces', { state: 'written' }, isPiece);
    else if (start < cut) {
      const writtenMs = piece.writtenMs + Math.round(((cut - start) / SAMPLE_RATE) * 1000);
      update('meetingPieces', { writtenMs }, isPiece);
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

/** Clocks, and engines, are no more exact than that. */
const ABOUT_MS = 750;
const IS_DOUBLE = 0.8;

/** Where two devices recorded the same room, both have heard the same words: those that stand there already count. */
function withoutDoubles({ id, source }: MeetingRow, said: readonly Said[]): readonly Said[] {
  const [first] = said;
  if (!first || source !== 'in_person') return said;
  const { device } = first.piece;
  const isOthers = sql`meetingPieces.meetingId = ${id} and device is not ${device}`;
  if (!get(sql`select 1 from meetingPieces where ${isOthers}`)) return said;
  const time = (ms: number) => new Date(ms).toISOString();
  const [from, to] = [
    Math.min(...said.map(({ at }) => at)) - ABOUT_MS,
    Math.max(...said.map((one) => one.to)) + ABOUT_MS,
  ];
  const theirs = all<{ at: string; toAt: string }>(
    sql`select at, meetingLines.toAt from meetingLines join meetingPieces on ${isOthers} and meetingPieces.seq = pieceSeq
        where meetingLines.meetingId = ${id} and at < ${time(to)} and meetingLines.toAt > ${time(from)}`,
  ).map((line): Span => ({ from: Date.parse(line.at) - ABOUT_MS, to: Date.parse(line.toAt) + ABOUT_MS }));
  return said.filter((one) => {
    const span = { from: one.at, to: Math.max(one.to, one.at + 1) };
    return coveredMs(span, theirs) < (span.to - span.from) * IS_DOUBLE;
  });
}

function addLines(meetingId: string, said: readonly Said[], isSample: boolean): number {
  const { next, count } = get<{ next: number; count: number }>(
    sql`select coalesce(max(seq) + 1, 0) as next, count(*) as count from meetingLines where meetingId = ${meetingId}`,
  ) ?? { next: 0, count: 0 };
  // One sample tells enough.
  const kept = isSample && count > 0 ? [] : said.slice(0, limits.lines - count);
  kept.forEach(({ text, at, to, piece }, place) =>
    insert('meetingLines', {
      meetingId,
      seq: next + place,
      at: new Date(at).toISOString(),
      toAt: new Date(to).toISOString(),
      pieceSeq: piece.seq,
      text: text.slice(0, limits.line).toWellFormed(),
      label: piece.speaker ?? SOMEBODY,
      personId: piece.speakerId,
      sample: isSample,
    }),
  );
  kept.forEach(({ at }, place) => findMarked(meetingId, next + place, at));
  return kept.length;
}

/** Somebody marks what was said just before, and it is written down only after that. */
const MARKED_WITHIN_MS = 30_000;

/** Part of a write. The latest line before a mark is the one that was meant. `said`: when the new line was. */
function findMarked(meetingId: string, seq: number, said: number): void {
  const [at, latest] = [said, said + MARKED_WITHIN_MS].map((time) => new Date(time).toISOString());
  run(
    sql`update meetingNotes set lineSeq = line.seq, text = substr(line.text, 1, 2000)
        from (select seq, text from meetingLines where meetingId = ${meetingId} and seq = ${seq}) as line
        where meetingId = ${meetingId} and label = 'marked' and at between ${at} and ${latest}
          and not exists (select 1 from meetingLines as known
            where known.meetingId = ${meetingId} and known.seq = lineSeq and known.at > ${at})`,
  );
}

/** Part of a write: somebody spoke to Sibbo. */
function obey(meeting: MeetingRow, { text, at, piece }: Said): void {
  const spoken = commandIn(text);
  if (!spoken) return;
  const { id, hostId, endedAt, source } = meeting;
  const isInPerson = source === 'in_person';
  const tell = (toldCommand: string) => update('meetings', { toldCommand }, sql`id = ${id}`);
  // In a room nobody knows who spoke; in a call Sibbo listens to its host alone.
  if (!isInPerson && piece.speakerId !== hostId) {
    tell('ignored_not_host');
    return;
  }
  if (spoken.command === 'pause' && !endedAt) {
    // The words themselves still count.
    pauseAt(meeting, at + 1, { by: hostId, via: 'voice' });
    tell('paused');
  }
  // Only a tap lets a meeting in a room go on. In a call nothing is heard while it is paused.
  if (spoken.command === 'resume') tell(isInPerson ? 'ignored_in_person' : 'ignored_already');
  if (spoken.command === 'mark') {
    tell('marked');
    const { n } = get<{ n: number }>(
      sql`select coalesce(max(n), 0) + 1 as n from meetingNotes where meetingId = ${id}`,
    ) ?? { n: 1 };
    const note = text.slice(0, 2000).toWellFormed();
    insert('meetingNotes', { meetingId: id, n, label: 'marked', text: note, at: new Date(at).toISOString() });
  }
}
