/*
 * Draws the dots-and-boxes board as one 9 by 9 grid in which dots, lines and boxes are all cells.
 * The position in the grid decides which kind a cell is and which entry of the board it reads. A
 * line that was sent is shown as drawn before the board contains it.
 */
import type { Seat } from '#shared/games/game-rules.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { type BoardCell, BoardGrid } from '../grid/board-grid.tsx';
import { useBefore } from '../grid/use-before.ts';
import { activeSeat, type BoardProps } from './board-props.ts';
import style from './dots-boxes-board.module.css';

/** Dots, and what lies between them: 5 dots and 4 gaps each way. */
const SIZE = 9;

/**
 * r and c name the dot where the line starts; 'h' runs right from it and 'v' runs down.
 */
type Line = { dir: 'h' | 'v'; r: number; c: number };

const place = (row: number, column: number) => `${row + 1},${column + 1}`;
/**
 * Compared by fields, because the sent move need not be the same object as the line built here.
 */
const isSame = (line: Line, other: Line | null) =>
  other !== null && line.dir === other.dir && line.r === other.r && line.c === other.c;

export function DotsBoxesBoard({ board, sent, onMove, names, ...given }: BoardProps<'dots'>) {
  const { before } = useBefore(board);
  const isActive = activeSeat(given) !== null;

  const lineCell = (line: Line): BoardCell => {
    const { dir, r, c } = line;
    const isSent = isSame(line, sent);
    // Counting the sent line as drawn also takes away its onPress, so it can't be played twice.
    const isDrawn = board[dir][r]?.[c] === true || isSent;
    return {
      label: translate('Line between dot {from} and dot {to}', {
        from: place(r, c),
        to: dir === 'h' ? place(r, c + 1) : place(r + 1, c),
      }),
      isPicked: isDrawn,
      className: classes(style[dir], isDrawn && style.drawn, isSent && style.sent),
      onPress: isActive && !isDrawn ? () => onMove(line) : undefined,
    };
  };
  const boxCell = (r: number, c: number): BoardCell => {
    const seat = board.boxes[r]?.[c] ?? null;
    if (seat === null) return {};
    // Without an earlier board nothing counts as new, so boxes that were already taken don't
    // animate.
    const isNew = before !== undefined && before.boxes[r]?.[c] === null;
    return {
      label: translate('Box {cell}, taken by {name}', { cell: place(r, c), name: names[seat] }),
      isStill: true,
      className: classes(style.box, boxLooks[seat], isNew && style.comes),
      content: seat + 1,
    };
  };
  // Even rows hold dots and 'h' lines, odd rows hold 'v' lines and boxes. Index 12 is s = 1, t =
  // 3, both odd, so it is box r = 0, c = 1; index 11 has t = 2 and is the 'v' line to its left.
  const cellAt = (index: number): BoardCell => {
    const [s, t] = [Math.floor(index / SIZE), index % SIZE];
    const [r, c] = [Math.floor(s / 2), Math.floor(t / 2)];
    if (s % 2 === 0) return t % 2 === 0 ? { className: style.dot } : lineCell({ dir: 'h', r, c });
    return t % 2 === 0 ? lineCell({ dir: 'v', r, c }) : boxCell(r, c);
  };
  return (
    <BoardGrid
      label={translate('Board|game')}
      columns={SIZE}
      widest={320}
      className={style.board}
      cells={() => Array.from({ length: SIZE * SIZE }, (_, index) => cellAt(index))}
    />
  );
}

const boxLooks: Record<Seat, string | undefined> = { 0: style.first, 1: style.second };
