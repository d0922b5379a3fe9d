/** The questions before a chat as one edits them: choices are lines, and a change of kind loses nothing. */
import type { PreChatQuestion } from '#shared/rules/live-chat.ts';
import { makeStepId } from '#shared/vocabulary/chat-flow.ts';
import { LIVE_CHAT_LIMITS as LIMITS } from '#shared/vocabulary/live-chat.ts';
import { linesOf } from '#web/foundation/lines-of.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * The text stays exactly as typed, so an empty line or a trailing space is not taken away while
 * somebody is still writing.
 */
export type PreChatQuestionForm = Omit<PreChatQuestion, 'choices'> & {
  /** One a line. */
  choicesText: string;
};

export const preChatQuestionToForm = ({ choices, ...question }: PreChatQuestion): PreChatQuestionForm => ({
  ...question,
  choicesText: choices.join('\n'),
});

/** Without what the question's kind does not use. */
export function preChatQuestionFromForm({ choicesText, ...question }: PreChatQuestionForm): PreChatQuestion {
  // A hint or link of only spaces is trimmed to an empty string, and `||` turns that into null, so
  // blank and missing end up the same.
  const { kind, label, hint, link } = question;
  return {
    ...question,
    label: label.trim(),
    hint: hint?.trim() || null,
    choices: kind === 'choice' ? linesOf(choicesText) : [],
    link: (kind === 'checkbox' && link?.trim()) || null,
  };
}

/**
 * The label starts empty, so `checkPreChatQuestions` reports a new question until something is
 * written. The id has to be unique in the list, as problems are looked up by it.
 */
export const newPreChatQuestion = (): PreChatQuestionForm => ({
  id: makeStepId(),
  kind: 'short',
  label: '',
  hint: null,
  required: false,
  choicesText: '',
  choiceStyle: 'buttons',
  link: null,
});

export type QuestionProblems = { label?: string; choices?: string; link?: string };

/** By the questions' ids. Those without a problem are missing. */
export function checkPreChatQuestions(
  questions: readonly PreChatQuestionForm[],
): Record<string, QuestionProblems> {
  // Checks the converted question, not the raw form: a label of spaces counts as empty, and a bad
  // link left over from a tick box is not reported once the kind has changed.
  const checked = questions.map((question): [string, QuestionProblems] => {
    const { id, kind, label, choices, link } = preChatQuestionFromForm(question);
    const choicesProblem = kind === 'choice' ? problemOf(choices) : undefined;
    // Spreading a falsy value adds no key, so a question without problems gives an empty object,
    // which the filter below drops.
    return [
      id,
      {
        ...(!label && { label: translate('Write the question.') }),
        ...(choicesProblem && { choices: choicesProblem }),
        ...(link && !isHttpsLink(link) && { link: translate('The link must start with https://') }),
      },
    ];
  });
  return Object.fromEntries(checked.filter(([, problems]) => Object.keys(problems).length > 0));
}

/**
 * Gives only the first problem found, or undefined if there is none.
 */
function problemOf(choices: readonly string[]): string | undefined {
  const { choicesLeast, choicesMost } = LIMITS;
  if (choices.length < choicesLeast) return translate('Give at least {n} choices.', { n: choicesLeast });
  if (choices.length > choicesMost) return translate('Give at most {n} choices.', { n: choicesMost });
  // Ignores case: `Red` and `red` make a set of 1 from 2 choices, so they count as a repeat.
  if (new Set(choices.map((choice) => choice.toLowerCase())).size < choices.length) {
    return translate('Use each choice once.');
  }
  return choices.some((choice) => choice.length > LIMITS.choice)
    ? translate('Each choice can be up to 60 letters.')
    : undefined;
}

/**
 * `URL.parse` returns null for text that is no full address, so `example.com/terms` is refused
 * just like an `http:` link, without an exception.
 */
const isHttpsLink = (link: string): boolean => URL.parse(link)?.protocol === 'https:';
