/** Where in the transcript the points of a summary came up. */
import { get, sql } from '#server/core/database.ts';
import type {
  ClientMention,
  MeetingPromise,
  NumberCheck,
  SummaryBody,
  TranscriptView,
} from '#shared/records/meetings.ts';
import { mergeNextSteps, stepOfPromise } from '#shared/vocabulary/meeting-summaries.ts';
import { MEETING_LIMITS } from '#shared/vocabulary/meetings.ts';
import { notesIn } from './notes.ts';

/** For each point of a list its line; null where nobody knows. */
export type Moments = Record<'decisions' | 'nextSteps' | 'openQuestions', (number | null)[]>;

/** Where each entry of a changed list stood before: with the same words, or else in the same place. -1: it is new. */
function placesBefore(old: readonly string[], changed: readonly string[]): number[] {
  const isAsLong = old.length === changed.length;
  return changed.map((text, place) => {
    if (old[place] === text) return place;
    const was = old.indexOf(text);
    return was >= 0 || !isAsLong ? was : place;
  });
}
const stepsOf = ({ nextSteps }: SummaryBody) => nextSteps.map(({ text }) => text);

/** The host has changed the lists: each point keeps its line. */
export function movedMoments(moments: Moments, before: SummaryBody, after: SummaryBody): Moments {
  const moved = (lines: Moments['decisions'], old: readonly string[], changed: readonly string[]) =>
    placesBefore(old, changed).map((was) => lines[was] ?? null);
  return {
    decisions: moved(moments.decisions, before.decisions, after.decisions),
    nextSteps: moved(moments.nextSteps, stepsOf(before), stepsOf(after)),
    openQuestions: moved(moments.openQuestions, before.openQuestions, after.openQuestions),
  };
}

const PROMISE = 300;

/** What the host changes in a next step, or takes out, holds for the promise that belongs to it. */
export function movedPromises(
  promises: readonly MeetingPromise[],
  before: SummaryBody,
  after: SummaryBody,
): MeetingPromise[] {
  const places = placesBefore(stepsOf(before), stepsOf(after));
  return promises.flatMap((promise) => {
    const was = stepOfPromise(before.nextSteps, promise);
    if (was < 0) return promise;
    const step = after.nextSteps[places.indexOf(was)];
    if (!step) return [];
    // Cut within a word, it would belong to no step any more.
    const text =
      step.text.length > PROMISE ? step.text.slice(0, PROMISE).replace(/\S*$/, '').trim() : step.text;
    return { ...promise, owner: step.owner, text };
  });
}

type Row = Record<'body' | 'moments' | 'promises' | 'numbers' | 'clients', string>;

export function momentsOf(meetingId: string): TranscriptView['moments'] {
  const row = get<Row>(sql`select * from meetingSummaries where meetingId = ${meetingId}`);
  if (!row) return [];
  const lines = JSON.parse(row.moments) as Moments;
  const { nextSteps } = JSON.parse(row.body) as SummaryBody;
  const toDos = mergeNextSteps(nextSteps, JSON.parse(row.promises) as MeetingPromise[]);
  const seqs = (list: string) => (JSON.parse(list) as (NumberCheck | ClientMention)[]).map(({ seq }) => seq);
  const marked = notesIn(meetingId).filter(({ label }) => label === 'marked');
  const byKind = {
    decision: lines.decisions,
    todo: toDos.map(({ from, seq }, place) => (from === 'step' ? lines.nextSteps[place] : seq)),
    question: lines.openQuestions,
    number: seqs(row.numbers),
    client: seqs(row.clients),
    marked: marked.map(({ line }) => line),
  };
  return Object.entries(byKind)
    .flatMap(([kind, found]) =>
      found.flatMap((seq, index) =>
        seq === null || seq === undefined ? [] : { kind: kind as keyof typeof byKind, index, seq },
      ),
    )
    .slice(0, MEETING_LIMITS.moments);
}
