/** The break games: what can be played, how long it takes and what players may choose. */
import { type Word, wordKey } from '../words.ts';

export const TWO_PLAYER_KINDS = [
  'xo',
  'four',
  'dots',
  'checkers',
  'rps',
  'chess',
  'flip',
  'five',
  'mancala',
  'fleet',
  'code',
] as const;
export type TwoPlayerKind = (typeof TWO_PLAYER_KINDS)[number];

export const GROUP_GAME_KINDS = [
  'place',
  'cages',
  'target',
  'sprint',
  'grid',
  'ladder',
  'anagram',
  'trivia',
  'truths',
  'sketch',
  'break',
] as const;
export type GroupGameKind = (typeof GROUP_GAME_KINDS)[number];

/** `minutes` is how long a game usually takes. */
type GameEntry = { name: Word; minutes: number; about: Word };

/** `min` and `max` are the fewest and the most players, `group` is where the game is listed. */
type GroupGameEntry = GameEntry & {
  min: number;
  max: number;
  group: 'math' | 'channel' | 'break';
};

export const twoPlayerGames: Readonly<Record<TwoPlayerKind, GameEntry>> = {
  xo: {
    name: wordKey('Noughts & Crosses'),
    minutes: 1,
    about: wordKey('Three in a row on a 3 x 3 grid.'),
  },
  four: {
    name: wordKey('Four in a Row'),
    minutes: 3,
    about: wordKey('Drop discs into a 7 x 6 frame; first line of four wins.'),
  },
  dots: {
    name: wordKey('Dots & Boxes'),
    minutes: 4,
    about: wordKey('Draw lines; close a box to claim it and go again.'),
  },
  checkers: {
    name: wordKey('Checkers'),
    minutes: 10,
    about: wordKey('8 x 8 draughts with forced jumps and kings.'),
  },
  rps: {
    name: wordKey('Rock Paper Scissors'),
    minutes: 1,
    about: wordKey('Best of three, both pick in secret, revealed together.'),
  },
  chess: {
    name: wordKey('Chess'),
    minutes: 20,
    about: wordKey(
      'Full rules: castling, en passant, promotion, and draws by repetition or the fifty-move rule. Play in one sitting or one move whenever you are free.',
    ),
  },
  flip: {
    name: wordKey('Flip'),
    minutes: 8,
    about: wordKey('Trap discs between yours to flip them on an 8 x 8 board. Most discs at the end wins.'),
  },
  five: {
    name: wordKey('Five in a Row'),
    minutes: 5,
    about: wordKey('Exactly five stones in a line on a 15 x 15 grid wins.'),
  },
  mancala: {
    name: wordKey('Mancala'),
    minutes: 5,
    about: wordKey('Sow seeds around six pits and a store; capture the most.'),
  },
  fleet: {
    name: wordKey('Hidden Fleet'),
    minutes: 8,
    about: wordKey('Place five ships in secret, then call shots on the other grid.'),
  },
  code: {
    name: wordKey('Code Crack'),
    minutes: 4,
    about: wordKey('Set a four-colour code; the other has ten tries to crack it from hints. Then swap.'),
  },
};

