/*
 * Runs `readServerTexts` on sources of a line or two and compares the whole list it gives, in
 * order, so a text too many fails as surely as one missing.
 */
import { expect, test } from 'vitest';
import { readServerTexts } from './server-texts.ts';

/**
 * The path used below does not count as telling by itself, so without this import only `wordKey`
 * texts would come back.
 */
const REFUSING = "import { Refusal } from '#server/core/refusal.ts';\n";

// `one.name` keeps `{name}` when it returns; `other.name` ends alike, so it becomes `{name2}`.
test.each([
  ["throw new Refusal(409, 'closed', 'This poll is closed.')", ['This poll is closed.']],
  ["const why = full ? 'This board is full.' : 'None is left.'", ['This board is full.', 'None is left.']],
  ['refused(`“${word}” is no word of ${list.name ?? what}.`)', ['“{word}” is no word of {name}.']],
  ['refused(`${one.name} and ${other.name} and ${one.name} know.`)', ['{name} and {name2} and {name} know.']],
  ['refused(`You have ${n} step${n === 1 ? "" : "s"} left here.`)', []],
  ["throw new Error('The list has no rows.'); console.error('This went wrong.')", []],
  ["sql`select 1 from polls where text = 'It is so.'`; inEnglish('It stays so.')", []],
  [
    "const commands = [{ name: 'leave', description: wordKey('Leave this channel') }]",
    ['Leave this channel'],
  ],
])('%s tells people %j', (source, texts) => {
  expect(readServerTexts('server/domains/polls/index.ts', REFUSING + source)).toEqual(texts);
});

test('files that refuse nothing tell nothing, unless they mark it', () => {
  const source = "log('This is for us.'); wordKey('This is for you.')";
  expect(readServerTexts('server/domains/polls/index.ts', source)).toEqual(['This is for you.']);
});
