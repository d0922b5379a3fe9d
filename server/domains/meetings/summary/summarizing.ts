/** How the summary of a meeting comes about, once that is over and all of its sound is written down. */

import { randomUUID } from 'node:crypto';
import { fromNow, now, nowInMs } from '#server/core/clock.ts';
import { get, insert, run, sql, update } from '#server/core/database.ts';
import { dayAt } from '#server/core/days.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { Refusal } from '#server/core/refusal.ts';
import { checkNumbers } from '#server/domains/assistant/public/numbers.ts';
import { teamNames } from '#server/domains/people/public/members.ts';
import { engineWork, isUnderway, startWork } from '#server/domains/qimo/public/work.ts';
import type { ClientMention, MeetingPromise, NumberCheck, SummaryBody } from '#shared/records/meetings.ts';
import { sameWord } from '#shared/texts/whole-words.ts';
import { QIMO_WORK_ERRORS } from '#shared/vocabulary/ai-settings.ts';
import { DAY_MS, HOUR_MS } from '#shared/vocabulary/durations.ts';
import { stepOfPromise } from '#shared/vocabulary/meeting-summaries.ts';
import { MEETING_LIMITS as limits, type ProcessingReason } from '#shared/vocabulary/meetings.ts';
import { type MeetingRow, rowOf, tellOfMeeting } from '../meetings.ts';
import { tellOfSummary } from '../news.ts';
import { SOMEBODY } from '../somebody.ts';
import { clientsNamed } from './clients.ts';
import { lengthOf, type SaidLine, saidIn } from './lines.ts';
import type { Moments } from './moments.ts';
import { keepNotes, type NotedPart, notesIn, notesOfNewLines } from './notes.ts';
import { type SummaryReply, summaryTask } from './summary-task.ts';
import { draftTasks } from './tasks.ts';

/** Of longer meetings the engine gets its own notes. */
const READ_WHOLE = 60_000;
const MOST_NOTES = 120_000;

type Meeting = MeetingRow & { summaryWorkId: string | null };

/** They have changed it, or approved it: nothing is written anew. */
export const hasHostsSummary = (meetingId: string): boolean =>
  get(
    sql`select 1 from meetingSummaries where meetingId = ${meetingId} and (editedByHost or status = 'approved')`,
  ) !== undefined;

/** Part of a write. How many there were. */
const endTroubles = (meetingId: string): number =>
  run(sql`delete from meetingTroubles where meetingId = ${meetingId} and kind = 'summary'`);

/**
 * Part of a write: the meeting has ended, and all of its sound is written down. More may come later; then it is called again, and
 * the summary is written anew, unless the host has changed or approved it.
 */
export function beginSummary(meetingId: string): void {
  const meeting = rowOf(meetingId) as Meeting;
  if (hasHostsSummary(meetingId)) {
    // Nothing is written anew, so nothing waits.
    if (endTroubles(meetingId) > 0) tellOfMeeting(meeting);
    return;
  }
  const wasHeard = get(sql`select 1 from meetingLines where meetingId = ${meetingId}`);
  if (!wasHeard) {
    update('meetings', { summaryStatus: 'none' }, sql`id = ${meetingId}`);
    tellOfMeeting(meeting);
    return;
  }
  // It looks itself whether more has come meanwhile.
  if (meeting.summaryWorkId && isUnderway(meeting.summaryWorkId)) return;
  const { organizationId, hostId: membershipId } = meeting;
  const summaryWorkId = startWork(summing, { meetingId }, { organizationId, membershipId });
  update('meetings', { summaryStatus: 'pending', summaryWorkId }, sql`id = ${meetingId}`);
  tellOfMeeting(meeting);
}

type Written = {
  reply: SummaryReply;
  clients: ClientMention[];
  noted: readonly NotedPart[];
  /** The last line that it knows. */
  upTo: number;
  sample: boolean;
};

