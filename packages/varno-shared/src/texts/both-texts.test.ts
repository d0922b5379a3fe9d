/*
 * Merges two changes of one earlier text and compares the whole result, spaces and line ends
 * included.
 */
import { expect, test } from 'vitest';
import { bothTexts } from './both-texts.ts';

// The columns are the name, the earlier text, theirs, own and the result. Where both changed
// "tea", the changes overlap and the whole texts stand below each other. Where one added "Milk"
// above "Tea" and the other changed "Tea", both fit into one text.
test.each([
  ['only one writes', 'Tea', 'Tea', 'Milk', 'Milk'],
  ['both begin', '', 'Tea', 'Milk', 'Tea\nMilk'],
  ['both write on', 'Order tea', 'Order tea on Monday', 'Order tea (Ben)', 'Order tea on Monday (Ben)'],
  ['both add a line', 'Tea\nMilk', 'Tea\nMilk\nEggs', 'Tea\nMilk\nJam', 'Tea\nMilk\nEggs\nJam'],
  [
    'at two places',
    'Tea\nMilk\nJam',
    'Green tea\nMilk\nJam',
    'Tea\nMilk\nPlum jam',
    'Green tea\nMilk\nPlum jam',
  ],
  ['one adds above what the other changes', 'Tea', 'Milk\nTea', 'Green tea', 'Milk\nGreen tea'],
  ['both change a word', 'Order tea', 'Order milk', 'Order jam', 'Order milk\nOrder jam'],
  ['both write on in a word', 'Order tea', 'Order teacups', 'Order teapots', 'Order teacups\nOrder teapots'],
  ['both write on after a space', 'Order ', 'Order tea', 'Order milk', 'Order tea\nOrder milk'],
  ['one empties it', 'Tea', '', 'Green tea', 'Green tea'],
  ['one takes back what they wrote', 'Tea (Ben)', 'Tea on Monday (Ben)', 'Tea', 'Tea on Monday'],
])('%s: no word is lost, and none stands there twice', (_, before, theirs, own, both) => {
  expect(bothTexts(before, theirs, own)).toBe(both);
});
