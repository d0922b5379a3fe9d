/*
 * Draws a chess board from the viewer's side and turns presses into moves, with a question in
 * between when a pawn is promoted. `board` is the position that the rules work on; `shown` is the
 * same with the viewer's sent move already made, and the pieces, the glides and the last move come
 * from it. usePick keeps what is picked up and derives the rest from the legal moves on each
 * render. Squares count from 0 at a8 to 63 at h1, whichever side sits at the bottom.
 */
import { useState } from 'react';
import {
  applyChessMove,
  type ChessState,
  isInCheck,
  isPromotionMove,
  kingSquare,
  legalChessMoves,
  type ChessPiece as Piece,
} from '#shared/games/chess.ts';
import { type ChessPromotion, chessPromotions } from '#shared/vocabulary/games.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate, withCommas } from '#web/foundation/words.ts';
import { GameButton } from '../card/game-button.tsx';
import { BoardGrid } from '../grid/board-grid.tsx';
import { Gliding, movesBetween } from '../grid/gliding.tsx';
import { useBefore } from '../grid/use-before.ts';
import { activeSeat, type BoardProps } from './board-props.ts';
import style from './chess-board.module.css';
import { ChessPiece } from './chess-piece.tsx';
import talk from './draw-talk.module.css';
import { DrawButtons } from './draw-talk.tsx';
import squares from './squares.module.css';

const pieceWords: Readonly<Record<string, Word>> = {
  k: wordKey('king'),
  q: wordKey('queen'),
  r: wordKey('rook'),
  b: wordKey('bishop'),
  n: wordKey('knight'),
  p: wordKey('pawn'),
};
const promotionWords: Readonly<Record<ChessPromotion, Word>> = {
  q: wordKey('Queen'),
  r: wordKey('Rook'),
  b: wordKey('Bishop'),
  n: wordKey('Knight'),
};

/**
 * Capitals come before small letters in character order: 'K' < 'a' holds, 'k' < 'a' does not. So
 * capitals are White.
 */
const isWhite = (piece: Piece) => piece < 'a';
const isSameSide = (piece: Piece, other: Piece) => isWhite(piece) === isWhite(other);

/**
 * An empty square has no word and is read out as "empty". Past that check, `piece` is known to be
 * there.
 */
function pieceName(piece: Piece | null): string {
  const word = piece && pieceWords[piece.toLowerCase()];
  if (!word) return translate('empty');
  return translate('{colour} {piece}', {
    colour: isWhite(piece) ? translate('white') : translate('black'),
    piece: translate(word),
  });
}

/**
 * Square 52 gives column 4 and row 6, thus "e2".
 */
const squareName = (square: number) => `${'abcdefgh'[square % 8]}${8 - Math.floor(square / 8)}`;

