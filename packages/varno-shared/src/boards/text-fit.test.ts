/*
 * Checks line breaking, the choice of text size, the merging of formats and the direction of
 * writing. A made-up measure stands in for real fonts, so the expected lines and sizes can be
 * worked out by hand.
 */
import { expect, it } from 'vitest';
import { directionOf } from '../texts/direction.ts';
import { makeItem } from './testing.ts';
import { fitText, mergeFormat, nearestTextSize, textLayoutBox, wrapText } from './text-fit.ts';

/** Every character is half as wide as high. */
const measure = (text: string, size: number) => (text.length * size) / 2;
const fit = (item: Parameters<typeof textLayoutBox>[0]) => {
  const layout = textLayoutBox(item);
  if (!layout || !('text' in item.data)) throw new Error('It has no text.');
  return fitText(measure, item.data.text, layout);
};

it('breaks lines between words, and within one that is too long', () => {
  expect(wrapText(measure, 'one two\n\nthree', 10, 40)).toEqual(['one two', '', 'three']);
  // At size 10 a character is 5 wide, so a width of 20 holds four.
  expect(wrapText(measure, 'a abcdefghijk b', 10, 20)).toEqual(['a', 'abcd', 'efgh', 'ijk', 'b']);
  // Three characters fit, and the full stop stays with the one before it.
  expect(wrapText(measure, '今日は会議。明日も', 10, 15)).toEqual(['今日は', '会議。', '明日も']);
});

it('writes as large as fits', () => {
  // The upper bound for a note is 0.3 of its shorter side, here 400.
  expect(fit(makeItem('note', 1, { data: { text: 'Tea' } })).size).toBe(120);
  const long = fit(makeItem('note', 1, { data: { text: 'word '.repeat(390) } }));
  expect(long).toMatchObject({ size: 24, overflow: true });
  expect(long.shown * long.lineHeight).toBeLessThanOrEqual(400);
  expect(fit(makeItem('text', 1, { data: { text: 'Big', fmt: { size: 200 } } }))).toMatchObject({
    size: 200,
    overflow: true,
  });
});

it('keeps only formats that say something', () => {
  expect(mergeFormat({ b: true }, { b: false })).toBeNull();
  expect(mergeFormat({ b: true }, { align: 'center', size: null })).toEqual({ b: true, align: 'center' });
  // 28 lies midway between 24 and 32, and a tie goes to the later size.
  expect([20, 28, 100].map(nearestTextSize)).toEqual([24, 32, 48]);
});

it('runs a text as its own letters do', () => {
  expect(['Hello, Ann!', '12 שלום', 'مرحبا Ann', '!!'].map(directionOf)).toEqual([
    'ltr',
    'rtl',
    'rtl',
    'ltr',
  ]);
});
