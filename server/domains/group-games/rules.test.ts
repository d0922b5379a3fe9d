/*
 * Plays whole games through the rule objects alone, with no database, clock or network. Each call
 * takes a play and returns the next one, and the tests look at it through what a viewer may see
 * and through the merits that rank the players. Earlier plays are used again as starting points,
 * so rules that changed a play in place would break later steps. Material drawn by chance is
 * either read from the state or replaced by known words and numbers.
 */
import { expect, test } from 'vitest';
import type { GroupGameOptions, GroupMove } from '#shared/rules/games.ts';
import { generalQuestions } from './channel/general-questions.ts';
import { isRight, sketchRules } from './channel/sketch-rules.ts';
import { sketchWords } from './channel/sketch-words.ts';
import type { Begin, Play } from './group-rules.ts';
import { cagesRules, placeRules } from './puzzles/puzzle-race.ts';
import { targetRules } from './sums/target-rules.ts';
import { anagramRules } from './words/anagram.ts';
import { ladderRules } from './words/ladder.ts';
import { gridRules } from './words/letter-grid.ts';

/**
 * The game begins at 0, so the small times passed to later moves can be read straight off the
 * merits, such as -5 for a move at 5.
 */
const given = (options: GroupGameOptions = {}): Begin => ({
  players: ['ann', 'ben'],
  options,
  at: 0,
  organizationId: 'tea',
});

/** With a material that the test knows. */
const withState = <State>(play: Play<State>, known: Partial<State>): Play<State> => ({
  ...play,
  state: { ...play.state, ...known },
});

test('a puzzle is won by whoever fills it first, and shows its solution to nobody who still tries', () => {
  const start = cagesRules.begin(given({ size: 4 }));
  const { solution } = start.state;
  // Plays the whole solution cell by cell at one time. The 4 by 4 puzzle takes 16 moves, and the
  // last of them finishes it for that player.
  const fill = (play: typeof start, player: string, at: number) =>
    solution.reduce(
      (next, value, cell) => cagesRules.move(next, player, { type: 'set', cell, value }, at),
      play,
    );
  const solved = fill(start, 'ann', 5);
  expect(cagesRules.view(solved, 'ann')).toMatchObject({ done: true, solution: null });
  // The very same object comes back, so a move after finishing neither spoils the grid nor makes a
  // new state.
  expect(cagesRules.move(solved, 'ann', { type: 'set', cell: 0, value: 0 }, 6)).toBe(solved);
  expect(cagesRules.view(solved, 'ben')).toMatchObject({
    done: false,
    solution: null,
    others: [{ id: 'ann', filled: 16, done: true }],
  });
  // With ben done nobody is left trying, so the game ends without its time running out, and even a
  // viewer who is no player sees the solution.
  const over = fill(solved, 'ben', 9);
  expect([over.isOver, cagesRules.view(over, null).solution]).toEqual([true, solution]);
  // The operator compares both lists as strings, and “1,-5” comes before “1,-9”, so this is false
  // although ann was faster. It does not give the order of merit.
  expect(cagesRules.merit(over, 'ann') > cagesRules.merit(over, 'ben')).toBe(false);
  expect([cagesRules.merit(over, 'ann'), cagesRules.merit(over, 'ben')]).toEqual([
    [1, -5],
    [1, -9],
  ]);
});

test('checks count what is wrong, hints put it right, and given digits stay', () => {
  const start = placeRules.begin(given({ difficulty: 'hard' }));
  const { solution, puzzle } = start.state;
  // A 0 among the givens marks a cell that the player has to fill.
  const open = puzzle.givens.indexOf(0);
  const fixed = puzzle.givens.findIndex((digit) => digit > 0);
  // The digit after the right one, with 9 going round to 1: 4 becomes 5 and 9 becomes 1. So it
  // stays within 1 to 9 and is wrong for every solution.
  const wrong = { type: 'set', cell: open, value: ((solution[open] ?? 0) % 9) + 1 } as const;
  const checked = placeRules.move(placeRules.move(start, 'ann', wrong, 1), 'ann', { type: 'check' }, 2);
  expect(placeRules.view(checked, 'ann').wrong).toBe(1);
  expect(() => placeRules.move(start, 'ann', { ...wrong, cell: fixed }, 1)).toThrow('not allowed');
  const hint = { type: 'hint' } as const;
  const helped = [1, 2, 3].reduce((play, at) => placeRules.move(play, 'ann', hint, at), start);
  // Only the three hinted digits are counted, so the player's grid does not include the givens.
  expect(placeRules.view(helped, 'ann').grid?.filter((digit) => digit > 0)).toHaveLength(3);
  expect(() => placeRules.move(helped, 'ann', hint, 4)).toThrow('no hints left');
  // Giving up shows the solution to ann alone, because ben can still solve the puzzle.
  const gaveUp = placeRules.move(start, 'ann', { type: 'give_up' }, 1);
  expect([placeRules.view(gaveUp, 'ann').solution, placeRules.view(gaveUp, 'ben').solution]).toEqual([
    solution,
    null,
  ]);
});

