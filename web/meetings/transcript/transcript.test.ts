/*
 * Checks the transcript's search and its layout in rows. Search texts are folded first, and the
 * offsets found are then used on the unfolded text; rows are turned into short strings so that
 * order and headings can be compared at once.
 */
import { expect, test } from 'vitest';
import { type Line, transcriptRows } from './rows.ts';
import { asSearched, folded, linesWith, markedPieces, matchesIn, wholeText } from './search.ts';

/**
 * Cuts the matches out of the original text, so a case fails if folding shifts the offsets, as a
 * combining accent could.
 */
const found = (text: string, words: string) =>
  matchesIn(folded(text), asSearched(words), text.length).map(({ start, end }) => text.slice(start, end));

test.each([
  ['José met JOSÉ and Jose\u0301.', 'Jose', ['José', 'JOSÉ', 'Jose\u0301']],
  ['Café au lait', 'cafe  au ', ['Café au']],
  ['aaaa', 'aa', ['aa', 'aa']],
  ['İstanbul 𝒳 café', 'cafe', ['café']],
  ['Anything', '  ', []],
])('in “%s” the words “%s” find %j', (text, words, matches) => {
  expect(found(text, words)).toEqual(matches);
});

test('a search through the whole meeting tells the line of each match', () => {
  // The first line matches twice and so gives 0 twice. “ca” and “fé” on neighbouring lines must
  // not join into a match.
  const lines = ['Café, café', 'Nothing', 'so ca', 'fé CAFE'].map((text) => ({ text }));
  expect(linesWith(wholeText(lines), asSearched('cafe'))).toEqual([0, 0, 3]);
});

test('a match is marked apart from the one at which the person stands', () => {
  const matches = matchesIn(folded('one two one'), 'one', 11);
  expect(markedPieces('one two one', matches, 1)).toEqual([
    { text: 'one', mark: 'match' },
    { text: ' two ', mark: 'none' },
    { text: 'one', mark: 'current' },
  ]);
});

test('blocks begin with each speaker and after each pause, and a search ignores pauses', () => {
  const at = '2026-11-03T10:00:00Z';
  const line = (seq: number, name: string | null, me = false): Line => ({
    seq,
    who: { label: 'Speaker', name, me },
    text: '',
    at,
  });
  const lines = [line(4, 'Ann', true), line(1, null, true), line(2, 'Ben'), line(3, 'Ben')];
  const gap = (afterSeq: number | null) => ({ from: at, to: at, afterSeq });
  const shown = (seqs: number[] | null) =>
    transcriptRows(lines, [gap(2), gap(99), gap(null)], seqs && new Set(seqs)).map((row) =>
      'gap' in row ? `pause ${row.gap.afterSeq}` : `${row.line.seq}${row.head ? ' head' : ''}`,
    );
  expect(shown(null)).toEqual(['pause null', '4 head', '1', '2 head', 'pause 2', '3 head', 'pause 99']);
  expect(shown([2, 3])).toEqual(['2 head', '3']);
});
