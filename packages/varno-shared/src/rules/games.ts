/** Requests of the break games: invitations, moves, the daily puzzles and the organization's own questions. */
import { z } from 'zod';
import {
  breakGameKinds,
  cagesSizes,
  chessPromotions,
  codeColours,
  dailyLadderMost,
  fleetShipSizes,
  GROUP_GAME_KINDS,
  type GroupGameKind,
  gameTextLimits,
  placeDifficulties,
  scoreboardPeriods,
  sketchCanvasUnits,
  sketchColourKeys,
  sketchWidthKeys,
  strokeBatchMax,
  strokePointsMax,
  TWO_PLAYER_KINDS,
  type TwoPlayerKind,
  triviaSets,
  warmupPuzzlesPerDay,
} from '../vocabulary/games.ts';
import { attempt, day, id, optionalAttempt, text, trimmedText } from './form.ts';

const whole = (least: number, most: number) => z.int().min(least).max(most);

/** Cells are numbered row by row. */
const square = whole(0, 63);
const fleetCell = whole(0, 99);
const code = z.array(whole(0, codeColours.length - 1)).length(4);
const drawAnswer = z.object({ type: z.literal(['draw_offer', 'draw_accept', 'draw_decline']) });
const direction = z.enum(['h', 'v']);

/** The move of each two-player game. */
export const twoPlayerMoveRules = {
  xo: z.object({ cell: whole(0, 8) }),
  four: z.object({ col: whole(0, 6) }),
  dots: z.object({ dir: direction, r: whole(0, 4), c: whole(0, 4) }),
  checkers: z.discriminatedUnion('type', [
    z.object({ type: z.literal('move'), path: z.array(square).min(2).max(13) }),
    drawAnswer,
  ]),
  rps: z.object({ pick: z.enum(['rock', 'paper', 'scissors']) }),
  chess: z.discriminatedUnion('type', [
    z.object({
      type: z.literal('move'),
      from: square,
      to: square,
      promo: z.enum(chessPromotions).optional(),
    }),
    drawAnswer,
  ]),
  flip: z.discriminatedUnion('type', [
    z.object({ type: z.literal('place'), cell: square }),
    z.object({ type: z.literal('pass') }),
  ]),
  five: z.object({ cell: whole(0, 224) }),
  mancala: z.object({ pit: whole(0, 5) }),
  fleet: z.discriminatedUnion('type', [
    z.object({
      type: z.literal('place'),
      ships: z.array(z.object({ cell: fleetCell, dir: direction })).length(fleetShipSizes.length),
    }),
    z.object({ type: z.literal('fire'), cell: fleetCell }),
  ]),
  code: z.object({ type: z.literal(['set', 'guess']), code }),
} satisfies Record<TwoPlayerKind, z.ZodType>;
export type TwoPlayerMove<Kind extends TwoPlayerKind> = z.output<(typeof twoPlayerMoveRules)[Kind]>;

const puzzleHelp = z.object({ type: z.literal(['hint', 'check', 'give_up']) });
const foundWord = z.object({ type: z.literal('word'), word: text(3, 16) });
const ladderWord = text(4, 4);

const stroke = z.object({
  c: z.enum(sketchColourKeys),
  w: z.literal(sketchWidthKeys),
  p: z.array(whole(0, sketchCanvasUnits)).min(2).max(strokePointsMax),
});

