/*
 * Builds small trees of chat steps and compares everything `checkChatFlow` finds wrong with them.
 * `say`, `ask` and `row` make the steps, and a single table holds the trees with their expected
 * problems. Problems are keyed by the id of a step, or by `root` or `nodes` when they concern the
 * tree as a whole.
 */
import { expect, test } from 'vitest';
import { checkChatFlow, type LiveChatStep } from './chat-flow.ts';

const say = (id: string, next: string | null, text = 'Hello'): LiveChatStep => ({
  kind: 'say',
  id,
  text,
  next,
});
const ask = (id: string, ...labels: string[]): LiveChatStep => ({
  kind: 'ask',
  id,
  text: 'Which?',
  choices: labels.map((label) => ({ label, next: null })),
});
/**
 * Makes a chain in which each step leads to the next and the last to null: `row(3)` runs from
 * step1000 through step1001 to step1002. Counting from 1000 keeps every id at eight characters,
 * like the other good ids here.
 */
const row = (length: number) =>
  Array.from({ length }, (_, n) => say(`step${1000 + n}`, n + 1 < length ? `step${1001 + n}` : null));

const looping = 'These steps lead back to themselves.';
const missing = 'This step leads to a step that is not there.';

// A step gets one message even when more is wrong: the one without words also leads to `gone`, yet
// only its words are reported. " yes" counts as a repeat of "Yes", so spaces and case do not tell
// choices apart. A step that merely leads into a loop is reported along with those inside it.
test.each<[string, string | null, LiveChatStep[], Record<string, string>]>([
  ['an empty tree', null, [], {}],
  ['a sound tree', 'aaaaaaaa', [say('aaaaaaaa', 'bbbbbbbb'), ask('bbbbbbbb', 'Yes', 'No')], {}],
  ['no start', null, [say('aaaaaaaa', null)], { root: 'Choose where the chat starts.' }],
  ['a start that is gone', 'aaaaaaaa', [], { root: 'The first step is not in the tree.' }],
  ['a bad id', 'aaaaaaaa', [say('aaaaaaaa', null), say('Short', null)], { Short: 'This step has a bad id.' }],
  [
    'an id used twice, which is told before its empty words',
    'aaaaaaaa',
    [say('aaaaaaaa', null), say('aaaaaaaa', null, '')],
    { aaaaaaaa: 'Two steps share an id.' },
  ],
  ['no words', 'aaaaaaaa', [say('aaaaaaaa', 'gone', '')], { aaaaaaaa: 'Words of 1 to 500 characters.' }],
  ['a way to nowhere', 'aaaaaaaa', [say('aaaaaaaa', 'bbbbbbbb')], { aaaaaaaa: missing }],
  ['one choice', 'aaaaaaaa', [ask('aaaaaaaa', 'Yes')], { aaaaaaaa: 'Give 2 to 8 choices.' }],
  [
    'an empty choice',
    'aaaaaaaa',
    [ask('aaaaaaaa', ' ', ' ')],
    { aaaaaaaa: 'Each choice needs 1 to 60 characters.' },
  ],
  ['the same choice', 'aaaaaaaa', [ask('aaaaaaaa', 'Yes', ' yes')], { aaaaaaaa: 'Each choice once.' }],
  [
    'a loop, and a way into it',
    'aaaaaaaa',
    [say('aaaaaaaa', 'bbbbbbbb'), say('bbbbbbbb', 'cccccccc'), say('cccccccc', 'bbbbbbbb')],
    { aaaaaaaa: looping, bbbbbbbb: looping, cccccccc: looping },
  ],
  ['60 steps in a row', 'step1000', row(60), {}],
  [
    '61 steps in a row',
    'step1000',
    row(61),
    { nodes: 'At most 60 steps.', step1000: 'Too many steps in a row without a question.' },
  ],
])('finds what is wrong: %s', (_, root, nodes, problems) => {
  expect(checkChatFlow({ version: 1, root, nodes })).toEqual(problems);
});
