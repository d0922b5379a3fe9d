/*
 * Draws a checkers board and turns presses into moves. The legal paths come from the game as the
 * server gave it, while the pieces on display already include the viewer's own move that is on its
 * way. A first press picks a piece, a second one on a target sends the whole path, and the
 * difference between the earlier and the present pieces makes them glide.
 */
import { Crown } from 'lucide-react';
import { useState } from 'react';
import { type CheckersPath, type CheckersPiece, checkersRules } from '#shared/games/checkers.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { BoardGrid } from '../grid/board-grid.tsx';
import { Gliding, movesBetween } from '../grid/gliding.tsx';
import { useBefore } from '../grid/use-before.ts';
import { activeSeat, type BoardProps } from './board-props.ts';
import style from './checkers-board.module.css';
import { Disc } from './disc.tsx';
import talk from './draw-talk.module.css';
import { DrawButtons } from './draw-talk.tsx';
import squares from './squares.module.css';

const pieceWords: Record<CheckersPiece, Word> = {
  d: wordKey('dark man'),
  D: wordKey('dark king'),
  l: wordKey('light man'),
  L: wordKey('light king'),
};

/**
 * Upper case just tells a king from a man, so d and D are one side. A man crowned by its move
 * still counts as the piece that set out.
 */
const isSameSide = (piece: CheckersPiece, other: CheckersPiece) =>
  piece.toLowerCase() === other.toLowerCase();

export function CheckersBoard({ board, sent, onMove, ...given }: BoardProps<'checkers'>) {
  // Taken out of `given` and left in it, because activeSeat and DrawButtons need it too.
  const { me } = given;
  const [picked, setPicked] = useState<number | null>(null);
  // What is sent may also be talk about a draw, which moves no piece. The seat is needed to apply
  // a move.
  const isMoved = sent?.type === 'move' && me !== null;
  const pieces = isMoved ? checkersRules.apply(board, sent, me).board : board.board;
  const { before, changes } = useBefore(pieces);
  // Maps the square where a piece now stands to the one it came from.
  const glides = movesBetween(before, pieces, isSameSide);

  const active = activeSeat(given);
  // Empty while a move is on its way, since activeSeat is null when busy: nothing can then be
  // picked. legalMoves may offer other types than 'move', and these are dropped here.
  const paths =
    active === null
      ? []
      : checkersRules
          .legalMoves(board, active)
          .flatMap((move) => (move.type === 'move' ? [move.path as CheckersPath] : []));
  // A path begins with the square of its piece, so the first entries are the pieces that can move.
  const pickable = new Set(paths.map(([start]) => start));
  /** Of several ways to one square, the longest. */
  const pathTo = (square: number): CheckersPath | undefined =>
    paths
      .filter((path) => path[0] === picked && path.at(-1) === square)
      .toSorted((a, b) => b.length - a.length)[0];

  // A target sends its path and drops the pick. Another movable piece takes over the pick, while
  // the picked one pressed again, or a square without use, clears it.
  function press(square: number) {
    const path = pathTo(square);
    if (path) onMove({ type: 'move', path });
    setPicked(!path && pickable.has(square) && square !== picked ? square : null);
  }
  return (
    <div className={talk.play}>
      <DrawButtons {...given} drawOffer={board.drawOffer} variant="ghost" onMove={onMove} />
      <BoardGrid
        label={translate('Board|game')}
        columns={8}
        className={classes(talk.board, squares.board)}
        cells={() =>
          pieces.map((piece, square) => {
            // Square 19 is row 2, column 3: its label says "3,4", and the odd sum 5 makes it dark.
            const [row, column] = [Math.floor(square / 8), square % 8];
            const isTarget = pathTo(square) !== undefined;
            // Undefined for a piece that stayed. Square 0 is a real origin, so the key below
            // compares with undefined instead of testing for truth; with `changes` as key, a moved
            // piece is mounted anew.
            const from = glides.get(square);
            return {
              label: translate('Square {cell}, {piece}', {
                cell: `${row + 1},${column + 1}`,
                piece: piece ? translate(pieceWords[piece]) : translate('empty'),
              }),
              note: isTarget ? translate('Move here') : undefined,
              ...(pickable.has(square) && { isPicked: square === picked }),
              className: classes((row + column) % 2 === 1 && squares.dark, isTarget && squares.legal),
              onPress: pickable.has(square) || isTarget ? () => press(square) : undefined,
              content: piece && (
                <Gliding
                  key={from === undefined ? undefined : changes}
                  place={square}
                  from={from}
                  columns={8}
                  isSent={isMoved && sent.path.at(-1) === square}
                >
                  <Disc look="pieces" seat={piece.toLowerCase() === 'd' ? 0 : 1} className={style.man} />
                  {piece === piece.toUpperCase() && (
                    <Crown className={piece === 'D' ? style.onDark : style.onLight} />
                  )}
                </Gliding>
              ),
            };
          })
        }
      />
    </div>
  );
}