export const groupGames: Readonly<Record<GroupGameKind, GroupGameEntry>> = {
  place: {
    name: wordKey('Number Place'),
    minutes: 15,
    about: wordKey(
      'The 9 x 9 number puzzle: every row, column and box holds 1 to 9. Alone, or a race on the same puzzle.',
    ),
    min: 1,
    max: 2,
    group: 'math',
  },
  cages: {
    name: wordKey('Cage Sums'),
    minutes: 6,
    about: wordKey('Fill the grid so each boxed group reaches its target with + - x or /. Alone, or a race.'),
    min: 1,
    max: 2,
    group: 'math',
  },
  target: {
    name: wordKey('Target Number'),
    minutes: 3,
    about: wordKey(
      'Four numbers and a target: reach it with + - x /. First right answer wins the round. Best of five.',
    ),
    min: 2,
    max: 20,
    group: 'math',
  },
  sprint: {
    name: wordKey('Math Sprint'),
    minutes: 1,
    about: wordKey('Sixty seconds of quick sums, side by side.'),
    min: 2,
    max: 20,
    group: 'math',
  },
  grid: {
    name: wordKey('Letter Grid'),
    minutes: 3,
    about: wordKey('A 4 x 4 grid of letters: find words of three or more letters by joining neighbours.'),
    min: 2,
    max: 50,
    group: 'channel',
  },
  ladder: {
    name: wordKey('Word Ladder Race'),
    minutes: 2,
    about: wordKey(
      'Turn one four-letter word into another, one letter at a time. Fewest steps, then fastest.',
    ),
    min: 2,
    max: 50,
    group: 'channel',
  },
  anagram: {
    name: wordKey('Anagram Sprint'),
    minutes: 2,
    about: wordKey('Seven letters, ninety seconds, as many words as you can.'),
    min: 2,
    max: 50,
    group: 'channel',
  },
  trivia: {
    name: wordKey('Vavado Trivia'),
    minutes: 5,
    about: wordKey("Ten timed questions: the general set, your vavado's own questions, or both."),
    min: 2,
    max: 50,
    group: 'channel',
  },
  truths: {
    name: wordKey('Two Truths, One Lie'),
    minutes: 5,
    about: wordKey('One person writes three statements; the channel votes on the lie.'),
    min: 3,
    max: 50,
    group: 'channel',
  },
  sketch: {
    name: wordKey('Sketch & Guess'),
    minutes: 8,
    about: wordKey('One draws a secret word on the card; the others type guesses. Everyone gets a turn.'),
    min: 3,
    max: 12,
    group: 'channel',
  },
  break: {
    name: wordKey('Break together'),
    minutes: 10,
    about: wordKey('A ten-minute break for the channel. Join, get paired up, play a quick game.'),
    min: 1,
    max: 50,
    group: 'break',
  },
};

/** What two colleagues who are paired up in a break may play. */
export const breakGameKinds = ['xo', 'four', 'dots', 'rps', 'five', 'code'] as const;
export type BreakGameKind = (typeof breakGameKinds)[number];

export const placeDifficulties = ['easy', 'medium', 'hard'] as const;
export type PlaceDifficulty = (typeof placeDifficulties)[number];

export const cagesSizes = [4, 5, 6] as const;
export type CagesSize = (typeof cagesSizes)[number];

export const triviaSets = ['general', 'vavado', 'both'] as const;
export type TriviaSet = (typeof triviaSets)[number];

/** What a pawn may become, in small letters for both sides. */
export const chessPromotions = ['q', 'r', 'b', 'n'] as const;
export type ChessPromotion = (typeof chessPromotions)[number];

/** The ships of Hidden Fleet, in the order they are placed. */
export const fleetShipSizes = [5, 4, 3, 3, 2] as const;

/** A code of Code Crack is four indexes into this list. */
export const codeColours = ['red', 'orange', 'yellow', 'green', 'blue', 'purple'] as const;
export type CodeColour = (typeof codeColours)[number];
/** How often one may guess a code. */
export const codeGuessLimit = 10;

export const sketchColourKeys = ['k', 'r', 'g', 'b', 'y'] as const;
export type SketchColourKey = (typeof sketchColourKeys)[number];

export const sketchWidthKeys = [1, 2, 3] as const;
export type SketchWidthKey = (typeof sketchWidthKeys)[number];

/** Width and height of a sketch, in the units of its strokes. */
export const sketchCanvasUnits = 1000;
/** The most strokes that one move brings. */
export const strokeBatchMax = 20;
/** The most numbers of one stroke; each of its points has two. */
export const strokePointsMax = 128;

export const warmupPuzzlesPerDay = 8;
/** So many of a person's results are shown beside each other. */
export const warmupHistoryDays = 14;
/** The most steps of a daily ladder. */
export const dailyLadderMost = 30;

export const scoreboardPeriods = ['month', 'last', 'all'] as const;
export type ScoreboardPeriod = (typeof scoreboardPeriods)[number];

/** The most characters of what players write. */
export const gameTextLimits = {
  sum: 60,
  statement: 200,
  guess: 40,
  triviaQuestion: 300,
  triviaAnswer: 120,
} as const;

/** The choices for the minutes of games that a person has a day. */
export const recessMinuteChoices = [15, 30, 45, 60, 90, 120] as const;
