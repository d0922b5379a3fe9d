/*
 * Parts long texts and puts them together again, so that a lost or doubled character would show.
 */
import { expect, test } from 'vitest';
import { LONGEST_LINE, textBlocks, withFewMarks } from './text-blocks.ts';

// A cut at a line's end drops the newline, so joining puts it back; a blank stays in its block.
// The leading `a` puts the second half of an emoji at 2000, which moves the cut to 2001.
test.each([
  ['ends of lines, which are lost on the way', `${'A line.\n'.repeat(1000)}\n\nEnd`, '\n'],
  ['blanks in a line that never ends', 'word '.repeat(5000), ''],
  ['any character where there is no blank', `a${'😀'.repeat(9000)}`, ''],
])('a long text is parted at %s', (_, text, between) => {
  const blocks = textBlocks(text);
  expect(blocks.length).toBeGreaterThan(2);
  expect(blocks.join(between)).toBe(text);
  expect(blocks.filter((block) => block.length > LONGEST_LINE || !block.isWellFormed())).toEqual([]);
});

test('letters keep the marks that a language gives them, and no more than one can see', () => {
  const word = 'בְּרֵאשִׁ֖ית é ผู้ 👩🏽‍🚒';
  expect(withFewMarks(word)).toBe(word);
  expect(withFewMarks(`a${'\u0301'.repeat(20_000)}b`)).toBe(`a${'\u0301'.repeat(10)}b`);
});
