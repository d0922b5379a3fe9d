/** Where in the transcript the points of a summary came up. */
import { get, sql } from '#server/core/database.ts';
import type {
  ClientMention,
  MeetingPromise,
  NumberCheck,
  SummaryBody,
  TranscriptView,
} from '#shared/records/meetings.ts';
import { mergeNextSteps } from '#shared/vocabulary/meeting-summaries.ts';
import { MEETING_LIMITS } from '#shared/vocabulary/meetings.ts';
import { notesIn } from './notes.ts';

/** For each point of a list its line; null where nobody knows. */
export type Moments = Record<'decisions' | 'nextSteps' | 'openQuestions', (number | null)[]>;

/** The host has changed the lists: each point keeps its line, also with other words in the same place. */
export function movedMoments(moments: Moments, before: SummaryBody, after: SummaryBody): Moments {
  const moved = (lines: Moments['decisions'], old: readonly string[], changed: readonly string[]) => {
    const isAsLong = old.length === changed.length;
    return changed.map((text, place) => {
      const was = old[place] === text ? place : old.indexOf(text);
      return lines[was >= 0 ? was : isAsLong ? place : -1] ?? null;
    });
  };
  const stepsOf = ({ nextSteps }: SummaryBody) => nextSteps.map(({ text }) => text);
  return {
    decisions: moved(moments.decisions, before.decisions, after.decisions),
    nextSteps: moved(moments.nextSteps, stepsOf(before), stepsOf(after)),
    openQuestions: moved(moments.openQuestions, before.openQuestions, after.openQuestions),
  };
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
