import { expect, test } from 'vitest';
import type { GroupGame } from '#shared/records/group-games.ts';
import { groupPhaseText, groupStatus, playersText } from './group-words.ts';
import { pathAfter } from './kinds/letter-path.ts';
import { answerIn } from './kinds/math-sprint-board.tsx';
import { newestGame } from './use-group-game.ts';

const ann = { membershipId: 'ann', name: 'Ann' };
const gameWith = (more: Partial<GroupGame>): GroupGame =>
  ({
    kind: 'sprint',
    life: 'playing',
    outcome: null,
    host: ann,
    players: [{ person: ann, score: 0, rank: null }],
    winners: [],
    me: true,
    max: 20,
    phase: 'playing',
    version: 7,
    can: { join: false, leave: true, start: false, cancel: false, move: true },
    ...more,
  }) as GroupGame;

test.each([
  ['question 3 of 10', 'Question 3 of 10'],
  ['round 1 of 5', 'Round 1 of 5'],
  ['over', 'Finished'],
  ['bonus', 'Bonus'],
  ['constructor', 'Constructor'],
  ['', 'Playing'],
])('the phase “%s” reads “%s”', (phase, text) => {
  expect(groupPhaseText(phase)).toBe(text);
});

test.each<[string, Partial<GroupGame>]>([
  ['Waiting for players (1 of 20)', { life: 'open' }],
  ['Ann won', { life: 'finished', outcome: 'done', winners: [ann] }],
  ['Finished', { life: 'finished', outcome: 'done' }],
  ['Expired', { life: 'finished', outcome: 'expired' }],
])('a game says “%s”', (text, game) => {
  expect(groupStatus(gameWith(game)).text).toBe(text);
});

test('whoever could still join is told that they have not', () => {
  expect(playersText(gameWith({ me: false }))).toBe('1 player · you have not joined');
  expect(playersText(gameWith({ me: false, life: 'finished' }))).toBe('1 player');
});

test('an answer that arrives late does not turn the game back', () => {
  const [older, newer, same] = [6, 7, 7].map((version) => gameWith({ version }));
  expect(newestGame(newer, older)).toBe(newer);
  expect(newestGame(newer, undefined, same)).toBe(same);
});

test('tapped letters touch each other, and the last one is taken back', () => {
  const path = [0, 5, 10];
  expect([0, 10, 8, 15].map((tile) => pathAfter(path, tile))).toEqual([path, [0, 5], path, [0, 5, 10, 15]]);
  // The end of one row does not touch the beginning of the next.
  expect(pathAfter([3], 4)).toEqual([3]);
});

test('only whole numbers of four digits are answers', () => {
  expect(['3.5', '10000', '-9999', ' ', '07'].map(answerIn)).toEqual([null, null, -9999, null, 7]);
});
