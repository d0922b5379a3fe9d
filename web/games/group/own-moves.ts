/** What somebody pressed shows at once, before the server has it. */
import type { GroupGame, SketchStroke } from '#shared/records/group-games.ts';
import type { GroupMove } from '#shared/rules/games.ts';
import type { GroupGameKind } from '#shared/vocabulary/games.ts';

export type AnyMove = GroupMove<GroupGameKind>;

/**
 * One array for every clearing, so that `strokes` stays the same reference from call to call. A
 * new one each time would look like a change to effects that depend on it.
 */
const CLEAR_PAPER: SketchStroke[] = [];

/**
 * Works on copies and never changes `game`. A move with nothing to show in advance gives back the
 * very same object.
 */
export function withOwnMove(game: GroupGame, move: AnyMove): GroupGame {
  if (!game.view) return game;
  if (game.kind === 'place' || game.kind === 'cages') {
    if (move.type !== 'set' || !game.view.grid) return game;
    // `wrong` is dropped because it was about the grid before this move.
    const view = { ...game.view, wrong: null, grid: game.view.grid.with(move.cell, move.value) };
    return { ...game, view } as GroupGame;
  }
  if (game.kind === 'trivia' && 'choice' in move) {
    // The first choice stands: with `mine` at 0, a later choice of 2 leaves it at 0.
    return { ...game, view: { ...game.view, mine: game.view.mine ?? move.choice } };
  }
  if (game.kind === 'truths' && 'choice' in move) {
    return { ...game, view: { ...game.view, myVote: game.view.myVote ?? move.choice } };
  }
  if (game.kind === 'sketch' && move.type === 'clear') {
    return { ...game, view: { ...game.view, strokes: CLEAR_PAPER } };
  }
  return game;
}
