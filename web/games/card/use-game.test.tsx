/*
 * Tries out how `useGame` deals with refused, lost and outdated answers. `playing` replaces
 * `fetch` with a small server, renders the hook inside the toasts and notes the version that each
 * move was sent with. The tests then compare these versions, the version shown and the message
 * that the player sees.
 */
import { act, renderHook, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { ChatGame } from '#shared/records/games.ts';
import { ToastHost, ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { useGame } from './use-game.ts';

afterEach(() => vi.unstubAllGlobals());

/**
 * `moveCount` follows the version, so a higher version is also a game with more moves.
 */
const game = (version: number, more: object = {}) =>
  ({ kind: 'xo', me: 0, version, moveCount: version, can: { move: true }, ...more }) as unknown as ChatGame;
const message = { id: 'm1', parentId: null } as ChatMessage;
const MOVED_ON = 'The game moved on. Have another look.';

/** `answers`: to the moves, one after the other. The server has the game in version 7. */
function playing(
  answers: readonly (() => Response | Promise<Response>)[],
  now = game(7),
  initialProps = game(4),
) {
  const versions: number[] = [];
  // Only paths ending in `/move` use up an answer. Reading the game, or anything else, gives
  // `now`, whatever the moves were answered.
  vi.stubGlobal('fetch', async (path: string, { body }: { body?: string }) => {
    if (path.endsWith('/game')) return Response.json({ game: now });
    if (!path.endsWith('/move')) return Response.json({ ...message, game: now });
    versions.push((JSON.parse(body ?? '') as { version: number }).version);
    // Counted by the moves sent so far. One more than the test planned for gets a 500.
    const answer = answers[versions.length - 1];
    return answer ? await answer() : Response.json({}, { status: 500 });
  });
  const { result, rerender } = renderHook((given: ChatGame) => useGame(message, given), {
    initialProps,
    wrapper: ({ children }) => (
      <ToastProvider>
        {children}
        <ToastHost />
      </ToastProvider>
    ),
  });
  return {
    versions,
    // A function, because `result.current` is replaced on each render and has to be read
    // afterwards.
    shown: () => result.current.game.version,
    play: (move: object) => act(() => result.current.act('move', move)),
    give: rerender,
  };
}
const stale = () => Response.json({ error: { message: MOVED_ON } }, { status: 409 });
const accepted = (version: number) => () => Response.json({ game: game(version) });
/**
 * What `fetch` does when the network fails: it rejects with a `TypeError` and gives no response.
 */
const lost = () => Promise.reject(new TypeError('offline'));
const placement = { type: 'place', ships: [] };

test('ships that both place in the same moment are sent again for the newer state', async () => {
  // The placement goes out with version 4 and is refused, the server turns out to be at 7, and it
  // is sent again with 7 and accepted as 8. The player sees no message.
  const { versions, shown, play } = playing([stale, accepted(8)]);
  await play(placement);
  expect([versions, shown(), screen.queryByText(MOVED_ON)]).toEqual([[4, 7], 8, null]);
});

test.each([
  ['a move in turn', { cell: 3 }, [4]],
  ['a second refusal', placement, [4, 7]],
])('%s that came too late is left to its player', async (_, move, asked) => {
  // Both answers are refusals. The plain move is sent once and the placement twice, so there is no
  // third try.
  const { versions, play } = playing([stale, stale]);
  await play(move);
  expect(versions).toEqual(asked);
  expect(screen.getByText(MOVED_ON)).toBeTruthy();
});

test('a move whose answer got lost counts when the game has it, and else its player is told', async () => {
  // The server is at 5. The first move left from 4, so 5 shows that it arrived; the second leaves
  // from 5 and finds 5 again, so it did not.
  const { shown, play } = playing([lost, lost], game(5));
  await play({ cell: 3 });
  expect([shown(), screen.queryByText(/^Could not reach/)]).toEqual([5, null]);
  await play({ cell: 4 });
  expect(screen.getByText(/^Could not reach/)).toBeTruthy();
});

test('a pick whose answer got lost is not made in the next round, too', async () => {
  const rounds = (...picks: readonly unknown[]) => ({
    kind: 'rps',
    board: { rounds: picks.map((its) => ({ picks: its })) },
  });
  // The server has “rock” in the first round and an empty second one. Sending again would use up
  // `accepted(6)` and show 6, so a single send and version 5 prove that the pick was found.
  const next = game(5, rounds(['rock', 'paper'], [null, null]));
  const { versions, shown, play } = playing([stale, accepted(6)], next, game(4, rounds([null, 'hidden'])));
  await play({ pick: 'rock' });
  expect([versions, shown(), screen.queryByText(MOVED_ON)]).toEqual([[4], 5, null]);
});

test('a message that was read before a move takes nothing back', async () => {
  const { shown, play, give } = playing([accepted(5)]);
  await play({ cell: 3 });
  // An older game from the message must not replace the 5 that the move brought. A newer one does,
  // as 6 shows, and the 5 after it is ignored again.
  give(game(4));
  expect(shown()).toBe(5);
  give(game(6));
  give(game(5));
  expect(shown()).toBe(6);
});
