/**
 * The settings page's form: the record as the server has it, with what the person has changed and not saved on top. So a
 * colleague's changes show in all other fields, and saving sends nothing that nobody touched.
 */
import type { LiveChatSettings } from '#shared/records/live-chat.ts';
import type { LiveChatAssistant } from '#shared/records/live-chat-assistant.ts';
import type { LiveChatDesign, LiveChatUpdate } from '#shared/rules/live-chat.ts';
import { type AskMode, LIVE_CHAT_LIMITS } from '#shared/vocabulary/live-chat.ts';
import { linesOf } from '#web/foundation/lines-of.ts';
import { translate } from '#web/foundation/words.ts';
import { firstWordsOf } from '#web/visitors/public/standard-words.ts';
import { type PreChatQuestionForm, preChatQuestionFromForm, preChatQuestionToForm } from './questions.ts';

type Fields = {
  enabled: boolean;
  name: string;
  greeting: string;
  awayText: string;
  /** One website a line. */
  originsText: string;
  askName: AskMode;
  askEmail: AskMode;
  questions: readonly PreChatQuestionForm[];
  countries: readonly string[];
  /** With the empty ones. */
  quickStarts: readonly string[];
};
/** Of these each part counts by itself. */
type Groups = {
  bubble: LiveChatDesign['bubble'];
  window: Omit<LiveChatDesign['window'], 'quickStarts'>;
  assistant: LiveChatAssistant | Record<string, never>;
};
export type LiveChatForm = Fields & Groups;
export type Edits = Partial<Fields> & {
  /** The `questionsVersion` from which the questions were begun. */
  questionsBasedOn?: number;
} & { [Group in keyof Groups]?: Partial<Groups[Group]> };

export function formOf(record: LiveChatSettings, edits: Edits): LiveChatForm {
  const { bubble, window } = record.design;
  return {
    enabled: record.enabled,
    name: record.name,
    ...firstWordsOf(record),
    originsText: record.origins.join('\n'),
    askName: record.askName,
    askEmail: record.askEmail,
    questions: record.questions.map(preChatQuestionToForm),
    countries: record.allowedCountries ?? [record.defaultCountry],
    quickStarts: window.quickStarts,
    ...edits,
    bubble: { ...bubble, ...edits.bubble },
    window: { ...window, ...edits.window },
    assistant: { ...record.assistant, ...edits.assistant } as Groups['assistant'],
  };
}

/** More edits on top of earlier ones. */
export const withEdits = (edits: Edits, more: Edits): Edits => ({
  ...edits,
  ...more,
  ...(more.bubble && { bubble: { ...edits.bubble, ...more.bubble } }),
  ...(more.window && { window: { ...edits.window, ...more.window } }),
  ...(more.assistant && { assistant: { ...edits.assistant, ...more.assistant } }),
});

export const changedParts = <Values extends object>(
  values: Values,
  before: Partial<Values> = {},
): Partial<Values> =>
  Object.fromEntries(
    Object.entries(values).filter(([name, value]) => before[name as keyof Values] !== value),
  ) as Partial<Values>;

/** What was edited since the others were sent. `saved` is the answer to those, on which further changes are based. */
export function editsSince(
  now: Edits,
  sent: Edits,
  { questionsVersion }: Pick<LiveChatSettings, 'questionsVersion'>,
): Edits {
  const { bubble = {}, window = {}, assistant = {}, ...fields } = now;
  const groups = {
    bubble: changedParts(bubble, sent.bubble),
    window: changedParts(window, sent.window),
    assistant: changedParts(assistant, sent.assistant),
  };
  const left = Object.entries(groups).filter(([, parts]) => Object.keys(parts).length > 0);
  const edits: Edits = { ...changedParts(fields, sent), ...Object.fromEntries(left) };
  return edits.questions && sent.questions ? { ...edits, questionsBasedOn: questionsVersion } : edits;
}

/** As it is saved. */
export const designOf = ({ bubble, window, quickStarts }: LiveChatForm): LiveChatDesign => ({
  bubble: { ...bubble, words: bubble.words.trim() },
  window: { ...window, quickStarts: quickStarts.map((words) => words.trim()).filter(Boolean) },
});

/** What there is to save: the fields that were edited, and the countries as long as nobody has chosen them. */
export function updateFrom(record: LiveChatSettings, edits: Edits): LiveChatUpdate {
  const form = formOf(record, edits);
  const { originsText, questions, countries, quickStarts, bubble, window, assistant, ...same } = edits;
  const texts = Object.fromEntries(
    Object.entries(same).map(([name, value]) => [name, typeof value === 'string' ? value.trim() : value]),
  );
  return {
    ...texts,
    ...(originsText !== undefined && { origins: linesOf(originsText) }),
    ...(questions && { questions: questions.map(preChatQuestionFromForm) }),
    ...((countries || record.allowedCountries === null) && { allowedCountries: [...form.countries] }),
    ...((bubble || window || quickStarts) && { design: designOf(form) }),
    ...(assistant && { assistant }),
  };
}

/** With the questions as they are saved. */
export function withoutQuestions(edits: Edits): Edits {
  const { questions: _, questionsBasedOn: __, ...others } = edits;
  return others;
}

export type DesignProblems = { words?: string; sideOffset?: string; bottomOffset?: string };

export function checkLiveChatDesign({ bubble }: LiveChatDesign): DesignProblems {
  const most = LIVE_CHAT_LIMITS.bubbleOffset;
  const isDistance = (distance: number) => Number.isInteger(distance) && distance >= 0 && distance <= most;
  const wrong = translate('A whole number from 0 to {max}.', { max: most });
  return {
    ...(bubble.shape === 'pill' && !bubble.words && { words: translate('A pill bubble needs words on it.') }),
    ...(!isDistance(bubble.sideOffset) && { sideOffset: wrong }),
    ...(!isDistance(bubble.bottomOffset) && { bottomOffset: wrong }),
  };
}