test('a word that two found earns nothing in Letter Grid, and something in Anagram Sprint', () => {
  // Runs the same finds under both rules, with letters that give cat and coat but not dog. Ben's
  // capitals count as the same word, and ann's second coat is ignored, which leaves her at two
  // words.
  const find = (rules: typeof gridRules | typeof anagramRules, letters: string) => {
    const start = withState(rules.begin(given()), { letters });
    const moves = [
      ['ann', 'cat'],
      ['ben', 'CAT'],
      ['ann', 'coat'],
      ['ann', 'coat'],
    ] as const;
    const play = moves.reduce(
      (next, [player, word]) => rules.move(next, player, { type: 'word', word }, 1),
      start,
    );
    expect(rules.view(play, 'ben')).toMatchObject({
      mine: ['cat'],
      counts: [{ id: 'ann', n: 2 }],
      results: null,
    });
    // The two refusals differ: the letters lack dog, while they do give tac, which then fails as
    // no word.
    expect(() => rules.move(play, 'ben', { type: 'word', word: 'dog' }, 1)).toThrow('do not give');
    expect(() => rules.move(play, 'ben', { type: 'word', word: 'tac' }, 1)).toThrow('not in the word list');
    const over = rules.timeUp(play, 2);
    return [rules.merit(over, 'ann')[0], rules.merit(over, 'ben')[0]];
  };
  // Cat and coat are worth one point each. Here cat cancels out for both, so ann keeps 1 for coat;
  // below, cat counts for both, which makes 2 and 1.
  expect(find(gridRules, 'catsorendigibulb')).toEqual([1, 0]);
  expect(find(anagramRules, 'catoxyz')).toEqual([2, 1]);
});

test('a ladder goes a letter at a time; fewer steps win, then the faster ones', () => {
  const start = withState(ladderRules.begin(given()), { from: 'cold', to: 'warm', par: 4 });
  const climb = (play: typeof start, player: string, at: number, ...words: string[]) =>
    words.reduce((next, word) => ladderRules.move(next, player, { type: 'step', word }, at), play);
  expect(() => climb(start, 'ann', 1, 'warm')).toThrow('Change one letter of “cold”');
  expect(() => climb(start, 'ann', 1, 'colx')).toThrow('not in the word list');
  // The second cord repeats the last word and is no step. Undo takes core away, so a single cord
  // is left; had the repeat counted, there would be two.
  const back = ladderRules.move(climb(start, 'ann', 1, 'cord', 'cord', 'core'), 'ann', { type: 'undo' }, 2);
  expect(ladderRules.view(back, 'ann').mine).toEqual(['cord']);
  const first = climb(back, 'ann', 3, 'card', 'ward', 'warm');
  expect(ladderRules.view(first, 'ben')).toMatchObject({
    results: null,
    others: [{ id: 'ann', done: true, steps: 4 }],
  });
  // Both climbs take 4 steps at a par of 4, so score and step count are equal and only the arrival
  // times, 3 and 9, separate them. Ben's arrival is the last one missing and ends the game.
  const over = climb(first, 'ben', 9, 'cord', 'word', 'ward', 'warm');
  expect([over.isOver, ladderRules.merit(over, 'ann'), ladderRules.merit(over, 'ben')]).toEqual([
    true,
    [10, -4, -3],
    [10, -4, -9],
  ]);
});