/** The move of each group game. */
export const groupMoveRules = {
  place: z.discriminatedUnion('type', [
    z.object({ type: z.literal('set'), cell: whole(0, 80), value: whole(0, 9) }),
    puzzleHelp,
  ]),
  cages: z.discriminatedUnion('type', [
    z.object({ type: z.literal('set'), cell: whole(0, 35), value: whole(0, 6) }),
    puzzleHelp,
  ]),
  target: z.object({ type: z.literal('answer'), expr: text(1, gameTextLimits.sum) }),
  sprint: z.object({ type: z.literal('answer'), i: whole(0, 59), answer: whole(-9999, 9999) }),
  grid: foundWord,
  ladder: z.discriminatedUnion('type', [
    z.object({ type: z.literal('step'), word: ladderWord }),
    z.object({ type: z.literal('undo') }),
  ]),
  anagram: foundWord,
  trivia: z.object({ type: z.literal('answer'), i: whole(0, 9), choice: whole(0, 3) }),
  truths: z.discriminatedUnion('type', [
    z.object({
      type: z.literal('write'),
      statements: z.array(trimmedText(1, gameTextLimits.statement)).length(3),
      lie: whole(0, 2),
    }),
    z.object({ type: z.literal('vote'), choice: whole(0, 2) }),
  ]),
  sketch: z.discriminatedUnion('type', [
    z.object({ type: z.literal('stroke'), strokes: z.array(stroke).min(1).max(strokeBatchMax) }),
    z.object({ type: z.literal('clear') }),
    z.object({ type: z.literal('guess'), text: trimmedText(1, gameTextLimits.guess) }),
  ]),
  break: z.object({ type: z.literal('none') }),
} satisfies Record<GroupGameKind, z.ZodType>;
export type GroupMove<Kind extends GroupGameKind> = z.output<(typeof groupMoveRules)[Kind]>;

/** Without an opponent, anyone in the conversation may take the invitation. */
export const gameInvitationRule = z.object({
  kind: z.enum(TWO_PLAYER_KINDS),
  opponentId: id.nullable().default(null),
});
export type GameInvitation = z.output<typeof gameInvitationRule>;

const groupGameOptions = z.object({
  difficulty: z.enum(placeDifficulties).optional(),
  size: z.literal(cagesSizes).optional(),
  set: z.enum(triviaSets).optional(),
});
export type GroupGameOptions = z.output<typeof groupGameOptions>;

export const groupGameInvitationRule = z.object({
  kind: z.enum(GROUP_GAME_KINDS),
  options: groupGameOptions.default({}),
});
export type GroupGameInvitation = z.output<typeof groupGameInvitationRule>;

/**
 * POST /chat/messages/:id/game/move and …/group/move. `version` is the one the mover saw; `move` is then read by
 * the rule of the game's kind.
 */
export const gameMoveBodyRule = z.object({ version: z.int().min(0), move: z.unknown() });
export type GameMoveBody = z.output<typeof gameMoveBodyRule>;

/** POST /chat/messages/:id/group/play: two colleagues who are paired up in a break start a game. */
export const breakPlayRule = z.object({ kind: z.enum(breakGameKinds) });

/** GET /recess/scoreboard */
export const scoreboardQueryRule = z.object({
  period: z.enum(scoreboardPeriods).default('month'),
  kind: z.enum(['all', ...TWO_PLAYER_KINDS]).default('all'),
});
export type ScoreboardQuery = z.output<typeof scoreboardQueryRule>;

/** The day whose puzzle it is, today when it is missing: people also play across midnight. */
const puzzleDay = day.optional();

/** POST /recess/daily/ladder */
export const dailyLadderRule = z.object({
  steps: z.array(ladderWord).min(1).max(dailyLadderMost),
  day: puzzleDay,
});

/** POST /recess/daily/ladder/post */
export const dailyLadderPostRule = z.object({ conversationId: id, day: puzzleDay });

/** An answer is a number or an index, the letter of a choice, or the cells that were remembered. */
const warmupAnswer = z.union([z.int(), text(0, 1), z.array(whole(0, 15)).max(16)]);

/** POST /recess/daily/warmup */
export const dailyWarmupRule = z.object({
  answers: z.array(warmupAnswer).length(warmupPuzzlesPerDay),
  seconds: whole(0, 3600),
  day: puzzleDay,
});

const triviaQuestionRule = z.object({
  question: trimmedText(1, gameTextLimits.triviaQuestion),
  answers: z.array(trimmedText(1, gameTextLimits.triviaAnswer)).length(4),
  correct: whole(0, 3),
});

/** POST /recess/trivia-questions */
export const newTriviaQuestionRule = triviaQuestionRule.extend(optionalAttempt);

/** PATCH /recess/trivia-questions/:id */
export const triviaQuestionChangeRule = triviaQuestionRule.partial();

/** Chat messages that invite to a game. */
export const gameMessageRule = z.object({ game: gameInvitationRule, ...attempt });
export const groupGameMessageRule = z.object({ groupGame: groupGameInvitationRule, ...attempt });