export function ChessBoard({ board, sent, onMove, ...given }: BoardProps<'chess'>) {
  const { me, busy, finished } = given;
  const move = sent?.type === 'move' ? sent : null;
  // What applyChessMove returns lies over the old fields, and the rest, such as the draw offer,
  // stays as in `board`. A sent draw offer leaves `move` null and the position as it is.
  const shown: ChessState = move
    ? { ...board, ...applyChessMove(board.board, board.castling, move), lastMove: move }
    : board;
  const { before, changes } = useBefore(shown.board);
  const glides = movesBetween(before, shown.board, isSameSide);
  // Works on `board`, not on `shown`. While busy the seat is null, so no square can be pressed
  // until the answer is there.
  const { picked, isPickable, isTarget, press, promotion, promote } = usePick(
    board,
    activeSeat(given),
    onMove,
  );

  // Left out while an own move is on its way: `board` is still the position before it, and a king
  // that has just escaped would be marked as in check.
  const checked = !move && isInCheck(board, board.turn) ? kingSquare(board, board.turn) : null;
  // Black sits at the bottom for whoever plays it.
  const drawnAt = (square: number) => (me === 1 ? 63 - square : square);
  const { lastMove } = shown;
  // Before the first move `lastMove` is missing, and undefined equals no square.
  const isLast = (square: number) => square === lastMove?.from || square === lastMove?.to;
  /** What colours tell those who see them. */
  const noteOn = (square: number) =>
    withCommas([
      isTarget(square) && translate('Move here'),
      isLast(square) && translate('Last move'),
      square === checked && translate('Check|chess'),
    ]) || undefined;
  // The status line below stays mounted, though empty, for as long as the game runs: screen
  // readers announce a change in a live region that is already there, and may miss one that
  // arrives along with its text.
  return (
    <div className={talk.play}>
      <DrawButtons {...given} drawOffer={board.drawOffer} variant="secondary" onMove={onMove} />
      <div className={classes(talk.board, style.frame)}>
        <BoardGrid
          label={translate('Board|game')}
          note={
            lastMove
              ? translate('Last move: {from} to {to}', {
                  from: squareName(lastMove.from),
                  to: squareName(lastMove.to),
                })
              : undefined
          }
          columns={8}
          className={squares.board}
          cells={() =>
            shown.board.map((_, place) => {
              // For Black, place 0 shows square 63, h1. The same subtraction leads back from
              // square to place, so drawnAt serves for both directions.
              const square = drawnAt(place);
              const piece = shown.board[square] ?? null;
              const from = glides.get(square);
              // Names, notes and presses go by `square`; Gliding gets places, because it moves
              // across the board as drawn. Row plus square has the same parity as row plus column:
              // a1 is 7 + 56 = 63, odd, thus dark.
              return {
                label: translate('{square}, {name}', { square: squareName(square), name: pieceName(piece) }),
                note: noteOn(square),
                ...(isPickable(square) && { isPicked: square === picked }),
                className: classes(
                  (Math.floor(square / 8) + square) % 2 === 1 && squares.dark,
                  isLast(square) && squares.last,
                  square === checked && squares.checked,
                  isTarget(square) && squares.legal,
                  isTarget(square) && piece && squares.takes,
                ),
                onPress: isPickable(square) || isTarget(square) ? () => press(square) : undefined,
                content: piece && (
                  <Gliding
                    key={from === undefined ? undefined : changes}
                    place={place}
                    from={from === undefined ? undefined : drawnAt(from)}
                    columns={8}
                    isSent={square === move?.to}
                  >
                    <ChessPiece piece={piece} />
                  </Gliding>
                ),
              };
            })
          }
        />
        {promotion && (
          <div role="group" aria-label={translate('Promote to')} className={style.promotion}>
            <span>{translate('Promote to')}</span>
            {chessPromotions.map((promo) => (
              <GameButton
                key={promo}
                variant="secondary"
                autoFocus={promo === 'q'}
                off={busy}
                onClick={() => promote(promo)}
              >
                {translate(promotionWords[promo])}
              </GameButton>
            ))}
          </div>
        )}
      </div>
      {!finished && (
        <p role="status" className={style.check}>
          {checked !== null && translate('Check|chess')}
        </p>
      )}
    </div>
  );
}

/**
 * A move that lacks just the choice of the new piece.
 */
type Promotion = { from: number; to: number };

/** What the person has picked up, where it can go, and what becomes of a pawn that arrives. */
function usePick(board: ChessState, seat: 0 | 1 | null, onMove: BoardProps<'chess'>['onMove']) {
  // The raw press, which may outlive its use: `picked` checks it against the present moves, so a
  // piece that can no longer move is not shown as picked.
  const [chosen, setChosen] = useState<number | null>(null);
  const [waiting, setWaiting] = useState<Promotion | null>(null);
  // A seat of null equals neither turn, so viewers and busy players get no moves, and all that
  // follows is empty.
  const moves = seat === board.turn ? legalChessMoves(board.board, seat, board.castling, board.ep) : [];
  const pickable = new Set(moves.map(({ from }) => from));
  const isPickable = (square: number) => pickable.has(square);
  const picked = chosen !== null && isPickable(chosen) ? chosen : null;
  // Several moves to one square count once, and without a pick no move matches.
  const targets = new Set(moves.flatMap(({ from, to }) => (from === picked ? to : [])));
  // Holds just while its pawn is still picked and can still get there. After a change of the
  // position the question goes away by itself.
  const promotion = waiting && waiting.from === picked && targets.has(waiting.to) ? waiting : null;

  // Any new pick, null included, also withdraws an open promotion question.
  const pick = (square: number | null) => {
    setChosen(square);
    setWaiting(null);
  };
  return {
    picked,
    isPickable,
    isTarget: (square: number) => targets.has(square),
    promotion,
    press: (square: number) => {
      // Not a target: pick up this piece, or put down the one in hand when it is pressed again or
      // the square offers nothing.
      if (picked === null || !targets.has(square)) {
        pick(isPickable(square) && square !== picked ? square : null);
      } else if (isPromotionMove(board, picked, square)) {
        // With a white pawn on 12 (e7) and a press on 4 (e8), this keeps { from: 12, to: 4 } and
        // sends nothing. The pawn must stay chosen, since `promotion` requires it to be picked.
        setWaiting({ from: picked, to: square });
      } else {
        pick(null);
        onMove({ type: 'move', from: picked, to: square });
      }
    },
    // Completes the waiting move with the chosen piece. pick(null) takes effect at the next
    // render, so `promotion` still holds both squares when they are sent.
    promote: (promo: ChessPromotion) => {
      if (!promotion) return;
      pick(null);
      onMove({ type: 'move', ...promotion, promo });
    },
  };
}