test('the first right sum has the round, a wrong one is a try, and three rounds are enough', () => {
  // 8 / 3 is no whole number: 3 - 8 / 3 is 1/3, and 8 divided by that is 24. Rounded arithmetic
  // could miss it.
  const puzzle = { numbers: [8, 3, 8, 3], target: 24, solution: '8 / (3 - 8 / 3)' };
  // The same puzzle stands in all five places, so one solution wins whichever round is running.
  let play = withState(targetRules.begin(given()), { puzzles: Array.from({ length: 5 }, () => puzzle) });
  const answer = (player: string, expr: string) => {
    play = targetRules.move(play, player, { type: 'answer', expr }, 1);
  };
  // This comes to 22, so it is kept as a try and the round goes on.
  answer('ben', '8 + 8 + 3 + 3');
  expect(targetRules.view(play, 'ben')).toMatchObject({ myTries: 1, current: { target: 24 } });
  for (let round = 1; round <= 3; round++) {
    answer('ann', puzzle.solution);
    // Too late: the round is over.
    answer('ben', puzzle.solution);
    // The third win ends the game at once, so only the first two rounds have a pause for timeUp to
    // end.
    if (round < 3) {
      expect(targetRules.view(play, 'ben').current).toBeNull();
      play = targetRules.timeUp(play, 2);
      expect(play.phase).toBe(`round ${round + 1} of 5`);
    }
  }
  expect([play.isOver, targetRules.merit(play, 'ann'), targetRules.merit(play, 'ben')]).toEqual([
    true,
    [3],
    [0],
  ]);
});

test('everyone draws once; when the drawer leaves, the next one has the turn', () => {
  const start = sketchRules.begin({ ...given(), players: ['ann', 'ben', 'cleo', 'dan'] });
  const [first = '', second = '', third = ''] = start.state.drawers;
  // The second drawer is taken out as well, so that the turn has to pass over somebody who is no
  // longer there.
  const players = start.players.filter((id) => id !== first && id !== second);
  const left = sketchRules.leave?.({ ...start, players }, first, 1) ?? start;
  expect(sketchRules.view(left, third)).toMatchObject({ drawer: null, word: null });
  // Leaving ended the first round and began a pause. The end of that pause skips round 2, whose
  // drawer is gone, and goes on to round 3.
  const next = sketchRules.timeUp(left, 2);
  expect([next.phase, sketchRules.view(next, third).drawer]).toEqual(['round 3 of 4', third]);
  // One call ends round 3 and the other its pause, so the last round is running when time runs out
  // below.
  const last = sketchRules.timeUp(sketchRules.timeUp(next, 3), 4);
  expect(sketchRules.timeUp(last, 5).isOver).toBe(true);
});

test('what was drawn in the last moment of a round still comes onto the paper', () => {
  const start = sketchRules.begin({ ...given(), players: ['ann', 'ben', 'cleo'] });
  const [drawer = '', next = ''] = start.state.drawers;
  const stroke: GroupMove<'sketch'> = { type: 'stroke', strokes: [{ c: 'k', w: 2, p: [1, 1] }] };
  const draw = (play: typeof start, player: string) => sketchRules.move(play, player, stroke, 1);
  // Time is up before either stroke arrives. The one from the drawer of that round is still taken,
  // while the next drawer's is dropped without an error.
  const pause = draw(draw(sketchRules.timeUp(start, 1), drawer), next);
  expect(sketchRules.view(pause, next).strokes).toHaveLength(1);
  // Once the pause is over the turn has passed on, and a stroke from the earlier drawer is
  // refused.
  expect(() => draw(sketchRules.timeUp(pause, 2), drawer)).toThrow('not your turn');
});

test('a guess is right with other words around it, and not inside of another word', () => {
  // The last guess contains the letters of “hot dog” in a row, but inside of “shot” and “dogma”.
  const guesses = ['Hot-Dog!', 'hotdog', 'two hot dogs', 'hot', 'dog', 'shot dogma'];
  expect(guesses.filter((guess) => isRight(guess, 'hot dog'))).toEqual([
    'Hot-Dog!',
    'hotdog',
    'two hot dogs',
  ]);
  expect(isRight('education', 'cat')).toBe(false);
  // Whoever reads these knows the word.
  const telling = [
    ['a hotdog', 'hot dog'],
    ['strawberries?', 'strawberry'],
    ['knives', 'knife'],
    ['one grape', 'grapes'],
  ] as const;
  // Keeps the pairs that were not accepted, so a failure names them. Singular and plural count as
  // the same word, in both directions.
  expect(telling.filter(([guess, word]) => !isRight(guess, word))).toEqual([]);
});

test('questions and words fit, and none comes twice', () => {
  expect(generalQuestions.length).toBeGreaterThanOrEqual(200);
  expect(new Set(generalQuestions.map(([question]) => question)).size).toBe(generalQuestions.length);
  // Fewer than four different answers means that one is missing or comes twice.
  expect(generalQuestions.filter(([, ...answers]) => new Set(answers).size < 4)).toEqual([]);
  // A word is listed if it has anything but small letters and spaces, or if its first place in the
  // list is not its own, which makes it a repeat.
  expect(
    sketchWords.filter((word, place) => !/^[a-z ]+$/.test(word) || sketchWords.indexOf(word) !== place),
  ).toEqual([]);
});
