/** What was heard becomes lines of the transcript, and what people said to Sibbo itself is done. */
import { all, anyOf, get, insert, run, sql, update } from '#server/core/database.ts';
import { type HeardPart, SAMPLE_RATE } from '#server/domains/voice/public/sound.ts';
import { sameWord } from '#shared/texts/whole-words.ts';
import { MEETING_LIMITS as limits } from '#shared/vocabulary/meetings.ts';
import { inMs, type JoinedSound } from './joined-sound.ts';
import { hearLate, latenessOf, pauseAt, pausesOf } from './life.ts';
import { type MeetingRow, rowOf, tellOfMeeting } from './meetings.ts';
import { keepPassage, type NextPassage, passagesOf, WRITTEN_AGAIN } from './passages.ts';
import type { KeptPiece } from './pieces.ts';
import { coveredMs, isAfterEnd, isPausedAt, type Span } from './recorded-time.ts';
import { SOMEBODY } from './somebody.ts';
import { commandIn } from './spoken-commands.ts';
import { beginNotes } from './summary/notes.ts';

/** `at`, `to`: when it was said. */
type Said = { text: string; at: number; to: number; piece: KeptPiece };

/** Everything up to the sample `cut` is written down now. */
type Passage = JoinedSound & NextPassage & { cut: number };

