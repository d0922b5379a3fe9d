/** What the host does to the words of a summary: plain functions over its body. */
import type { MeetingPromise, NumberCheck, SummaryBody } from '#shared/records/meetings.ts';
import { spellBySound } from '#shared/texts/whole-words.ts';
import { withTexts } from '#shared/vocabulary/meeting-summaries.ts';

/** Without empty points, and without spaces at the ends. */
export function trimSummaryBody(body: SummaryBody): SummaryBody {
  const { overview, decisions, nextSteps, openQuestions } = withTexts(body, (text) => text.trim());
  return {
    overview,
    decisions: decisions.filter(Boolean),
    nextSteps: nextSteps
      .filter(({ text }) => text !== '')
      .map(({ owner, text }) => ({ owner: owner || null, text })),
    openQuestions: openQuestions.filter(Boolean),
  };
}

export const isSameBody = (one: SummaryBody, other: SummaryBody): boolean =>
  JSON.stringify(trimSummaryBody(one)) === JSON.stringify(trimSummaryBody(other));

export const isSpeakerLabel = (owner: string): boolean => /^speaker\s+\d{1,3}$/i.test(owner.trim());

const SPEAKER = /(?<![\p{L}\p{N}])speaker\s+(\d{1,3})(?![\p{L}\p{N}])/giu;

/** People whom Sibbo could not name: "Speaker 2", each once, in the order in which they come up. */
export function unnamedSpeakers(body: SummaryBody, promises: readonly MeetingPromise[]): string[] {
  const texts = [
    body.overview,
    ...body.decisions,
    ...body.nextSteps.flatMap(({ owner, text }) => [owner ?? '', text]),
    ...body.openQuestions,
    ...promises.map(({ owner }) => owner ?? ''),
  ];
  const numbers = texts.flatMap((text) => [...text.matchAll(SPEAKER)].map(([, digits]) => digits));
  return [...new Set(numbers)].map((digits) => `Speaker ${digits}`);
}

/** For whoever takes it along by hand. */
export const plainText = ({ overview, decisions, nextSteps, openQuestions }: SummaryBody): string =>
  [
    overview,
    decisions.join('\n'),
    nextSteps.map(({ owner, text }) => (owner ? `${owner}: ${text}` : text)).join('\n'),
    openQuestions.join('\n'),
  ]
    .filter((part) => part.trim() !== '')
    .join('\n\n');

/** What was heard, and what is right. */
export type NamePair = readonly [heard: string, right: string];

/** What reads right already stays: "Lakeside" within "Lakeside Plumbing" is no mistake. */
export function applyNameFixes(body: SummaryBody, pairs: readonly NamePair[]): SummaryBody {
  const words = pairs
    .filter(([heard]) => heard.trim() !== '')
    .map(([soundsLike, text]) => ({ soundsLike, text }));
  return words.length === 0 ? body : withTexts(body, (text) => spellBySound(text, words));
}

const NUMBER = /\d(?:\d|,(?=\d))*(?:\.\d+)?/g;

/** Where the number stands by itself, and is no part of a longer one. */
const standing = (number: string) =>
  new RegExp(String.raw`(?<![\d.,])${number.replaceAll('.', String.raw`\.`)}(?!\d|[.,]\d)`, 'g');

function numbersOf({ said, answer }: NumberCheck): { wrong: string; right: string } | null {
  const wrong = said.match(NUMBER)?.at(-1);
  const right = answer.match(NUMBER)?.[0];
  return wrong && right && wrong !== right ? { wrong, right } : null;
}

/** `fixable`: the summary has the number that somebody got wrong. `used`: it has the right one. */
export function numberFixState(
  check: NumberCheck,
  body: SummaryBody,
): 'right' | 'fixable' | 'used' | 'absent' {
  if (check.ok) return 'right';
  const numbers = numbersOf(check);
  if (!numbers) return 'absent';
  const { overview, decisions, openQuestions, nextSteps } = body;
  const text = [overview, ...decisions, ...openQuestions, ...nextSteps.map((step) => step.text)].join('\n');
  if (standing(numbers.wrong).test(text)) return 'fixable';
  return standing(numbers.right).test(text) ? 'used' : 'absent';
}

/** Numbers that the summary has as they were said, though they come out otherwise. */
export const numbersLeftWrong = (checks: readonly NumberCheck[], body: SummaryBody) =>
  checks.flatMap((check) => (numberFixState(check, body) === 'fixable' ? (numbersOf(check) ?? []) : []));

export function applyNumberFix(check: NumberCheck, body: SummaryBody): SummaryBody {
  const numbers = numbersOf(check);
  return numbers ? withTexts(body, (text) => text.replaceAll(standing(numbers.wrong), numbers.right)) : body;
}
