import { useQuery } from '@tanstack/react-query';
import { useLayoutEffect, useRef, useState } from 'react';
import type { GroupGame } from '#shared/records/group-games.ts';
import type { BreakGameKind } from '#shared/vocabulary/games.ts';
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { type AnyMove, withOwnMove } from './own-moves.ts';
import { type GroupAction, groupGameQuery, sendGroupAction, sendGroupMove } from './queries.ts';

const PLAYING_MS = 1000;
const OPEN_MS = 3000;

/** `late`: its round was over. `lost`: nobody knows whether it came. */
export type Arrival = 'taken' | 'late' | 'refused' | 'lost';

/** A move may depend on the game as it stands when its turn has come. */
type MoveMaker = (game: GroupGame) => AnyMove;

/** Answers arrive in any order; of equally new ones the last counts. */
export const newestGame = (...games: readonly (GroupGame | undefined)[]): GroupGame => {
  const known = games.filter((game) => game !== undefined);
  const version = Math.max(...known.map((game) => game.version));
  return known.findLast((game) => game.version === version) as GroupGame;
};

const isStale = (error: unknown) => error instanceof ApiError && error.status === 409;

/** Strokes may be on their way longer than their drawer had the turn. */
const isLate = (error: unknown, { type }: AnyMove) =>
  isStale(error) || (type === 'stroke' && error instanceof ApiError && error.code === 'not_your_turn');

const RETRY_MS = 500;
/** The server counts a second one, too. Strokes go again by themselves. */
const NOT_REPEATED: readonly AnyMove['type'][] = ['hint', 'undo', 'stroke'];

/** The newest state of the game that the page knows, and how the person acts in it. */
export function useGroupGame(messageId: string, given: GroupGame, isInSight: boolean) {
  const [answered, setAnswered] = useState(given);
  const isOver = (polled: GroupGame | undefined) => newestGame(given, answered, polled).life === 'finished';
  const { data: polled, refetch } = useQuery({
    ...groupGameQuery(messageId),
    enabled: ({ state }) => isInSight && !isOver(state.data),
    refetchInterval: ({ state }) =>
      newestGame(given, answered, state.data).life === 'playing' ? PLAYING_MS : OPEN_MS,
  });
  const game = newestGame(given, answered, polled);
  const latest = useRef(game);
  useLayoutEffect(() => {
    latest.current = newestGame(latest.current, game);
  }, [game]);
  const tellFailure = useFailureToast();

  const take = (answer: GroupGame | undefined) => {
    if (!answer) {
      void refetch();
      return;
    }
    latest.current = newestGame(latest.current, answer);
    setAnswered((earlier) => newestGame(earlier, answer));
  };

  const [acting, setActing] = useState<GroupAction | null>(null);
  async function act(action: GroupAction, kind?: BreakGameKind): Promise<void> {
    if (acting) return;
    setActing(action);
    try {
      take(await sendGroupAction(messageId, action, kind));
    } catch (error) {
      if (!isStale(error)) tellFailure(error);
      await refetch();
    } finally {
      setActing(null);
    }
  }

  const turn = useRef<Promise<unknown>>(Promise.resolve());
  const [underway, setUnderway] = useState<readonly { move: AnyMove }[]>([]);
  /** One after the other, in the order in which they were made. */
  function send(make: AnyMove | MoveMaker): Promise<Arrival> {
    const { version } = latest.current;
    const shown = typeof make === 'function' ? null : { move: make };
    if (shown) setUnderway((moves) => [...moves, shown]);
    const sending = turn.current.then(async () => {
      const arrival = await deliver(version, typeof make === 'function' ? make(latest.current) : make);
      if (shown) setUnderway((moves) => moves.filter((move) => move !== shown));
      return arrival;
    });
    turn.current = sending;
    return sending;
  }

  /** Once more when the answer is lost: what had arrived counts once, and its player need not wonder. */
  async function deliver(version: number, move: AnyMove, isRepeated = false): Promise<Arrival> {
    try {
      take(await sendGroupMove(messageId, version, move));
      return 'taken';
    } catch (error) {
      if (isLate(error, move)) {
        void refetch();
        return 'late';
      }
      if (!wasRefused(error) && !isRepeated && !NOT_REPEATED.includes(move.type)) {
        await sleep(RETRY_MS);
        return await deliver(version, move, true);
      }
      if (move.type !== 'stroke' || wasRefused(error)) tellFailure(error);
      return wasRefused(error) ? 'refused' : 'lost';
    }
  }

  return { game: underway.reduce((shown, { move }) => withOwnMove(shown, move), game), act, acting, send };
}
