/** The Recess page: open games, the scoreboard and the puzzles of the day. */
import type { GroupGameKind, TwoPlayerKind } from '../vocabulary/games.ts';

/** GET /recess/mine: a game that is not over and that the reader plays. */
export type OpenGame = {
  conversationId: string;
  messageId: string;
  kind: TwoPlayerKind | GroupGameKind;
  /** In English. */
  name: string;
  /** Who else plays. Null while nobody does. */
  with: string | null;
  /** The reader is to move. */
  yourMove: boolean;
};

/** GET /recess/scoreboard */
export type Scoreboard = {
  /** The first ten, with all who share the last rank among them. */
  rows: ScoreboardRow[];
  /** The reader's own. Null while no game of theirs is over. */
  me: ScoreboardRow | null;
  /** The first of each game in the month before this one. Several may share that. */
  champions: { kind: TwoPlayerKind; person: { name: string } }[];
};

export type ScoreboardRow = {
  rank: number;
  person: { membershipId: string; name: string };
  wins: number;
  draws: number;
  losses: number;
  /** In the chosen game; null for all games together. */
  rating: number | null;
  /** The games of which they are last month's champion. */
  champion: TwoPlayerKind[];
};

/** GET /recess/daily/ladder */
export type DailyLadder = {
  /** Whose ladder it is, by the organization's clocks: 2026-11-03. */
  day: string;
  from: string;
  to: string;
  /** The fewest steps that lead there. */
  par: number;
  /** How many days in a row the reader has climbed one. Today counts once it is done, and ends nothing before. */
  streak: number;
  /** Their fewest steps so far. */
  best: number | null;
  result: { done: boolean; steps: number } | null;
};

/** GET /recess/daily/warmup */
export type DailyWarmup = {
  day: string;
  today: { score: number; seconds: number } | null;
  best: number | null;
  recent: WarmupDay[];
  puzzles: WarmupPuzzle[];
};

export type WarmupDay = { day: string; score: number };

export type WarmupPuzzle =
  /** The answer is one of the options. */
  | { type: 'next'; seq: number[]; options: number[] }
  /** The answer is "a" or "b". */
  | { type: 'bigger'; a: string; b: string }
  /** The answer is the place of the one that does not belong, from 0. */
  | { type: 'odd'; items: number[] }
  /** The answer is the list of cells, which show for so long. */
  | { type: 'grid'; cells: number[]; showMs: number };

export type WarmupAnswer = number | string | number[];
