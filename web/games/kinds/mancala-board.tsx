/*
 * Draws a mancala board as fourteen cells and marks the seeds that the last move brought. Each
 * cell takes its count from the current board, while `sowingOf` compares that board with the one
 * before it to tell which seeds are new and in what order they came. `Seeds` turns this into a
 * class and a `--step` for the stylesheet. A pit can be pressed only if it belongs to the active
 * seat, it is that seat's turn and the pit holds seeds.
 */
import type { CSSProperties } from 'react';
import { otherPlayer, type Seat } from '#shared/games/game-rules.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate, withCommas } from '#web/foundation/words.ts';
import { type BoardCell, BoardGrid } from '../grid/board-grid.tsx';
import { useBefore } from '../grid/use-before.ts';
import { activeSeat, type BoardProps } from './board-props.ts';
import style from './mancala-board.module.css';

const PITS = [0, 1, 2, 3, 4, 5] as const;
/** The six pits of who sows, their store, and the other's six. */
const ROUND = 13;
/**
 * Pits are places 0 to 5, so the store follows as 6. The same number is the store's index in the
 * round that `sowingOf` builds.
 */
const STORE = 6;

type Board = BoardProps<'mancala'>['board'];

export function MancalaBoard({ board, sent, onMove, me, canMove, busy }: BoardProps<'mancala'>) {
  const { before, changes } = useBefore(board);
  // An onlooker has no seat and sees the board from seat 0.
  const own = me ?? 0;
  const other = otherPlayer(own);
  const active = activeSeat({ me, canMove, busy });
  // Without an earlier board there is nothing to compare, and no seed is marked as having come.
  const sowing = before && sowingOf(before, board);
  /** `place`: a pit, or the store. */
  const seedsIn = (seat: Seat, place: number) => {
    const seeds = (place === STORE ? board.stores[seat] : board.pits[seat][place]) ?? 0;
    return <Seeds key={changes} seeds={seeds} come={sowing?.(seat, place)} />;
  };

  const pitCell = (seat: Seat, pit: number): BoardCell => {
    const seeds = board.pits[seat][pit] ?? 0;
    const isLegal = seat === active && board.turn === seat && seeds > 0;
    return {
      label: withSeeds(pitName(me, seat, pit + 1), seeds),
      className: classes(
        style.pit,
        isLegal && style.legal,
        sent !== null && seat === me && sent.pit === pit && style.sent,
      ),
      onPress: isLegal ? () => onMove({ pit }) : undefined,
      content: seedsIn(seat, pit),
    };
  };
  const storeCell = (seat: Seat): BoardCell => ({
    label: withSeeds(storeName(me, seat), board.stores[seat] ?? 0),
    isStill: true,
    className: style.store,
    content: seedsIn(seat, STORE),
  });
  // Counter-clockwise sowing on a grid filled row by row: the other's pits run from 5 down to 0
  // above, one's own from 0 up to 5 below.
  return (
    <BoardGrid
      label={translate('Board|game')}
      columns={8}
      ratio={2.7}
      className={style.board}
      cells={() => [
        storeCell(other),
        ...PITS.toReversed().map((pit) => pitCell(other, pit)),
        ...PITS.map((pit) => pitCell(own, pit)),
        storeCell(own),
      ]}
    />
  );
}

/**
 * `n` counts from 1, unlike the pit's index. An onlooker has no "your" side, so the seats go by
 * host and opponent.
 */
function pitName(me: Seat | null, seat: Seat, n: number): string {
  if (me === null)
    return seat === 0 ? translate('Host pit {n}', { n }) : translate('Opponent pit {n}', { n });
  return seat === me ? translate('Your pit {n}', { n }) : translate('Their pit {n}', { n });
}

function storeName(me: Seat | null, seat: Seat): string {
  if (me === null) return seat === 0 ? translate('Host store') : translate('Opponent store');
  return seat === me ? translate('Your store') : translate('Their store');
}

const withSeeds = (name: string, n: number): string =>
  withCommas([name, n === 1 ? translate('1 seed') : translate('{n} seeds', { n })]);

/**
 * `step` is the distance from the emptied pit along the round: 1 is the next place, 0 the pit
 * itself.
 */
type Arrival = { seeds: number; step: number };

/**
 * Which seeds came into a pit with the last move, and as the how-manieth. They go round from the pit that was emptied; what
 * was captured comes last.
 */
function sowingOf(before: Board, now: Board): (seat: Seat, place: number) => Arrival {
  const seat = before.turn;
  // The other's store is left out, as `ROUND` counts only 6 + 1 + 6 places.
  const round = ({ pits, stores }: Board) => [...pits[seat], stores[seat], ...pits[otherPlayer(seat)]];
  const [was, is] = [round(before), round(now)];
  const start = was.findIndex((seeds, place) => place < STORE && seeds > 0 && (is[place] ?? 0) < seeds);
  return (its, place) => {
    // The other's pits begin at 7. Their store would be 13, past the end of the round, and so
    // shows no arrivals.
    const at = its === seat ? place : place + STORE + 1;
    const seeds = Math.max(0, (is[at] ?? 0) - (was[at] ?? 0));
    // Adding `ROUND` keeps the remainder from going negative: from pit 4, the other's pit 1 is
    // place 8 and step 4, while one's own pit 2 is (2 - 4 + 13) % 13 = 11.
    return { seeds, step: (at - start + ROUND) % ROUND };
  };
}

const MOST_DRAWN = 12;

/** Their number, and the seeds themselves as far as there is room. */
function Seeds({ seeds, come }: { seeds: number; come: Arrival | undefined }) {
  const drawn = Math.min(seeds, MOST_DRAWN);
  // The last seeds drawn count as the new ones. With 14 seeds of which 1 came, 12 are drawn, `old`
  // is 11 and only the last is marked.
  const old = drawn - (come?.seeds ?? 0);
  return (
    <>
      <span className={style.seeds}>
        {Array.from({ length: drawn }, (_, seed) => (
          <i
            // oxlint-disable-next-line react/no-array-index-key -- one seed is like the other
            key={seed}
            className={classes(come !== undefined && seed >= old && style.comes)}
            style={{ '--step': come?.step } as CSSProperties}
          />
        ))}
      </span>
      <span>{seeds}</span>
    </>
  );
}
