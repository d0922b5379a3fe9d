import type { Seat } from '#shared/games/game-rules.ts';
import type { GameBoards } from '#shared/records/games.ts';
import type { TwoPlayerMove } from '#shared/rules/games.ts';
import type { TwoPlayerKind } from '#shared/vocabulary/games.ts';
import { translate } from '#web/foundation/words.ts';

/** What the card hands every board. A board never checks or changes the game: it offers moves, and hands one on. */
export type BoardProps<Kind extends TwoPlayerKind> = {
  /** Of the game. What somebody has begun to set up is kept by it. */
  id: string;
  board: GameBoards[Kind];
  /** Null for who only watches. */
  me: Seat | null;
  canMove: boolean;
  /** Something is on its way: nothing can be pressed until it has arrived. */
  busy: boolean;
  /** The viewer's move that is on its way. The board shows it already, in the busy look. */
  sent: TwoPlayerMove<Kind> | null;
  onMove: (move: TwoPlayerMove<Kind>) => void;
  /** By seat. */
  names: readonly [string, string];
  finished: boolean;
};

/** The seat that may press something now. */
export const activeSeat = ({
  me,
  canMove,
  busy,
}: Pick<BoardProps<TwoPlayerKind>, 'me' | 'canMove' | 'busy'>): Seat | null => (canMove && !busy ? me : null);

/** By seat, as the viewer is told of them. */
export const shownNames = ({
  me,
  names: [first, second],
}: Pick<BoardProps<TwoPlayerKind>, 'me' | 'names'>): readonly [string, string] => [
  me === 0 ? translate('You') : first,
  me === 1 ? translate('You') : second,
];
