/** What every board of a group game is given. It shows its view, sends moves and judges nothing. */
import type { GroupGameOf } from '#shared/records/group-games.ts';
import type { GroupMove } from '#shared/rules/games.ts';
import type { GroupGameKind } from '#shared/vocabulary/games.ts';
import { translate } from '#web/foundation/words.ts';
import type { Arrival } from './use-group-game.ts';

export type BoardProps<Kind extends GroupGameKind> = {
  view: NonNullable<GroupGameOf<Kind>['view']>;
  /** The viewer's membership id; null for those who only watch. */
  me: string | null;
  canMove: boolean;
  /** The game has ended: what was held small for the sake of its neighbours may take its room. */
  isOver: boolean;
  /** Seconds until the phase is over. */
  left: number;
  names: ReadonlyMap<string, string>;
  send: (move: GroupMove<Kind>) => Promise<Arrival>;
};

export const nameOf = (names: ReadonlyMap<string, string>, id: string): string =>
  names.get(id) ?? translate('Someone');

export const youOrName = (
  { names, me }: Pick<BoardProps<GroupGameKind>, 'names' | 'me'>,
  id: string,
): string => (id === me ? translate('You') : nameOf(names, id));
