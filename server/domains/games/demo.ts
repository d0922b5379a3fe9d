/** A channel of the demo company with games in every state. */
import { randomUUID } from 'node:crypto';
import { insert, sql, update } from '#server/core/database.ts';
import { type DemoTeam, demoTeam, MARLOW_FINCH, minutesAgo, workday } from '#server/core/demo.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { Seat } from '#shared/games/game-rules.ts';
import type { GameOutcome } from '#shared/records/games.ts';
import type { TwoPlayerKind } from '#shared/vocabulary/games.ts';
import { addGame } from './inviting.ts';
import { mayMove, rulesOf } from './kinds.ts';
import { addToTally, countResult } from './standings/count-result.ts';
import { monthBefore } from './standings/scoreboard.ts';

/**
 * What a game needs to be replayed. Its state is not written down but follows from the moves and
 * from `ended`.
 */
type DemoGame = {
  kind: TwoPlayerKind;
  host: string;
  /** Nobody: the first to join. */
  opponent?: string;
  /** An invitation when there are none. */
  moves?: readonly object[];
  /**
   * For endings that the moves do not show, such as resigning; it goes before what the rules make
   * of the position.
   */
  ended?: { outcome: GameOutcome; winner: Seat | null };
};

const cells = (...played: readonly number[]) => played.map((cell) => ({ cell }));
const discs = (...columns: readonly number[]) => columns.map((col) => ({ col }));
const chess = (...moves: readonly (readonly [from: number, to: number])[]) =>
  moves.map(([from, to]) => ({ type: 'move', from, to }));
/**
 * Each ship starts one column further right than the one before: rows 0, 2, 4, 6, 8 give the cells
 * 0, 21, 42, 63 and 84.
 */
const fleet = (rows: readonly number[]) => ({
  type: 'place',
  ships: rows.map((row, place) => ({ cell: row * 10 + place, dir: 'h' })),
});

/**
 * Listed from the oldest to the newest. The moves must be legal in this order, as they go through
 * the real rules. The nine cells of 'xo' fill the board without a line, a draw, and in 'four' the
 * host gets columns 3 to 6 of the bottom row and wins. The last two have neither moves nor an
 * ending and stay invitations.
 */
const games: readonly DemoGame[] = [
  { kind: 'checkers', host: 'Leo', opponent: 'Ella', ended: { outcome: 'declined', winner: null } },
  { kind: 'five', host: 'Jonas', ended: { outcome: 'expired', winner: null } },
  { kind: 'xo', host: 'Ben', opponent: 'Nora', moves: cells(4, 0, 2, 6, 3, 5, 1, 7, 8) },
  { kind: 'four', host: 'Priya', opponent: 'Jonas', moves: discs(3, 3, 4, 4, 5, 5, 6) },
  {
    kind: 'flip',
    host: 'Ella',
    opponent: 'Tomas',
    moves: [19, 18, 17].map((cell) => ({ type: 'place', cell })),
    ended: { outcome: 'resigned', winner: 0 },
  },
  {
    kind: 'chess',
    host: 'Nora',
    opponent: 'Tomas',
    moves: chess([52, 36], [12, 28], [62, 45], [1, 18], [61, 34], [6, 21]),
  },
  {
    kind: 'fleet',
    host: 'Ben',
    opponent: 'Nora',
    moves: [
      fleet([0, 2, 4, 6, 8]),
      fleet([1, 3, 5, 7, 9]),
      ...[10, 44, 11, 20].map((cell) => ({ type: 'fire', cell })),
    ],
  },
  { kind: 'mancala', host: 'Leo', opponent: 'Priya', moves: [{ pit: 2 }, { pit: 5 }, { pit: 1 }] },
  { kind: 'code', host: 'Jonas', opponent: 'Nora' },
  { kind: 'dots', host: 'Priya' },
];

export function writeDemoGames(): void {
  const team = demoTeam(MARLOW_FINCH);
  const { organizationId, idOf } = team;
  const conversationId = randomUUID();
  const createdAt = workday(3, '12:00');
  insert('conversations', {
    id: conversationId,
    organizationId,
    kind: 'channel',
    name: 'coffee-break',
    description: 'Five minutes over a board',
    createdById: idOf('Ella'),
    createdAt,
  });
  for (const [place, game] of games.entries()) {
    // Twenty minutes lie between two games: with ten of them the first is 200 minutes old and the
    // last 20.
    writeGame(team, conversationId, game, minutesAgo(20 * (games.length - place)));
  }
  for (const name of ['Nora', 'Priya', 'Tomas', 'Ben', 'Jonas', 'Ella', 'Leo']) {
    const place = { conversationId, membershipId: idOf(name), organizationId };
    // Every game adds one message, so with the number of games as the last one read nobody starts
    // with unread messages here. The seven names are all who play in the list above.
    insert('conversationMembers', { ...place, lastReadSeq: games.length, joinedAt: createdAt });
  }
  writeStandings(team);
}

/** Who won how often in the month before, so that there are champions. */
const lastMonth = { chess: { Nora: 4, Tomas: 2 }, four: { Ben: 3 }, xo: { Priya: 2, Leo: 1 } };

/**
 * Adds to the tallies directly, without games behind them. Only wins are entered, so whoever lost
 * in that month gets no row from here.
 */
function writeStandings({ organizationId, idOf }: DemoTeam): void {
  // The first seven characters of the day are its year and month.
  const month = monthBefore(todayOf(organizationId).slice(0, 7));
  for (const [kind, winners] of Object.entries(lastMonth)) {
    for (const [name, wins] of Object.entries(winners)) {
      addToTally(
        { organizationId, month, kind: kind as TwoPlayerKind, membershipId: idOf(name) },
        { wins, draws: 0, losses: 0 },
      );
    }
  }
}

/**
 * Replays a game through the same rules as a real one, so that the stored position, the result and
 * the standings fit together.
 */
function writeGame({ organizationId, idOf }: DemoTeam, conversationId: string, game: DemoGame, at: string) {
  const { kind, host, opponent, moves = [], ended } = game;
  const id = randomUUID();
  const hostId = idOf(host);
  const { text } = addGame(id, {
    organizationId,
    hostId,
    kind,
    opponentId: opponent ? idOf(opponent) : null,
  });
  const card = { name: 'game', recordId: id } as const;
  // The message gets the id of the game: the two are joined by it wherever games are read.
  addMessage(conversationId, { id, authorId: hostId, text, card, at });
  const { initial, apply, result } = rulesOf(kind);
  let position = initial();
  // The list does not say who moves. The host's seat is asked first, and if it may not move the
  // other one does, which also covers games where a turn does not simply alternate.
  for (const move of moves) position = apply(position, move, mayMove(kind, position, 0) ? 0 : 1);
  const ending = ended ?? result(position);
  // Still an invitation, just as `addGame` left it.
  if (moves.length === 0 && !ending) return;
  // A declined game was not played, and the expired one has no opponent, so neither reaches the
  // standings.
  if (ending && opponent && ending.outcome !== 'declined') {
    countResult({ organizationId, kind, hostId, opponentId: idOf(opponent) }, ending.winner);
  }
  const finished = ending && { ...ending, state: 'finished', finishedAt: at };
  const played = { position: JSON.stringify(position), moveCount: moves.length, version: moves.length + 1 };
  // The order of the spreads matters: 'playing' stands unless there is an ending, whose 'finished'
  // then replaces it. Nine moves give a version of 10.
  update('games', { state: 'playing', ...played, ...finished }, sql`id = ${id}`);
}
