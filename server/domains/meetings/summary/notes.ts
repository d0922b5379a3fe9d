/** Notes of a meeting, while it goes on. */
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update } from '#server/core/database.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { isQimoOn } from '#server/domains/qimo/public/access.ts';
import { hasEngine } from '#server/domains/qimo/public/engine.ts';
import { type AtWork, engineWork, isUnderway, startWork } from '#server/domains/qimo/public/work.ts';
import { type MeetingRow, tellOfMeeting } from '../meetings.ts';
import { lengthOf, type SaidLine, saidIn } from './lines.ts';
import { type NotesReply, notesTask } from './notes-task.ts';

type Meeting = MeetingRow & { notedTo: number; notesDueAt: string | null; notesWorkId: string | null };

const meetingWith = (id: string) => get<Meeting>(sql`select * from meetings where id = ${id}`);

/** People look at them now and then, and the engine reads a few sentences better than one. */
const EACH_MS = 30_000;
/** The engine reads so many characters at once. */
const PART = 24_000;
const EARLIER = 12;

/** Part of a write in which more of a meeting was written down. */
export function beginNotes(meetingId: string): void {
  const meeting = meetingWith(meetingId);
  if (!meeting || meeting.endedAt || meeting.notesDueAt !== null) return;
  update('meetings', { notesDueAt: fromNow(EACH_MS) }, sql`id = ${meetingId}`);
  scheduleIn(noteNow, EACH_MS, { meetingId });
}

const noteNow = dueJob('take-meeting-notes', ({ meetingId }: { meetingId: string }) => {
  const meeting = meetingWith(meetingId);
  if (!meeting) return;
  const { organizationId, hostId: membershipId, notesWorkId } = meeting;
  update('meetings', { notesDueAt: null }, sql`id = ${meetingId}`);
  if (!isQimoOn(organizationId) || meeting.endedAt) return;
  if (notesWorkId && isUnderway(notesWorkId)) {
    beginNotes(meetingId);
    return;
  }
  const workId = startWork(noting, { meetingId }, { organizationId, membershipId });
  update('meetings', { notesWorkId: workId }, sql`id = ${meetingId}`);
});

/** What fails is made up for with the next notes, or by the summary, which reads what was said itself. */
const noting = engineWork('notes of a meeting', async ({ meetingId }: { meetingId: string }, at) => {
  const [part] = await notesOfNewLines(meetingId, at, 1);
  return () => part && keepNotes(meetingId, part);
});

export type NotedPart = { notes: NotesReply['notes']; to: number };

/** Asks for notes of all that has none yet, part by part. */
export async function notesOfNewLines(
  meetingId: string,
  { ask }: Pick<AtWork, 'ask'>,
  mostParts = Infinity,
): Promise<NotedPart[]> {
  const said = saidIn(meetingId, meetingWith(meetingId)?.notedTo);
  // The highest number tells how far the notes have come, and what was written down late has a high one at an early place.
  const parts = inParts(said.toSorted((one, other) => one.line - other.line))
    .slice(0, mostParts)
    .map((part) => {
      const its = new Set(part);
      return said.filter((line) => its.has(line));
    });
  const noted: NotedPart[] = [];
  for (const part of parts) {
    const earlier = [...notesIn(meetingId), ...noted.flatMap(({ notes }) => notes)];
    // Each knows what the one before has noted.
    const { notes } = await ask(notesTask, {
      version: 1,
      earlier: earlier.slice(-EARLIER).map(({ text }) => text),
      lines: part.map(({ line, who, text }) => ({ line, who, text })),
    });
    const known = new Set(part.map(({ line }) => line));
    noted.push({
      notes: notes
        .filter(({ text }) => text !== '')
        .map((note) => ({ ...note, line: note.line !== null && known.has(note.line) ? note.line : null })),
      to: Math.max(...known),
    });
  }
  return noted;
}

function inParts<Line extends SaidLine>(lines: readonly Line[]): Line[][] {
  const parts: Line[][] = [];
  for (const line of lines) {
    const part = parts.at(-1);
    if (part && lengthOf(part) + lengthOf([line]) <= PART) part.push(line);
    else parts.push([line]);
  }
  return parts;
}

type KeptNote = { n: number; label: NotesReply['notes'][number]['label']; text: string; line: number | null };

export const notesIn = (meetingId: string): KeptNote[] =>
  all(
    sql`select n, label, text, lineSeq as line from meetingNotes where meetingId = ${meetingId} order by n`,
  );

/** Part of a write. */
export function keepNotes(meetingId: string, { notes, to }: NotedPart): void {
  const meeting = meetingWith(meetingId);
  // Another window of the same work was quicker.
  if (!meeting || meeting.notedTo >= to) return;
  const last = get<{ n: number | null }>(
    sql`select max(n) as n from meetingNotes where meetingId = ${meetingId}`,
  );
  notes.forEach(({ label, text, line }, place) => {
    const said = get<{ at: string }>(
      sql`select at from meetingLines where meetingId = ${meetingId} and seq = ${line}`,
    );
    const n = (last?.n ?? 0) + 1 + place;
    insert('meetingNotes', {
      meetingId,
      n,
      label,
      text,
      lineSeq: line,
      at: said?.at ?? now(),
      sample: !hasEngine(),
    });
  });
  run(sql`update meetings set notedTo = ${to} where id = ${meetingId}`);
  tellOfMeeting(meeting);
}