/** Part of a write. `heard`: in the joined sound. Without an engine that is a sample. */
export function keepLines(
  meetingId: string,
  sound: Passage,
  heard: readonly HeardPart[],
  isSample: boolean,
): void {
  const meeting = rowOf(meetingId);
  const said = saidIn(sound, heard, momentsBeside(meetingId, sound));
  for (const one of said) obey(meeting, one);
  const { stretches } = sound;
  const device = stretches[0]?.piece.device ?? null;
  const pauses = pausesOf(meetingId, device);
  const end = meeting.endedBy === 'silence' ? null : Date.parse(meeting.endedAt ?? '') || null;
  const late = latenessOf(meeting.endedOn, device);
  const counting = said.filter(({ at }) => !isPausedAt(at, pauses) && !isAfterEnd({ from: at }, end, late));
  const passage = keepPassage(meetingId, stretches, writtenOf(sound));
  const before = linesBefore(meetingId, stretches);
  const added = changeLines(meetingId, withoutDoubles(meeting, counting, before), {
    passage,
    before,
    until: sound.cut < sound.samples.length ? momentIn(sound, sound.cut) : Infinity,
    isSample,
  });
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

/** When the last line before it was said, and the first one after it. */
function momentsBeside(meetingId: string, { beside: [before, after] }: Passage): Span {
  const { from, to } = get<{ from: string | null; to: string | null }>(
    sql`select (select max(at) from meetingLines where meetingId = ${meetingId} and passage = ${before}) as "from",
               (select min(at) from meetingLines where meetingId = ${meetingId} and passage = ${after}) as "to"`,
  ) ?? { from: null, to: null };
  return { from: from ? Date.parse(from) : 0, to: to ? Date.parse(to) : Infinity };
}

/** Pieces are on their way for different times, and what was said keeps its order. */
function saidIn(sound: Passage, heard: readonly HeardPart[], beside: Span): Said[] {
  let latest = beside.from;
  return heard.map(({ text, from, to }, place) => {
    const sample = Math.min(from * SAMPLE_RATE, sound.cut - 1);
    const at = Math.min(Math.max(latest + 1, momentIn(sound, sample)), beside.to - heard.length + place);
    latest = at;
    const { piece } = partAt(sound, sample).stretch;
    return { text, at, to: at + Math.max(0, to - from) * 1000, piece };
  });
}

function partAt({ parts }: JoinedSound, sample: number): JoinedSound['parts'][number] {
  const part = parts.findLast(({ start }) => start <= sample) ?? parts[0];
  if (!part) throw new Error('There is no sound.');
  return part;
}

function momentIn(sound: JoinedSound, sample: number): number {
  const { at, start } = partAt(sound, sample);
  return at + inMs(sample - start);
}

function writtenOf({ parts, cut, samples }: Passage) {
  return parts.flatMap(({ stretch: { piece, from, to }, start, length, from: begin }) => {
    if (start >= cut && cut < samples.length) return [];
    // Where it was cut just there, the next one goes on, and no word is torn.
    const isWhole = start + length < cut || cut === samples.length;
    return { piece, from, to: isWhole ? to : Math.round(inMs(begin + cut - start)) };
  });
}

/** Clocks, and engines, are no more exact than that. */
const ABOUT_MS = 750;
const IS_DOUBLE = 0.8;
const SHORT_WORD_MS = 250;

/** Where two devices recorded the same room, both have heard the same words: those that stand there already count. */
function withoutDoubles(
  { id, source }: MeetingRow,
  said: readonly Said[],
  before: readonly OldLine[],
): readonly Said[] {
  const [first] = said;
  if (!first || source !== 'in_person') return said;
  const time = (ms: number) => new Date(ms).toISOString();
  const from = time(Math.min(...said.map(({ at }) => at)) - ABOUT_MS);
  const to = time(Math.max(...said.map((one) => one.to)) + ABOUT_MS);
  const isOthers = sql`meetingPieces.meetingId = ${id} and device is not ${first.piece.device}`;
  const recorded = all<{ fromAt: string; toAt: string }>(
    sql`select fromAt, toAt from meetingPieces where ${isOthers} and fromAt < ${to} and toAt > ${from}`,
  ).map((piece): Span => ({ from: Date.parse(piece.fromAt), to: Date.parse(piece.toAt) }));
  if (recorded.length === 0) return said;
  const lines = all<{ at: string; toAt: string; text: string }>(
    sql`select at, meetingLines.toAt, text from meetingLines
          join meetingPieces on ${isOthers} and meetingPieces.seq = pieceSeq
        where meetingLines.meetingId = ${id} and at < ${to} and meetingLines.toAt > ${from}`,
  ).map((line) => ({ from: Date.parse(line.at), to: Date.parse(line.toAt), text: line.text }));
  return said.filter((one) => !isDouble(one, { lines, recorded, before }));
}

type Theirs = { lines: readonly (Span & { text: string })[]; recorded: readonly Span[] };

/**
 * Rather twice than never: a short word between two lines of theirs, or after their device has left, is one that they did not hear. And of
 * what stood there before, some may stand nowhere else, as theirs were left out because of it.
 */
function isDouble(
  { text, at, to }: Said,
  { lines, recorded, before }: Theirs & { before: readonly Span[] },
): boolean {
  if (lines.some((line) => Math.abs(line.from - at) < ABOUT_MS && sameWord(line.text, text))) return true;
  const span = { from: at, to: Math.max(to, at + 1) };
  const length = span.to - span.from;
  if (coveredMs(span, before) > length * (1 - IS_DOUBLE)) return false;
  const about = Math.min(ABOUT_MS, length / 4);
  const near = lines.map((line) => ({ from: line.from - about, to: line.to + about }));
  return coveredMs(span, near) >= length * IS_DOUBLE && coveredMs(span, recorded) > length - SHORT_WORD_MS;
}

type OldLine = Span & { seq: number; label: string; personId: string | null };

/** What was written down of this sound until now. */
const linesBefore = (meetingId: string, stretches: Passage['stretches']): OldLine[] =>
  all<Omit<OldLine, 'from' | 'to'> & { at: string; toAt: string | null }>(
    sql`select seq, at, toAt, label, personId from meetingLines
        where meetingId = ${meetingId} and (passage in ${anyOf(passagesOf(stretches))}
          or (passage = ${WRITTEN_AGAIN} and pieceSeq in ${anyOf(stretches.map(({ piece }) => piece.seq))}))
        order by at, seq`,
  ).map(({ at, toAt, ...line }) => ({ ...line, from: Date.parse(at), to: Date.parse(toAt ?? at) }));

type Place = {
  passage: number;
  before: readonly OldLine[];
  /** What was said from this moment on is written down next. */
  until: number;
  isSample: boolean;
};

/**
 * Part of a write: what is said in a passage, in the place of what was written down of those before it. A line that is there still keeps
 * its number, by which notes and summaries name it, and its speaker. Answers how many are new.
 */
function changeLines(
  meetingId: string,
  said: readonly Said[],
  { passage, before, until, isSample }: Place,
): number {
  const { next, count } = get<{ next: number; count: number }>(
    sql`select coalesce(max(seq) + 1, 0) as next, count(*) as count from meetingLines where meetingId = ${meetingId}`,
  ) ?? { next: 0, count: 0 };
  // One sample tells enough.
  if (isSample && count > 0) return 0;
  const left = new Set(before);
  let seq = next;
  for (const { text, at, to, piece } of said) {
    const line = {
      at: new Date(at).toISOString(),
      toAt: new Date(to).toISOString(),
      pieceSeq: piece.seq,
      text: text.slice(0, limits.line).toWellFormed(),
      passage,
    };
    const span = { from: at, to };
    const same = sameLine(span, [...left]);
    if (same) {
      left.delete(same);
      update('meetingLines', line, sql`meetingId = ${meetingId} and seq = ${same.seq}`);
    } else if (count + seq - next < limits.lines) {
      const known = mostOf(span, before);
      const by = known
        ? { label: known.label, personId: known.personId }
        : { label: piece.speaker ?? SOMEBODY, personId: piece.speakerId };
      insert('meetingLines', { meetingId, seq, ...line, ...by, sample: isSample });
      findMarked(meetingId, seq, at);
      seq += 1;
    }
  }
  const isLast = ({ from }: OldLine) => from >= until - ABOUT_MS;
  const those = (lines: OldLine[]) =>
    sql`meetingId = ${meetingId} and seq in ${anyOf(lines.map((line) => line.seq))}`;
  run(sql`delete from meetingLines where ${those([...left].filter((line) => !isLast(line)))}`);
  update('meetingLines', { passage: WRITTEN_AGAIN }, those([...left].filter(isLast)));
  return seq - next;
}

/** Engines make other sentences of the same words once they hear what was said around them. */
const sameLine = (span: Span, lines: readonly OldLine[]): OldLine | undefined =>
  lines.find(({ from }) => Math.abs(from - span.from) < ABOUT_MS) ??
  lines.find((line) => coveredMs(line, [span]) > (line.to - line.from) / 2);

/** The one that had more than half of these words. */
const mostOf = (span: Span, lines: readonly OldLine[]): OldLine | undefined =>
  lines.find((line) => coveredMs(span, [line]) > (span.to - span.from) / 2);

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
    const [from, to] = [at - ABOUT_MS, at + ABOUT_MS].map((time) => new Date(time).toISOString());
    const isKnown = sql`meetingId = ${id} and label = 'marked' and at between ${from} and ${to}`;
    // Its words are written down once more, with what follows them.
    if (get(sql`select 1 from meetingNotes where ${isKnown}`)) return;
    tell('marked');
    const { n } = get<{ n: number }>(
      sql`select coalesce(max(n), 0) + 1 as n from meetingNotes where meetingId = ${id}`,
    ) ?? { n: 1 };
    const note = text.slice(0, 2000).toWellFormed();
    insert('meetingNotes', { meetingId: id, n, label: 'marked', text: note, at: new Date(at).toISOString() });
  }
}
