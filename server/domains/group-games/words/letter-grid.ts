/** Letter Grid: words whose letters touch each other, in a grid of four by four. A word that two found earns nothing. */
import { cellsAlong, type Grid, neighbourSteps } from '#shared/games/grid.ts';
import { firstPhase, type GroupRules, over } from '../group-rules.ts';
import { below, type Random } from '../public/chance.ts';
import { commonWords, readWordsAhead } from '../public/word-list.ts';
import { type Finds, findsFor, pointsOf, sumOf, withWord } from './found-words.ts';

const GRID_MS = 180_000;
const grid: Grid = { rows: 4, columns: 4 };
/** A letter as often as words have it. Without q, which finds no u beside it. */
const LETTERS =
  'eeeeeeeeeeeaaaaaaaarrrrrrriiiiiiiooooooottttttnnnnnnsssssslllllcccdddduuuummmpppghhhbyfwkvxzj';
/** So many common words are enough for three minutes. */
const FEWEST_WORDS = 60;

const around = Array.from({ length: 16 }, (_, cell) =>
  neighbourSteps.flatMap((step) => cellsAlong(grid, cell, step).slice(0, 1)),
);

export const gridRules: GroupRules<'grid', Finds> = {
  prepare: readWordsAhead,
  begin: (given) => firstPhase(given, 'playing', GRID_MS, { letters: makeLetterGrid(), found: {} }),
  move: (play, player, { word }) => withWord(play, player, word, isInGrid),
  timeUp: (play) => over(play),
  merit: ({ isOver, state }, player) => [isOver ? sumOf((state.found[player] ?? []).map(worthIn(state))) : 0],
  view: (play, viewer) => ({
    letters: Array.from(play.state.letters),
    ...findsFor(play, viewer, worthIn(play.state)),
  }),
};

const worthIn = ({ found }: Finds) => {
  const everybodys = Object.values(found).flat();
  return (word: string) => {
    const shared = everybodys.indexOf(word) !== everybodys.lastIndexOf(word);
    return { word, points: shared ? 0 : pointsOf(word), shared };
  };
};

/** The letters of each common word, a bit for each. */
let lettersOfCommon: Int32Array | undefined;
const bitsOf = (word: string): number => {
  let bits = 0;
  for (let place = 0; place < word.length; place++) bits |= 1 << (word.charCodeAt(place) - 97);
  return bits;
};

export function makeLetterGrid(random?: Random): string {
  const common = commonWords();
  const bits = (lettersOfCommon ??= Int32Array.from(common, bitsOf));
  for (;;) {
    const letters = Array.from({ length: 16 }, () => LETTERS[below(LETTERS.length, random)]).join('');
    const missing = ~bitsOf(letters);
    const words = common.filter(
      (word, place) => ((bits[place] ?? 0) & missing) === 0 && isInGrid(letters, word),
    );
    if (words.length >= FEWEST_WORDS) return letters;
  }
}

/** Whether one can walk along the word from letter to letter, standing on none of them twice. */
export function isInGrid(letters: string, word: string): boolean {
  for (const letter of word) if (!letters.includes(letter)) return false;
  const walk = (cells: readonly number[], place: number, used: number): boolean =>
    place === word.length ||
    cells.some(
      (cell) =>
        letters[cell] === word[place] &&
        (used & (1 << cell)) === 0 &&
        walk(around[cell] ?? [], place + 1, used | (1 << cell)),
    );
  return walk([...around.keys()], 0, 0);
}
