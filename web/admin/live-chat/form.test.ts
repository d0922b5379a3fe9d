/*
 * Checks the helpers of the settings form and the checks of the pre-chat questions as plain
 * functions, with nothing rendered. The first cases follow edits from the record they lie on,
 * through the update that is sent, to what is left of them after the answer. The later ones run
 * the design and question rules on values in the form in which they would be saved, not as they
 * were typed.
 */
import { expect, test } from 'vitest';
import type { LiveChatSettings } from '#shared/records/live-chat.ts';
import { STANDARD_BUBBLE } from '#shared/vocabulary/live-chat.ts';
import { checkLiveChatDesign, designOf, editsSince, formOf, updateFrom, withEdits } from './form.ts';
import { checkPreChatQuestions, newPreChatQuestion, preChatQuestionFromForm } from './questions.ts';

/**
 * Fields such as `questionsVersion` are left out, hence the double cast. The type checker will not
 * tell when a helper starts to read a field that is not here.
 */
const record = {
  enabled: false,
  name: 'Marlow & Finch',
  greeting: 'Hello!',
  awayText: 'Back soon.',
  origins: [],
  allowedCountries: ['GB'],
  defaultCountry: 'GB',
  askName: 'optional',
  askEmail: 'optional',
  questions: [],
  design: {
    bubble: STANDARD_BUBBLE,
    window: {
      accent: '#1f3a5f',
      theme: 'light',
      corners: 'round',
      size: 'standard',
      font: 'system',
      header: 'initials',
      showRepNames: true,
      quickStarts: [],
    },
  },
  assistant: { access: 'ok', enabled: false, prices: false, afterHours: false, watchers: [] },
} as unknown as LiveChatSettings;

test('saving sends what was edited, on top of what a colleague saved meanwhile', () => {
  expect(updateFrom(record, {})).toEqual({});
  // Null means that no countries were ever chosen. The form falls back to the default country
  // then, and the update carries it even without an edit.
  expect(updateFrom({ ...record, allowedCountries: null }, {})).toEqual({ allowedCountries: ['GB'] });
  // Both edits touch the bubble, and they are merged key by key: `side` from the first and
  // `sideOffset` from the second survive.
  const edits = withEdits({ bubble: { side: 'left' } }, { bubble: { sideOffset: 24 }, name: ' Shop ' });
  const window = { ...record.design.window, theme: 'dark' } as const;
  // The colleague changed the greeting and the theme. The greeting is not edited here and stays
  // out of the update; the theme goes along, because a design is sent whole.
  const newer = { ...record, greeting: 'Good day!', design: { ...record.design, window } };
  expect(formOf(newer, edits)).toMatchObject({ name: ' Shop ', greeting: 'Good day!' });
  expect(updateFrom(newer, edits)).toEqual({
    name: 'Shop',
    design: { bubble: { ...STANDARD_BUBBLE, side: 'left', sideOffset: 24 }, window },
  });
});

test('what was typed while saving is still to be saved', () => {
  const sent = { name: 'Shop', bubble: { side: 'left', words: 'Chat' } } as const;
  const now = withEdits(sent, { bubble: { words: 'Chat with us' }, greeting: 'Hi' });
  const saved = { questionsVersion: 4 };
  // `side` is the same as when it was sent and drops out; `words` differs and stays.
  expect(editsSince(now, sent, saved)).toEqual({ greeting: 'Hi', bubble: { words: 'Chat with us' } });
  // Groups without a change vanish altogether instead of staying behind as `bubble: {}`.
  expect(editsSince(sent, sent, saved)).toEqual({});

  const questions = { questions: [newPreChatQuestion()], questionsBasedOn: 3 };
  const more = { ...questions, questions: [...questions.questions, newPreChatQuestion()] };
  // Questions were part of what was sent, so the longer list now builds on the version that this
  // save made: 3 becomes 4.
  expect(editsSince(more, questions, saved)).toEqual({ ...more, questionsBasedOn: 4 });
  // Begun while something else was saved, when a colleague's may have been there already.
  expect(editsSince(questions, sent, saved)).toEqual(questions);
});

test.each([
  [{ shape: 'pill', words: '  ' } as const, { words: 'A pill bubble needs words on it.' }],
  [{ sideOffset: Number.NaN }, { sideOffset: 'A whole number from 0 to 120.' }],
  [{ bottomOffset: 121 }, { bottomOffset: 'A whole number from 0 to 120.' }],
  [{ sideOffset: 120, bottomOffset: 0 }, {}],
])('a bubble with %j', (bubble, problems) => {
  // Goes through `designOf` first, which trims, so words of two blanks count as none.
  expect(checkLiveChatDesign(designOf(formOf(record, { bubble })))).toEqual(problems);
});

test('questions are checked as they would be saved', () => {
  const choices = (choicesText: string) => {
    const question = { ...newPreChatQuestion(), label: 'Where?', kind: 'choice' as const, choicesText };
    return checkPreChatQuestions([question])[question.id]?.choices;
  };
  // Empty lines are no choices, which leaves one here.
  expect(choices('Here\n\n')).toBe('Give at least 2 choices.');
  // Neither upper case nor a blank at the end makes a choice a different one.
  expect(choices('Here\nhere ')).toBe('Use each choice once.');
  // Twelve short choices, joined by one of 61 letters below. That breaks two rules at once, and
  // the count is the one reported.
  const thirteen = Array.from({ length: 12 }, (_, place) => `${place}`);
  expect(choices([...thirteen, 'x'.repeat(61)].join('\n'))).toBe('Give at most 12 choices.');
  expect(choices(`Here\n${'x'.repeat(61)}`)).toBe('Each choice can be up to 60 letters.');
  expect(choices('Here\nThere')).toBeUndefined();

  const terms = { ...newPreChatQuestion(), kind: 'checkbox', link: 'http://shop.example' } as const;
  expect(checkPreChatQuestions([terms])).toEqual({
    [terms.id]: { label: 'Write the question.', link: 'The link must start with https://' },
  });
  // A link of blanks is saved as null, not as an empty string.
  expect(preChatQuestionFromForm({ ...terms, link: ' ' })).toMatchObject({ link: null, choices: [] });
});
