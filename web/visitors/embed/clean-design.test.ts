/*
 * Pins down how a raw design turns into a look, and what the style sheet made from the standard
 * look must contain. The standard look is both the expected fallback of the first test and the
 * input of the last.
 */
import { expect, test } from 'vitest';
import { textColourOn } from '#shared/vocabulary/live-chat.ts';
import { cleanDesign } from './clean-design.ts';
import { cssFor } from './css.ts';

const standard = cleanDesign();

test('nothing of a design reaches the website unchecked', () => {
  expect(standard).toMatchObject({ color: '#1f3a5f', icon: 'chat', shape: 'round', sideOffset: 16 });
  for (const odd of [null, 'x', { bubble: null, window: 3 }, { bubble: { color: 'red;}*{display:none' } }]) {
    expect(cleanDesign(odd)).toEqual(standard);
  }
  const bubble = { color: '#FFCC00', icon: 'wave', shape: 'pill', words: 'x'.repeat(40), hideOnPhones: 1 };
  expect(cleanDesign({ bubble })).toMatchObject({
    color: '#FFCC00',
    words: 'x'.repeat(30),
    hideOnPhones: false,
  });
});

// Number(null) is 0, so null counts as a distance; undefined gives NaN and falls back to 16.
test.each([
  [12.6, 13],
  ['24', 24],
  [null, 0],
  [120, 120],
  [-1, 16],
  [121, 16],
  ['far', 16],
  [undefined, 16],
])('a distance of %o is %i', (sideOffset, px) => {
  expect(cleanDesign({ bubble: { sideOffset } }).sideOffset).toBe(px);
});

test('every rule for the element in the website’s page wins over the website’s own', () => {
  // slice(6, -1) drops the six characters of `:host{` and the closing brace. Without a match `own`
  // is empty, and the length check fails before the filter could pass on nothing.
  const [own = ''] = /:host\{[^}]*\}/.exec(cssFor(standard, null)) ?? [];
  const rules = own.slice(6, -1).split(';');
  expect(rules.length).toBeGreaterThan(5);
  expect(rules.filter((rule) => !rule.endsWith('!important'))).toEqual([]);
  expect(cssFor(standard, null)).toContain(`color:${textColourOn(standard.color)}`);
});
