/*
 * Looks up names among a few people who share first names, accents or a nickname, and compares
 * whom `nameFinder` answers, in list order.
 */
import { expect, test } from 'vitest';
import { nameFinder } from './called.ts';

const people = [
  'Ben Marlow',
  'Ben Ray',
  'Ana María Silva',
  'José Ortiz',
  'Kim Ben',
  'Ann B. Lee',
  'محمد علي',
  'Ann',
].map((name) => ({ name, nickname: name === 'José Ortiz' ? 'Pepe' : null }));

// "ben" leaves out Kim Ben, because beginnings of names win over later words.
test.each([
  ['Ben Marlow', ['Ben Marlow']],
  ['ben', ['Ben Marlow', 'Ben Ray']],
  ['Marlow', ['Ben Marlow']],
  ['Ana Maria', ['Ana María Silva']],
  ['ana silva', ['Ana María Silva']],
  ['Jose', ['José Ortiz']],
  ['Pepe', ['José Ortiz']],
  ['محمد', ['محمد علي']],
  // Whoever is called nothing else could not be named otherwise.
  ['Ann', ['Ann']],
  ['Ann Lee', ['Ann B. Lee']],
  ['b', []],
  ['Ben Ortiz', []],
])('%s', (said, names) => {
  expect(nameFinder(people)(said).map(({ name }) => name)).toEqual(names);
});
