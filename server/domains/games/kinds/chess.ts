/*
 * Fits the shared chess moves into the frame that all games of two use, and adds what a board
 * alone cannot tell: which positions came before, and whether a draw was agreed. `apply` checks a
 * move against the legal ones, makes it and appends the key of the new position to `seen`.
 * `result` then judges from that state alone, so `seen` must end with the current position.
 */
import {
  applyChessMove,
  type ChessBoard,
  type ChessPiece,
  type ChessState,
  chessMovesFrom,
  isInCheck,
  legalChessMoves,
} from '#shared/games/chess.ts';
import {
  afterDrawTalk,
  type GameRules,
  needTurn,
  otherPlayer,
  type RulesResult,
  refusedMove,
} from '#shared/games/game-rules.ts';
import type { GameBoards } from '#shared/records/games.ts';
import type { TwoPlayerMove } from '#shared/rules/games.ts';

type State = ChessState & {
  /** The positions since a pawn moved or a piece was taken: none from before can come again. */
  seen: string[];
  /**
   * Set when an offered draw is accepted; nothing on the board would show it.
   */
  agreed: boolean;
};

/** Fifty moves of each side. */
const QUIET_TURNS = 100;

const lastRow: readonly ChessPiece[] = ['R', 'N', 'B', 'Q', 'K', 'B', 'N', 'R'];
const black = (row: readonly ChessPiece[]) => row.map((piece) => piece.toLowerCase() as ChessPiece);
const row = <Its>(its: Its): Its[] => Array.from({ length: 8 }, () => its);
/**
 * Index 0 is a8 and 63 is h1, so the lower-case pieces of seat 1 come first and the capitals of
 * seat 0 last.
 */
const start: ChessState = {
  board: [
    ...black(lastRow),
    ...row<ChessPiece>('p'),
    ...Array.from({ length: 32 }, () => null),
    ...row<ChessPiece>('P'),
    ...lastRow,
  ],
  turn: 0,
  castling: { K: true, Q: true, k: true, q: true },
  ep: null,
  drawOffer: null,
  lastMove: null,
};

/** Two positions are the same when the same moves can follow: castling counts, and `ep` only where a pawn can take. */
function keyOf({ board, turn, castling, ep }: ChessState): string {
  // Other pieces may move to the `ep` square without taking there, so only a pawn's legal move
  // makes it count.
  const takes =
    ep !== null &&
    legalChessMoves(board, turn, castling, ep).some(
      ({ from, to }) => to === ep && board[from]?.toLowerCase() === 'p',
    );
  const rights = Object.values(castling).map(Number).join('');
  return [board.map((piece) => piece ?? '.').join(''), turn, rights, takes ? ep : ''].join(' ');
}

/** A king with nothing but one knight or bishops on one colour cannot be mated, and neither can the other. */
function isTooLittle(board: ChessBoard): boolean {
  const others = board.flatMap((piece, square) =>
    piece && !'Kk'.includes(piece) ? { kind: piece.toLowerCase(), square } : [],
  );
  // Row plus index is odd or even by colour: c1 is 7 + 58 = 65 and f8 is 0 + 5, both odd, while f1
  // is 7 + 61 = 68.
  const colours = new Set(others.map(({ square }) => (Math.floor(square / 8) + square) % 2));
  // Also true for two bare kings: `every` holds for an empty list, and there are no colours.
  if (others.every(({ kind }) => kind === 'b')) return colours.size <= 1;
  return others.length === 1 && others[0]?.kind === 'n';
}

function result({ agreed, seen, ...state }: State): RulesResult | null {
  const draw = (reason: RulesResult['reason']): RulesResult => ({ outcome: 'draw', winner: null, reason });
  const { board, turn, castling, ep } = state;
  if (agreed) return draw('agreed');
  // This comes before the draws below, so a mate on the hundredth quiet turn still wins.
  if (legalChessMoves(board, turn, castling, ep).length === 0) {
    return isInCheck(state, turn)
      ? { outcome: 'win', winner: otherPlayer(turn), reason: 'checkmate' }
      : draw('stalemate');
  }
  if (isTooLittle(board)) return draw('material');
  // Comparing with the last position is enough, since an earlier third time would have shown when
  // it was the last.
  if (seen.filter((position) => position === seen.at(-1)).length >= 3) return draw('repetition');
  // The first entry is the position before any quiet turn, so 100 turns make 101 entries.
  return seen.length > QUIET_TURNS ? draw('fifty') : null;
}

export const chessRules: GameRules<State, TwoPlayerMove<'chess'>, GameBoards['chess']> = {
  kind: 'chess',
  initial: () => ({ ...start, seen: [keyOf(start)], agreed: false }),
  toMove: ({ turn }) => turn,
  // `drawOffer` holds the seat that offered, so the other one may answer even out of turn.
  mayAct: ({ drawOffer }, seat) => drawOffer === otherPlayer(seat),
  apply: (state, move, seat) => {
    // Talk of a draw skips the check of turns, and leaves board, turn and `seen` as they were.
    if (move.type !== 'move') {
      const drawOffer = afterDrawTalk(state, move.type, seat);
      return drawOffer === 'agreed' ? { ...state, agreed: true, drawOffer: null } : { ...state, drawOffer };
    }
    needTurn(state, seat);
    const { from, to, promo } = move;
    // `promo` must match as well, so a promotion is legal only with its piece named.
    const isLegal = chessMovesFrom(state, seat, from).some(
      (legal) => legal.type === 'move' && legal.to === to && legal.promo === promo,
    );
    if (!isLegal) throw refusedMove('illegal');
    const made = applyChessMove(state.board, state.castling, move);
    const { board, castling, ep } = made;
    // Any move drops an open offer of a draw.
    const next = { board, castling, ep, turn: otherPlayer(seat), drawOffer: null, lastMove: { from, to } };
    const seen = made.capture || made.pawn ? [] : state.seen;
    return { ...next, seen: [...seen, keyOf(next)], agreed: false };
  },
  result,
  // Leaves out `seen` and `agreed`, which serve only the rules.
  view: ({ board, turn, castling, ep, drawOffer, lastMove }) => ({
    board,
    turn,
    castling,
    ep,
    drawOffer,
    lastMove,
  }),
};
