/*
 * Pins down how the words of a summary are changed: promises merged into steps, speakers found,
 * names and numbers replaced, clients renamed. The functions are called directly with small
 * bodies, without any screen. Most of the samples are near misses, as the danger lies in changing
 * a word or number that merely looks alike.
 */
import { expect, test } from 'vitest';
import type { ClientMention, SummaryBody } from '#shared/records/meetings.ts';
import { mergeNextSteps } from '#shared/vocabulary/meeting-summaries.ts';
import { changeMentionedClient, replaceClient } from './name-fixes.ts';
import { applyNameFixes, applyNumberFix, numberFixState, unnamedSpeakers } from './summary-texts.ts';

const bodyOf = (overview: string, more: Partial<SummaryBody> = {}): SummaryBody => ({
  overview,
  decisions: [],
  nextSteps: [],
  openQuestions: [],
  ...more,
});
const promise = (text: string, due: string | null = null, owner: string | null = null) => ({
  owner,
  text,
  due,
  seq: null,
});

test('a promise joins the step that holds it in whole words, and no other', () => {
  const steps = [
    { owner: null, text: 'Recall Anna’s order' },
    { owner: ' ', text: 'send the quote to Ana, by Friday' },
  ];
  // "Call Ann" is found in "Recall Anna’s order" only as parts of words, so it becomes a step of
  // its own at the end. The other two both join the second step: the first of them fills in the
  // date and the blank owner, and the later date does not replace it.
  const promises = [
    promise('Call Ann'),
    promise('Send the quote', '2026-03-06', 'Ben'),
    promise('Send the quote to Ana', '2026-03-09'),
  ];
  expect(mergeNextSteps(steps, promises).map(({ text, due, owner }) => [text, due, owner])).toEqual([
    ['Recall Anna’s order', null, null],
    ['send the quote to Ana, by Friday', '2026-03-06', 'Ben'],
    ['Call Ann', null, null],
  ]);
});

test('speakers without a name are asked for once', () => {
  const body = bodyOf('speaker 12 met Speaker 1234 and Loudspeaker 7.', {
    nextSteps: [{ owner: 'SPEAKER 2', text: 'Ask' }],
  });
  // Four digits are too many, and "Loudspeaker" has letters in front. The double space in the
  // promise still gives 12, which is already there.
  expect(unnamedSpeakers(body, [promise('Ask', null, 'Speaker  12')])).toEqual(['Speaker 12', 'Speaker 2']);
});

test.each([
  [
    'Lakeside Plumbing met lakeside.',
    'Lakeside',
    'Lakeside Plumbing',
    'Lakeside Plumbing met Lakeside Plumbing.',
  ],
  ['ACME and Acmes', 'ACME', 'Acme', 'Acme and Acmes'],
  ['Nothing', ' ', 'x', 'Nothing'],
])('in “%s” the name “%s” is corrected to “%s”', (text, heard, right, after) => {
  expect(applyNameFixes(bodyOf(text), [[heard, right]]).overview).toBe(after);
});

test('only the number that was wrong changes', () => {
  // The wrong number is the last one in `said`, and the right one is the first in `answer`.
  const check = { said: 'about 1,200, he said', working: '', answer: '1,250', ok: false, seq: null };
  const body = bodyOf('We pay 1,200, not 1,200.5 or 21,200.');
  expect(numberFixState(check, body)).toBe('fixable');
  const fixed = applyNumberFix(check, body);
  // 1,200.5 goes on after the match and 21,200 begins before it, so neither counts as 1,200. The
  // comma after the first number is no obstacle, as no digit follows it.
  expect(fixed.overview).toBe('We pay 1,250, not 1,200.5 or 21,200.');
  expect([numberFixState(check, fixed), numberFixState(check, bodyOf('None'))]).toEqual(['used', 'absent']);
});

test('a changed client changes the words, the list and what Sibbo hears', () => {
  const client = (name: string, heard: string | null = null): ClientMention => ({
    clientId: 'c1',
    name,
    heard,
    seq: 4,
  });
  // The name shown and the name heard differ, so both have to be replaced in the text. The second
  // client equals the new name apart from case and is dropped as a duplicate.
  const john = client('John Smith', 'Jon Smyth');
  expect(
    changeMentionedClient([john, client('jon smith')], 0, { clientId: 'c2', name: 'Jon Smith' }),
  ).toEqual({
    pairs: [
      ['John Smith', 'Jon Smith'],
      ['Jon Smyth', 'Jon Smith'],
    ],
    clients: [{ clientId: 'c2', name: 'Jon Smith', heard: 'Jon Smyth', seq: 4 }],
    memory: { heard: 'Jon Smyth', right: 'Jon Smith' },
  });
  // A change of case alone corrects the text but gives nothing to learn.
  expect(changeMentionedClient([client('ACME')], 0, { clientId: null, name: 'Acme' })).toMatchObject({
    pairs: [['ACME', 'Acme']],
    memory: null,
  });
  expect(changeMentionedClient([john], 0, null)).toEqual({ pairs: [], clients: [], memory: null });
  // The name was typed by hand, so the link to `c1` is given up.
  expect(replaceClient([client('Lakside')], 'lakside', 'Lakeside').clients).toEqual([
    { clientId: null, name: 'Lakeside', heard: 'Lakside', seq: 4 },
  ]);
});
