/**
 * Who said what in a room. Engines tell people apart within one recording alone, so once a meeting is over and written down, all of it
 * goes there once more. Where the engine cannot do that, its lines stay under "Speaker": a number would promise too much.
 */

import { openAsBlob } from 'node:fs';
import { appendFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { all, anyOf, get, run, sql, update, whenWritten, write } from '#server/core/database.ts';
import { runProgram } from '#server/core/files/programs.ts';
import { withTemporaryFolder } from '#server/core/files.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { note } from '#server/core/no-room.ts';
import { SAMPLE_RATE, speakersIn, tellsSpeakersApart } from '#server/domains/voice/public/sound.ts';
import { beginOf, inMs, soundOf } from './joined-sound.ts';
import { type MeetingRow, rowOf, tellOfMeeting } from './meetings.ts';
import type { KeptPiece } from './pieces.ts';
import { coveredMs, type Span } from './recorded-time.ts';
import { SOMEBODY } from './somebody.ts';
import { hasHostsSummary } from './summary/summarizing.ts';
import { writeDownSoon } from './waking.ts';

/** One may take many minutes. */
const MOST_AT_ONCE = 3;
/** The summary waits no longer for it: engines hang, or have much to do. */
const SUMMARY_WAITS_MS = 5 * 60_000;
const underway = new Map<string, Promise<void>>();
const waiting = new Set<string>();

/** Whether nobody has to be asked any more who said its lines. */
export const isToldBySpeaker = ({ id, source }: MeetingRow): boolean =>
  source !== 'in_person' ||
  !get(
    sql`select 1 from meetingLines join meetings on meetings.id = meetingId
        where meetingId = ${id} and seq > speakersTo and not sample`,
  );

/** Part of a write. Wakes whoever writes the meeting down once it is done, or cannot be, or takes too long. */
export function tellSpeakersApart(meetingId: string): void {
  if (underway.has(meetingId) || waiting.has(meetingId)) return;
  waiting.add(meetingId);
  scheduleIn(goOnWithout, SUMMARY_WAITS_MS, { meetingId, upTo: lastLineOf(meetingId) });
  whenWritten(begin);
}

const lastLineOf = (meetingId: string): number =>
  get<{ seq: number | null }>(sql`select max(seq) as seq from meetingLines where meetingId = ${meetingId}`)
    ?.seq ?? -1;

/** Part of a write: of the lines up to this one nobody has to ask any more who said them. */
const isAskedUpTo = (meetingId: string, line: number) =>
  run(sql`update meetings set speakersTo = max(speakersTo, ${line}) where id = ${meetingId}`);

const goOnWithout = dueJob(
  'summary-without-speakers',
  ({ meetingId, upTo }: { meetingId: string; upTo: number }) => {
    isAskedUpTo(meetingId, upTo);
    writeDownSoon(meetingId);
  },
);

/** For the end of the server. */
export const allToldApart = (): Promise<unknown> => Promise.all(underway.values());
export const isTellingApart = (): boolean => underway.size > 0;

function begin(): void {
  for (const meetingId of waiting) {
    if (underway.size >= MOST_AT_ONCE) return;
    waiting.delete(meetingId);
    const last = lastLineOf(meetingId);
    const work = tellApart(meetingId)
      .catch((error: unknown) => console.error(`Nobody knows who spoke in the meeting ${meetingId}.`, error))
      .then(() => note(() => isAskedUpTo(meetingId, last)))
      .finally(() => {
        underway.delete(meetingId);
        writeDownSoon(meetingId);
        begin();
      });
    underway.set(meetingId, work);
  }
}

type Line = Span & { seq: number };

async function tellApart(meetingId: string): Promise<void> {
  if (!(await tellsSpeakersApart())) return;
  const pieces = all<KeptPiece>(
    sql`select * from meetingPieces where meetingId = ${meetingId} and state = 'written' and fileId is not null
        order by fromAt, seq`,
  );
  await withTemporaryFolder(async (folder) => {
    const [raw, sound] = [join(folder, 'meeting.raw'), join(folder, 'meeting.webm')];
    const startOf = new Map<number, number>();
    let length = 0;
    for (const piece of pieces) {
      const samples = await soundOf(piece);
      await appendFile(raw, new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength));
      startOf.set(piece.seq, inMs(length) - beginOf(piece, samples.length));
      length += samples.length;
    }
    await shrink(raw, sound, folder);
    const turns = await speakersIn(await openAsBlob(sound, { type: 'audio/webm' }));
    const lines = all<{ seq: number; at: string; toAt: string | null; pieceSeq: number }>(
      sql`select seq, at, toAt, pieceSeq from meetingLines
          where meetingId = ${meetingId} and personId is null order by at, seq`,
    ).flatMap(({ seq, at, toAt, pieceSeq }): Line[] => {
      const start = startOf.get(pieceSeq);
      if (start === undefined) return [];
      const from = Date.parse(at) + start;
      return [{ seq, from, to: Math.max(from + 1, Date.parse(toAt ?? at) + start) }];
    });
    const spoken = turns.flatMap(({ speaker, start, end }) =>
      speaker === undefined || end === undefined ? [] : { speaker, from: start * 1000, to: end * 1000 },
    );
    write(() => keepLabels(meetingId, labelsFor(lines, spoken)));
  });
}

