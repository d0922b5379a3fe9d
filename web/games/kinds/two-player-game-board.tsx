/*
 * Chooses the board component for a game's kind and hands it the props that the boards share. The
 * game record supplies board, seat and rights, while the move on its way and the move handler come
 * from the caller and pass through unchanged.
 */
import type { ComponentType } from 'react';
import type { ChatGame } from '#shared/records/games.ts';
import type { TwoPlayerMove } from '#shared/rules/games.ts';
import type { TwoPlayerKind } from '#shared/vocabulary/games.ts';
import { seatNames } from '../card/game-words.ts';
import type { BoardProps } from './board-props.ts';
import { CheckersBoard } from './checkers-board.tsx';
import { ChessBoard } from './chess-board.tsx';
import { CodeCrackBoard } from './code-crack-board.tsx';
import { DotsBoxesBoard } from './dots-boxes-board.tsx';
import { FiveInARowBoard } from './five-in-a-row-board.tsx';
import { FlipBoard } from './flip-board.tsx';
import { FourInARowBoard } from './four-in-a-row-board.tsx';
import { HiddenFleetBoard } from './hidden-fleet-board.tsx';
import { MancalaBoard } from './mancala-board.tsx';
import { NoughtsCrossesBoard } from './noughts-crosses-board.tsx';
import { RockPaperScissorsBoard } from './rock-paper-scissors-board.tsx';

/**
 * The mapped type asks for an entry for every kind and checks that each component takes the props
 * of its own kind. A new kind without a board does not compile.
 */
const boards: { [Kind in TwoPlayerKind]: ComponentType<BoardProps<Kind>> } = {
  xo: NoughtsCrossesBoard,
  four: FourInARowBoard,
  dots: DotsBoxesBoard,
  checkers: CheckersBoard,
  rps: RockPaperScissorsBoard,
  chess: ChessBoard,
  flip: FlipBoard,
  five: FiveInARowBoard,
  mancala: MancalaBoard,
  fleet: HiddenFleetBoard,
  code: CodeCrackBoard,
};

type TwoPlayerGameBoardProps = {
  id: string;
  game: ChatGame;
  busy: boolean;
  /** The move that is on its way. */
  sent: object | null;
  onMove: (move: TwoPlayerMove<TwoPlayerKind>) => void;
};

export function TwoPlayerGameBoard({ id, game, busy, sent, onMove }: TwoPlayerGameBoardProps) {
  const { kind, board, me, can, state } = game;
  // A game's board and its component belong to the same kind, which the types cannot follow.
  const Board = boards[kind] as ComponentType<BoardProps<TwoPlayerKind>>;
  // An onlooker can never move, whatever `can.move` says. `sent` arrives as a plain object, so the
  // caller must pass a move of this game's own kind.
  return (
    <Board
      id={id}
      board={board}
      me={me}
      canMove={can.move && me !== null}
      busy={busy}
      sent={sent as BoardProps<TwoPlayerKind>['sent']}
      onMove={onMove}
      names={seatNames(game)}
      finished={state === 'finished'}
    />
  );
}
