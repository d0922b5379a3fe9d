/*
 * Shows a pattern on a board for `showMs`, then lets the person mark the squares again from
 * memory. One board serves both phases: what is lit comes from the puzzle first and from the
 * person's picks afterwards.
 */
import { useEffect, useState } from 'react';
import type { WarmupPuzzle } from '#shared/records/recess.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { BoardGrid } from '../grid/board-grid.tsx';
import style from './daily.module.css';

type RememberSquaresProps = Extract<WarmupPuzzle, { type: 'grid' }> & {
  isSending: boolean;
  onAnswer: (cells: number[]) => void;
};

/**
 * The board is square, so cells run from 0 to 15 and are labelled 1 to 16.
 */
const SIDE = 4;

/** Some squares show for a moment, and are found again. */
export function RememberSquares({ cells, showMs, isSending, onAnswer }: RememberSquaresProps) {
  // Nothing sets this back to true or empties `picked`, so each puzzle needs a fresh mount.
  const [isShowing, setShowing] = useState(true);
  const [picked, setPicked] = useState<readonly number[]>([]);
  // The cleanup stops the timer when the puzzle goes away early or `showMs` changes.
  useEffect(() => {
    const timer = setTimeout(() => setShowing(false), showMs);
    return () => clearTimeout(timer);
  }, [showMs]);
  const lit = isShowing ? cells : picked;
  const isOff = isShowing || isSending;
  // A second press takes a square back. Picks stand in the order of pressing and are sorted by
  // number when handed over: 10, then 2 is sent as 2, 10.
  const turn = (cell: number) =>
    setPicked(picked.includes(cell) ? picked.filter((one) => one !== cell) : [...picked, cell]);
  return (
    <>
      <p>
        {isShowing
          ? translate('Remember these squares.')
          : translate('Tap the squares you saw, then press Next.')}
      </p>
      <BoardGrid
        label={translate('Squares')}
        columns={SIDE}
        widest={232}
        className={style.squares}
        cells={() =>
          Array.from({ length: SIDE * SIDE }, (_, cell) => ({
            label: translate('Square {n}', { n: cell + 1 }),
            isPicked: lit.includes(cell),
            onPress: isOff ? undefined : () => turn(cell),
            className: classes(style.square, lit.includes(cell) && style.lit),
          }))
        }
      />
      <div>
        <Button
          busy={isSending}
          disabled={isShowing}
          onClick={() => onAnswer(picked.toSorted((a, b) => a - b))}
        >
          {translate('Next')}
        </Button>
      </div>
    </>
  );
}