/** A meeting of four hours then takes 30 MB. */
async function shrink(raw: string, to: string, folder: string): Promise<void> {
  const parameters = `-nostdin -v error -f s16le -ar ${SAMPLE_RATE} -ac 1 -i`.split(' ');
  const encoding = '-c:a libopus -b:a 16k -application voip -f webm'.split(' ');
  const { size } = await stat(raw);
  await runProgram('ffmpeg', [...parameters, `file:${raw}`, ...encoding, to], {
    most: 60_000 + size / 1000,
    signal: new AbortController().signal,
    folder,
  });
}

/** Times in milliseconds, all in one recording. Speakers are numbered in the order in which they first speak. */
function labelsFor(
  lines: readonly Line[],
  turns: readonly (Span & { speaker: string })[],
): Map<string, number[]> {
  const inOrder = turns.toSorted((one, next) => one.from - next.from);
  const speakerOf = new Map<Line, string>();
  let first = 0;
  for (const line of lines.toSorted((one, next) => one.from - next.from)) {
    while ((inOrder[first]?.to ?? Infinity) <= line.from) first += 1;
    const shares = new Map<string, number>();
    for (let place = first; (inOrder[place]?.from ?? Infinity) < line.to; place++) {
      const turn = inOrder[place];
      if (turn) shares.set(turn.speaker, (shares.get(turn.speaker) ?? 0) + coveredMs(line, [turn]));
    }
    const [most] = [...shares].toSorted(([, one], [, other]) => other - one);
    if (most && most[1] > 0) speakerOf.set(line, most[0]);
  }
  const bySpeaker = Map.groupBy(
    lines.filter((line) => speakerOf.has(line)),
    (line) => speakerOf.get(line),
  );
  return new Map(
    [...bySpeaker.values()].map((theirs, place) => [
      `${SOMEBODY} ${place + 1}`,
      theirs.map(({ seq }) => seq),
    ]),
  );
}

/** Part of a write. Where the summary did not wait for them, it is written anew, unless it is the host's by now. */
function keepLabels(meetingId: string, labels: ReadonlyMap<string, readonly number[]>): void {
  const meeting = rowOf(meetingId);
  for (const [label, seqs] of labels) {
    update('meetingLines', { label }, sql`meetingId = ${meetingId} and seq in ${anyOf(seqs)}`);
  }
  if (labels.size > 0 && meeting.summaryStatus === 'draft' && !hasHostsSummary(meetingId)) {
    update('meetings', { summaryStatus: 'pending' }, sql`id = ${meetingId}`);
  }
  tellOfMeeting(meeting);
}
