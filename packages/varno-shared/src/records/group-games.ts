/** Games for a whole conversation, as one reader may see them. Times within a `view` are in ms, by the server's clock. */
import type { GroupGameKind, PlaceDifficulty, SketchColourKey, SketchWidthKey } from '../vocabulary/games.ts';

export type GroupGamePerson = { membershipId: string; name: string };

type GroupGamePlayer = {
  person: GroupGamePerson;
  score: number;
  /** Once the game is over; never of those who got nothing. */
  rank: number | null;
};

export type GroupGameOf<Kind extends GroupGameKind> = {
  kind: Kind;
  /** In English. */
  name: string;
  life: 'open' | 'playing' | 'finished';
  /** How it ended. */
  outcome: 'done' | 'expired' | 'cancelled' | null;
  host: GroupGamePerson;
  players: GroupGamePlayer[];
  winners: GroupGamePerson[];
  /** The reader plays. */
  me: boolean;
  /** The most players. */
  max: number;
  /** While playing: "round 2 of 5", or a word such as "voting". */
  phase: string;
  /** When the phase ends. */
  endsAt: string | null;
  /** The server's clock when this was answered. */
  now: string;
  /** Rises with every change. */
  version: number;
  /** Null before the game has begun. */
  view: GroupViews[Kind] | null;
  can: { join: boolean; leave: boolean; start: boolean; cancel: boolean; move: boolean };
};

export type GroupGame = { [Kind in GroupGameKind]: GroupGameOf<Kind> }[GroupGameKind];

/** A cage's cells make its target with the operator; "=" stands for a cage of one cell. */
export type Cage = { cells: number[]; target: number; op: '=' | '+' | '-' | 'x' | '/' };

type PuzzleView = {
  /** The reader's own entries, row by row; 0 is empty. Absent for those who watch. */
  grid?: number[];
  /** Once it is shown. */
  solution: number[] | null;
  /** The reader has solved it. */
  done: boolean;
  /** How many of their entries were wrong when they last asked; null since they changed one. */
  wrong: number | null;
  hintsLeft: number;
  others: { id: string; filled: number; done: boolean }[];
};

export type FoundWord = { word: string; points: number };

type WordRaceView<Word extends FoundWord> = {
  endsAt: number | null;
  /** The reader's own words. */
  mine: string[];
  /** How many words the others have found. */
  counts: { id: string; n: number }[];
  /** Once it is over. */
  results: { id: string; words: Word[] }[] | null;
};

export type SketchStroke = {
  c: SketchColourKey;
  w: SketchWidthKey;
  /** x and y of each point in turn. */
  p: number[];
};

/** What a reader sees of each kind. */
export type GroupViews = {
  place: PuzzleView & { givens: number[]; difficulty: PlaceDifficulty };
  cages: PuzzleView & { size: number; cages: Cage[] };
  target: {
    /** Null between two rounds. */
    current: { numbers: number[]; target: number; endsAt: number } | null;
    myTries: number;
    history: { numbers: number[]; target: number; winner: string | null; solution: string }[];
  };
  sprint: {
    endsAt: number | null;
    question: string | null;
    /** The number of the question, from 0. */
    i: number;
    right: number;
    wrong: number;
    others: { id: string; right: number; i: number }[];
  };
  /** `shared`: somebody else found it too. */
  grid: WordRaceView<FoundWord & { shared: boolean }> & { letters: string[] };
  ladder: {
    from: string;
    to: string;
    /** The number of steps to aim at. */
    par: number;
    endsAt: number | null;
    mine: string[];
    done: boolean;
    others: { id: string; done: boolean; steps: number }[];
    /** Once it is over; `steps` is null for those who did not arrive. */
    results: { id: string; steps: string[] | null }[] | null;
  };
  anagram: WordRaceView<FoundWord> & { letters: string };
  trivia: {
    phase: 'lobby' | 'ready' | 'ask' | 'reveal' | 'done';
    question: { q: string; answers: string[] } | null;
    i: number;
    endsAt: number | null;
    answered: number;
    mine: number | null;
    /** Once it is revealed. */
    correct: number | null;
  };
  truths: {
    phase: 'lobby' | 'writing' | 'voting' | 'reveal';
    teller: string;
    endsAt: number | null;
    statements: string[] | null;
    votes: number;
    myVote: number | null;
    /** Both once they are revealed. */
    lie: number | null;
    votesBy: Record<string, number> | null;
  };
  sketch: {
    /** For whoever draws it. */
    word: string | null;
    hint: string | null;
    /** Null between two rounds. */
    drawer: string | null;
    endsAt: number | null;
    strokes: SketchStroke[];
    guessed: string[];
    feed: { id: string; text: string }[];
    history: { drawer: string; word: string; guessed: number }[];
  };
  break: {
    endsAt: number | null;
    pairs: [string, string][];
    waiting: string | null;
    partner: string | null;
    /** The messages of the games that pairs have started, by `pairKey` (games/pair-key.ts). */
    started: Record<string, string>;
  };
};

declare module './chat.ts' {
  interface MessageCards {
    groupGame: GroupGame;
  }
}

/** The organization's own for Vavado Trivia. */
export type TriviaQuestion = {
  id: string;
  question: string;
  answers: string[];
  /** Which of the four is right, from 0. */
  correct: number;
};