const summing = engineWork(
  'summary of a meeting',
  async ({ meetingId }: { meetingId: string }, at) => {
    const meeting = rowOf(meetingId);
    const said = saidIn(meetingId);
    const isLong = lengthOf(said) > READ_WHOLE;
    const noted = isLong ? await notesOfNewLines(meetingId, at) : [];
    const lines = isLong ? notesAsLines(meetingId, noted, said) : said;
    if (lengthOf(lines) > MOST_NOTES) throw tooLong();
    const startedAt = meeting.announcedAt ?? meeting.createdAt;
    const reply = await at.ask(summaryTask, {
      version: 1,
      day: dayAt(Date.parse(startedAt), meeting.timeZone ?? 'UTC'),
      weekday: weekdayOf(startedAt, meeting.timeZone),
      people: teamNames(meeting.organizationId, MOST_PEOPLE).map((name) =>
        name.slice(0, limits.owner).toWellFormed(),
      ),
      lines: lines.map(({ line, who, text }) => ({ line, who, text })),
      areNotes: isLong,
    });
    if (isEmpty(reply)) throw new Refusal(502, 'engine_failed', QIMO_WORK_ERRORS.engine_failed);
    const clients = at.member ? await clientsNamed(at.member, reply.clients) : [];
    const upTo = Math.max(...said.map(({ line }) => line));
    const sample = reply.engine.demo || said.every((line) => line.sample === 1);
    return () => finish(meetingId, { reply, clients, noted, upTo, sample });
  },
  ({ meetingId }, why) => giveUp(meetingId, why),
);

const MOST_PEOPLE = 200;
const weekdayOf = (time: string, timeZone: string | null) =>
  new Intl.DateTimeFormat('en', { weekday: 'long', timeZone: timeZone ?? 'UTC' }).format(new Date(time));

const tooLong = () => new Refusal(422, 'meeting_too_long', 'This meeting was too long for one summary.');

/** Most were taken before anybody knew who spoke. */
function notesAsLines(meetingId: string, noted: readonly NotedPart[], said: readonly SaidLine[]): SaidLine[] {
  const speakers = new Map(said.map(({ line, who }) => [line, who]));
  return [...notesIn(meetingId), ...noted.flatMap(({ notes }) => notes)].map(({ label, text, line }) => {
    const speaker = speakers.get(line ?? -1);
    const who = speaker && speaker !== SOMEBODY ? `${speaker} (${label})` : label;
    return { line: line ?? 0, who: who.slice(0, limits.owner).toWellFormed(), text };
  });
}

const isEmpty = ({ overview, decisions, nextSteps, openQuestions }: SummaryReply): boolean =>
  overview === '' && decisions.length + nextSteps.length + openQuestions.length === 0;

/** "Speaker" is anybody at all. */
const nameOrNone = (owner: string): string | null =>
  owner === '' || sameWord(owner, SOMEBODY) ? null : owner;

/** Part of the write in which the answer counts. */
function finish(meetingId: string, { reply, clients, noted, upTo, sample }: Written): void {
  const meeting = rowOf(meetingId);
  for (const part of noted) keepNotes(meetingId, part);
  endTroubles(meetingId);
  update('meetings', { summaryWorkId: null }, sql`id = ${meetingId}`);
  // They were quicker, or the organization keeps its meetings no longer.
  if (hasHostsSummary(meetingId) || meeting.transcriptDeletedAt) return;
  const isLine = (line: number | null) =>
    line !== null && get(sql`select 1 from meetingLines where meetingId = ${meetingId} and seq = ${line}`)
      ? line
      : null;
  const points = <Point extends { text: string; line: number | null }>(list: readonly Point[]) =>
    list.filter(({ text }) => text !== '').map((point) => ({ ...point, line: isLine(point.line) }));
  const [decisions, steps, openQuestions, promised] = [
    points(reply.decisions),
    points(reply.nextSteps),
    points(reply.openQuestions),
    points(reply.promises),
  ];
  // The host can change next steps alone, so each promise stands among them.
  const alone = promised.filter((promise) => stepOfPromise(steps, promise) < 0);
  const nextSteps = [...steps, ...alone].slice(0, limits.items);
  const body: SummaryBody = {
    overview: reply.overview,
    decisions: decisions.map(({ text }) => text),
    nextSteps: nextSteps.map(({ owner, text }) => ({ owner: nameOrNone(owner), text })),
    openQuestions: openQuestions.map(({ text }) => text),
  };
  const promises = promised.map(
    ({ owner, text, due, line }): MeetingPromise => ({ owner: nameOrNone(owner), text, due, seq: line }),
  );
  const linesOf = (list: readonly { line: number | null }[]) => list.map(({ line }) => line);
  const moments: Moments = {
    decisions: linesOf(decisions),
    nextSteps: linesOf(nextSteps),
    openQuestions: linesOf(openQuestions),
  };
  // Its tasks go over to the new one.
  const before = get<{ taken: string; tasksMade: number; crmCards: string; revision: number }>(
    sql`select taken, tasksMade, crmCards, revision from meetingSummaries where meetingId = ${meetingId}`,
  );
  run(sql`delete from meetingSummaries where meetingId = ${meetingId}`);
  insert('meetingSummaries', {
    meetingId,
    id: randomUUID(),
    body: JSON.stringify(body),
    numbers: JSON.stringify(reply.numbers.flatMap((number) => workedOut(number, isLine(number.line)))),
    promises: JSON.stringify(promises),
    clients: JSON.stringify(clients.map((client) => ({ ...client, seq: isLine(client.seq) }))),
    moments: JSON.stringify(moments),
    engine: `${reply.engine.provider} ${reply.engine.model}`.trim().slice(0, 120),
    sample,
    createdAt: now(),
    ...before,
    revision: (before?.revision ?? -1) + 1,
  });
  update('meetings', { summaryStatus: 'draft' }, sql`id = ${meetingId}`);
  if (!sample) draftTasks(meetingId);
  tellOfMeeting(meeting);
  if (!before) tellOfSummary(meeting);
  const hasMore = get(sql`select 1 from meetingLines where meetingId = ${meetingId} and seq > ${upTo}`);
  if (hasMore) beginSummary(meetingId);
}

