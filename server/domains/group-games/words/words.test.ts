import { expect, test } from 'vitest';
import { makeLadder } from '../public/word-ladder.ts';
import { commonWords, isWord } from '../public/word-list.ts';
import { isMadeOf, makeAnagram } from './anagram.ts';
import { isInGrid, makeLetterGrid } from './letter-grid.ts';

test('known words are there in every spelling, slurs and names are not', () => {
  const known = ['colour', 'color', 'cat', 'horseshoe', 'niggle', 'therapist'];
  // The known words are near misses of the unwelcome beginnings. Of the others, "Paris" fails for
  // its capital, "don't" for its apostrophe and "at" for having fewer than three letters.
  expect(
    [...known, 'faggot', 'spastics', 'gypsies', 'whitey', 'Paris', "don't", 'at'].filter(isWord),
  ).toEqual(known);
  expect(commonWords().length).toBeGreaterThan(20_000);
});

test('a word in the grid goes from neighbour to neighbour and uses no tile twice', () => {
  const letters = ['cats', 'oren', 'digi', 'bulb'].join('');
  // "stare" bends down from a to r, and "bulb" has two tiles for its b. "tat" and "erase" need a
  // second t and e, "toad" and "ratio" jump between tiles that do not touch, and "quiz" has no q.
  const words = ['cats', 'stare', 'bulb', 'tat', 'toad', 'ratio', 'erase', 'quiz'];
  expect(words.filter((word) => isInGrid(letters, word))).toEqual(['cats', 'stare', 'bulb']);
});

test('an anagram takes each letter as often as it is there', () => {
  expect(['letter', 'tree', 'settle', 'steel'].filter((word) => isMadeOf('lettersn', word))).toEqual([
    'letter',
    'tree',
    'settle',
    'steel',
  ]);
  // There is one s to take, and "settles" needs two.
  expect(isMadeOf('letters', 'settles')).toBe(false);
});

test('each game has something to find', () => {
  const grid = makeLetterGrid();
  expect(commonWords().filter((word) => isInGrid(grid, word)).length).toBeGreaterThan(50);
  expect(makeAnagram()).toMatch(/^[a-z]{7}$/);
  const { from, to, par } = makeLadder();
  expect(from).not.toBe(to);
  // When a step changes one letter, a ladder needs at least as many steps as there are places that
  // differ: four from "cold" to "warm".
  expect(Array.from(from).filter((letter, place) => letter !== to[place]).length).toBeLessThanOrEqual(par);
});
