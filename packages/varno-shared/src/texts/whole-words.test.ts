/*
 * Tries the whole-word functions on short texts in several scripts: counting, replacing, listing,
 * selecting and spelling by sound. The cases sit at the edges of words, such as marks, signs,
 * accents, capitals and spaces. The tests share no state.
 */
import { expect, test } from 'vitest';
import {
  countWholeWord,
  expandToWord,
  heardWords,
  replaceHeardWord,
  replaceSelectedWord,
  replaceWordEverywhere,
  spellBySound,
  wordsStillIn,
} from './whole-words.ts';

test.each([
  ['cash flow', 'Cash   Flow, cash\nflow, cashflow, cash flows', 2],
  ['A12', 'A12 A123 BA12', 1],
  ['cafe', 'café cafés', 0],
  ['São', 'SÃO Paulo', 1],
  ['A+B', 'A+B (a+b) AAB', 2],
  ['कर', 'कर करी', 1],
  [' ', 'a b', 0],
])('"%s" stands in "%s" %i times', (word, text, times) => {
  expect(countWholeWord(text, word)).toBe(times);
});

test('the right word takes the place of the wrong one', () => {
  // As a plain replacement string, "$&" would put the found word back; here it has to arrive
  // literally.
  expect(replaceWordEverywhere('Quay and quay.', 'quay', '$&')).toBe('$& and $&.');
  expect(replaceSelectedWord('quay quay quay', 5, 9, 'quay', 'key')).toBe('quay key quay');
  // The text has changed since the word was selected.
  expect(replaceSelectedWord('The quay, the quay', 0, 4, 'quay', 'key')).toBe('The key, the quay');
  // The whole sound stands in this text, so both words go. In the next one it does not, and only
  // "zoom" is replaced.
  expect(replaceHeardWord('Zoom wheels are here', 'Zoom', 'zoom wheels', 'ZoomWheels')).toBe(
    'ZoomWheels are here',
  );
  expect(replaceHeardWord('The zoom is here', 'zoom', 'zoom wheels', 'Zum')).toBe('The Zum is here');
});

test('each word that was heard can be put right for as long as it stands in the text', () => {
  const words = heardWords('Hello, hello! I had crème brûlée at 5 o’clock.');
  // "I" and "5" are too short, and the second hello counts as the first, whose spelling is kept.
  expect(words).toEqual(['Hello', 'had', 'crème', 'brûlée', 'at', 'o’clock']);
  expect(wordsStillIn('hello-there: CRÈME at cost', words)).toEqual(['Hello', 'crème', 'at']);
});

test.each([
  ['five o’clock tea', 7, 9, 'o’clock'],
  ['all (cash) only', 4, 10, 'cash'],
  ['हिन्दी में', 1, 2, 'हिन्दी'],
  ['a --- b', 2, 5, ''],
])('selecting a part of "%s" means the whole word', (text, start, end, word) => {
  // Where no letter or digit is found, start and end meet and the slice is empty.
  const found = expandToWord(text, start, end);
  expect(text.slice(found.start, found.end)).toBe(word);
});

test('what sounds like a known word is written as that word', () => {
  const words = [
    { text: 'key', soundsLike: 'quay' },
    { text: 'Quai', soundsLike: 'Quay' },
    { text: 'Halvo Varno', soundsLike: 'varno' },
    { text: 'Skyactiv', soundsLike: null },
  ];
  // The longer "Halvo Varno" matches first and stays, so the "Varno" inside it is not widened
  // again.
  expect(spellBySound('The quay is in Halvo Varno, not in Varno. Key?', words)).toBe(
    'The key is in Halvo Varno, not in Halvo Varno. Key?',
  );
});

test('what was put right is put right again where somebody did that', () => {
  const words = [
    { text: 'key', soundsLike: 'Kay' },
    { text: 'pair', soundsLike: 'pear' },
    { text: 'pear', soundsLike: 'pair' },
    // The team's.
    { text: 'Kay', soundsLike: 'quay' },
  ];
  // "quay" leads to "Kay" and on to "key". "pear" and "pair" lead to each other, so each takes one
  // step only.
  expect(spellBySound('The quay, a pear, a pair', words)).toBe('The key, a pair, a pear');
});
