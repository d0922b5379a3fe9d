/** What server and pages both make of a meeting's summary. */
import type { MeetingPromise, SummaryBody } from '../records/meetings.ts';

/** Everything in it that people read, put through `change`. */
export const withTexts = (body: SummaryBody, change: (text: string) => string): SummaryBody => ({
  overview: change(body.overview),
  decisions: body.decisions.map(change),
  nextSteps: body.nextSteps.map(({ owner, text }) => ({
    owner: owner === null ? null : change(owner),
    text: change(text),
  })),
  openQuestions: body.openQuestions.map(change),
});

export type ToDo = {
  owner: string | null;
  text: string;
  /** Such as 2026-11-03. */
  due: string | null;
  /** Of a promise that stands in no next step: the line in which it was made. */
  seq: number | null;
  from: 'step' | 'promise';
};

const nameOrNone = (owner: string | null): string | null => owner?.trim() || null;

/** Whole words alone, so that "Call Ann" is no part of "Recall Anna's order". */
const wordsOf = (text: string) =>
  ` ${text
    .toLowerCase()
    .replaceAll(/[^\p{L}\p{N}\p{M}]+/gu, ' ')
    .trim()} `;

function isSameTask(one: string, other: string): boolean {
  const [a, b] = [wordsOf(one), wordsOf(other)];
  return a.trim() !== '' && b.trim() !== '' && (a.includes(b) || b.includes(a));
}

/** The next step that a promise belongs to; -1 where there is none. */
export const stepOfPromise = (
  steps: readonly { text: string }[],
  { text }: Pick<MeetingPromise, 'text'>,
): number => steps.findIndex((step) => isSameTask(step.text, text));

/** What is to be done: next steps, and the promises that none of them holds. The places of the steps stay the same. */
export function mergeNextSteps(steps: SummaryBody['nextSteps'], promises: readonly MeetingPromise[]): ToDo[] {
  const merged = steps.map(
    ({ owner, text }): ToDo => ({ owner: nameOrNone(owner), text, due: null, seq: null, from: 'step' }),
  );
  for (const promise of promises) {
    const { owner, text, due, seq } = promise;
    const step = merged[stepOfPromise(steps, promise)];
    if (step) {
      step.due ??= due;
      step.owner ??= nameOrNone(owner);
    } else merged.push({ owner: nameOrNone(owner), text, due, seq, from: 'promise' });
  }
  return merged;
}
