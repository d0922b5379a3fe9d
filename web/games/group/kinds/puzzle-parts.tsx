/** What stands around both puzzles. */

import type { GroupViews } from '#shared/records/group-games.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate, withDots } from '#web/foundation/words.ts';
import { nameOf } from '../board-props.ts';
import style from './puzzle.module.css';

/**
 * Taken from one puzzle's view without the fields special to it. The view of the other puzzle is
 * passed in as well, so it has to offer the same remaining fields.
 */
type View = Omit<GroupViews['cages'], 'size' | 'cages'>;

/**
 * The order decides: a shown solution comes first, then being done, and only then the count of
 * wrong cells. A count of null gives no text at all, while 0 is a real result and says that all is
 * right so far.
 */
function statusText({ solution, done, wrong: count }: View): string | null {
  if (solution) return done ? translate('Solved') : translate('The solution is shown');
  if (done) return translate('Solved. Well done.');
  if (count === null) return null;
  return count === 0 ? translate('All right so far') : translate('{count} wrong', { count });
}

/** `kind`: which puzzle of its sort it is. */
export const PuzzleStatus = ({
  kind,
  view,
  isWatching,
}: {
  kind: string;
  view: View;
  /**
   * False for a player, and `withDots` then gets false in that place of its list instead of a
   * text.
   */
  isWatching: boolean;
}) => (
  <p role="status" aria-live="polite" className={style.status}>
    {withDots([kind, isWatching && translate('Watching|a game'), statusText(view)])}
  </p>
);

type Progress = { name: string; filled: number };
type OthersProps = {
  others: View['others'];
  names: ReadonlyMap<string, string>;
  /**
   * The caller words the line, because the total differs by puzzle: 81 in one, the square of the
   * side in the other.
   */
  textOf: (progress: Progress, done: boolean) => string;
};

/**
 * With nobody else there this yields false, which React draws as nothing, so no empty list is left
 * behind.
 */
export const PuzzleOthers = ({ others, names, textOf }: OthersProps) =>
  others.length > 0 && (
    <ul className={style.others}>
      {others.map(({ id, filled, done }) => (
        <li key={id}>{textOf({ name: nameOf(names, id), filled }, done)}</li>
      ))}
    </ul>
  );

type NumberKeysProps = {
  /**
   * Also the highest digit: a side of 6 gives the keys 1 to 6.
   */
  side: number;
  isOn: boolean;
  /** Whether the next number is only pencilled. Absent where one cannot. */
  isPencil?: boolean;
  /** Whether one can write at all. */
  canPencil?: boolean;
  /**
   * Gets 0 from the clear button, the same value the grid reports for an emptying key.
   */
  onType: (digit: number) => void;
  onPencil?: () => void;
};

/**
 * The pencil button depends on whether `isPencil` is given, not on its value: undefined hides it,
 * false shows it switched off. It has its own `canPencil` because `isOn` may also depend on a
 * selected cell, and the mode can be changed before one is chosen.
 */
export const NumberKeys = ({
  side,
  isOn,
  isPencil,
  canPencil = false,
  onType,
  onPencil,
}: NumberKeysProps) => (
  <div role="group" aria-label={translate('Numbers')} className={style.keys}>
    <span className={style.digits}>
      {Array.from({ length: side }, (_, place) => place + 1).map((digit) => (
        <Button key={digit} variant="secondary" disabled={!isOn} onClick={() => onType(digit)}>
          {digit}
        </Button>
      ))}
    </span>
    <Button variant="ghost" disabled={!isOn} onClick={() => onType(0)}>
      {translate('Clear')}
    </Button>
    {isPencil !== undefined && (
      <Button variant="ghost" aria-pressed={isPencil} disabled={!canPencil} onClick={onPencil}>
        {isPencil ? translate('Pencil on') : translate('Pencil')}
      </Button>
    )}
  </div>
);

type HelpProps = {
  hintsLeft: number;
  isOn: boolean;
  /**
   * The caller passes these straight on as moves, so the names must be ones that `send` accepts
   * for both puzzles.
   */
  onHelp: (move: { type: 'hint' | 'check' | 'give_up' }) => void;
};

/**
 * Running out of hints switches off the hint button alone; checking and giving up depend only on
 * `isOn`. Nothing is counted down here, so the number left changes when the view does.
 */
export const PuzzleHelp = ({ hintsLeft: count, isOn, onHelp }: HelpProps) => (
  <div className={style.help}>
    <Button
      size="sm"
      variant="secondary"
      disabled={!isOn || count === 0}
      onClick={() => onHelp({ type: 'hint' })}
    >
      {translate('Hint ({count} left)', { count })}
    </Button>
    <Button size="sm" variant="secondary" disabled={!isOn} onClick={() => onHelp({ type: 'check' })}>
      {translate('Check')}
    </Button>
    <Button size="sm" variant="ghost" disabled={!isOn} onClick={() => onHelp({ type: 'give_up' })}>
      {translate('Give up')}
    </Button>
  </div>
);
