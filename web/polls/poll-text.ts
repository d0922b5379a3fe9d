import { areAllDifferent, POLL_LIMITS } from '#shared/vocabulary/polls.ts';

export type PollStart = { question: string; options: readonly string[] };

/** As Arabic, Persian, Chinese and Japanese keyboards write them, too. */
const QUESTION_MARK = /[?؟？]/;
const BETWEEN_ANSWERS = /[,،，、|]/;

/** What is typed behind "/poll": the question ends with its mark, and the answers are parted by commas or bars. */
export function parsePollText(text: string): PollStart {
  const end = text.search(QUESTION_MARK) + 1;
  if (end === 0) return { question: text.trim(), options: ['', ''] };
  const options = answersIn(text.slice(end).split(BETWEEN_ANSWERS)).slice(0, POLL_LIMITS.options);
  return {
    question: text.slice(0, end).trim(),
    options: [...options, '', ''].slice(0, Math.max(2, options.length)),
  };
}

/** Without the fields that were left empty. */
export const answersIn = (fields: readonly string[]): string[] =>
  fields.map((field) => field.trim()).filter(Boolean);

export function isPollReady({ question, options }: PollStart): boolean {
  const answers = answersIn(options);
  const fits =
    question.trim().length <= POLL_LIMITS.question &&
    answers.every((answer) => answer.length <= POLL_LIMITS.optionLength);
  return question.trim() !== '' && answers.length >= 2 && areAllDifferent(answers) && fits;
}