const lastNumber = (text: string) => text.match(/\d[\d,]*(?:\.\d+)?/g)?.at(-1);

/** The engine finds the sums that people said. What comes out is worked out here. */
function workedOut({ said, sum }: SummaryReply['numbers'][number], seq: number | null): NumberCheck[] {
  const checked = checkNumbers(sum).find(({ told }) => told);
  if (!checked) return [];
  const { working, answer, ok } = checked;
  // Pages take the last number for the result that was told.
  const isTheirs = lastNumber(said) === lastNumber(checked.said);
  return [{ said: isTheirs ? said : checked.said, working, answer, ok, seq }];
}

/** An Owner may raise the limit meanwhile, and with the next month there is a new one. */
const NEXT_TRY_MS = 3 * HOUR_MS;
const TRIED_FOR_MS = 7 * DAY_MS;

/** Part of a write. */
function giveUp(meetingId: string, why: Refusal): void {
  const meeting = get<MeetingRow>(sql`select * from meetings where id = ${meetingId}`);
  if (!meeting) return;
  const before = get<{ attempts: number; since: string }>(
    sql`select attempts, since from meetingTroubles where meetingId = ${meetingId} and kind = 'summary'`,
  );
  const since = before?.since ?? now();
  const isSpent = why.code === 'spend_limit_reached';
  const isWaiting = isSpent && Date.parse(since) > nowInMs() - TRIED_FOR_MS;
  const reason: ProcessingReason | null = isSpent
    ? 'halvo_qimo_spending_limit'
    : why.code === 'meeting_too_long'
      ? 'meeting_too_long'
      : null;
  const nextTryAt = isWaiting ? fromNow(NEXT_TRY_MS) : null;
  endTroubles(meetingId);
  // They were quicker, and miss nothing.
  if (hasHostsSummary(meetingId)) {
    tellOfMeeting(meeting);
    return;
  }
  insert('meetingTroubles', {
    meetingId,
    kind: 'summary',
    reason,
    error: why.message.slice(0, 200).toWellFormed(),
    attempts: (before?.attempts ?? 0) + 1,
    since,
    nextTryAt,
  });
  const summaryStatus = isWaiting ? 'pending' : 'failed';
  update('meetings', { summaryStatus, summaryWorkId: null }, sql`id = ${meetingId}`);
  if (nextTryAt) schedule(tryLater, nextTryAt, { meetingId });
  tellOfMeeting(meeting);
}

const tryLater = dueJob('write-meeting-summary', ({ meetingId }: { meetingId: string }) => {
  const waits = sql`meetingId = ${meetingId} and kind = 'summary' and nextTryAt <= ${now()}`;
  if (get(sql`select 1 from meetingTroubles where ${waits}`)) beginSummary(meetingId);
});

/** Part of a write: the host presses "Try again". */
export function trySummaryAgain(meetingId: string): void {
  if (endTroubles(meetingId) > 0) beginSummary(meetingId);
}
