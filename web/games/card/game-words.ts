/** What a game says of itself: who plays, whose move it is and how it ended. */
import { type GameReason, otherPlayer, type Seat } from '#shared/games/game-rules.ts';
import type { ChatGame, GameOutcome } from '#shared/records/games.ts';
import { type Word, wordKey } from '#shared/words.ts';
import type { Tone } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';

type People = Pick<ChatGame, 'host' | 'opponent'>;

/** By seat. */
export const seatNames = ({ host, opponent }: People): readonly [string, string] => [
  host.name,
  opponent?.name ?? translate('Opponent'),
];

/**
 * `seat` is the winner's, also when the other one resigned: seat 1 with Ann and Ben gives “Ben
 * won, Ann resigned”. It is null where nobody won, and the texts for that name nobody.
 */
export function gameOutcomeText(game: People, outcome: GameOutcome, seat: Seat | null): string {
  const names = seatNames(game);
  const name = seat === null ? '' : names[seat];
  const loser = seat === null ? '' : names[otherPlayer(seat)];
  // All texts are made and one is taken. The type makes a new outcome fail to compile until it has
  // its text.
  const texts: Record<GameOutcome, string> = {
    win: translate('{name} won', { name }),
    draw: translate('Draw'),
    resigned: translate('{winner} won, {loser} resigned', { winner: name, loser }),
    expired: translate('Invitation expired'),
    cancelled: translate('Cancelled'),
    declined: translate('Declined'),
  };
  return texts[outcome];
}

/**
 * `line` is left out because its words depend on the kind of game and stand in `lines`. The rest
 * are translated in `resultText`, once the outcome to put in them is known.
 */
export const gameOutcomeReasons: Readonly<Record<Exclude<GameReason, 'line'>, Word>> = {
  full: wordKey('{outcome} - board full'),
  boxes: wordKey('{outcome} on boxes'),
  rounds: wordKey('{outcome} on rounds'),
  checkmate: wordKey('{outcome} by checkmate'),
  stalemate: wordKey('{outcome} - stalemate'),
  repetition: wordKey('{outcome} - threefold repetition'),
  fifty: wordKey('{outcome} - fifty-move rule'),
  material: wordKey('{outcome} - not enough material'),
  score: wordKey('{outcome} on score'),
  sunk: wordKey('{outcome} - fleet sunk'),
  tries: wordKey('{outcome} on tries'),
  no_moves: wordKey('{outcome} - no moves left'),
  quiet: wordKey('{outcome} - 40 moves without a capture'),
  agreed: wordKey('{outcome} - agreed'),
};

/** Each game asks for a line of its own length. */
const lines: Partial<Record<ChatGame['kind'], Word>> = {
  xo: wordKey('{outcome} by three in a row'),
  four: wordKey('{outcome} by four in a row'),
  five: wordKey('{outcome} by five in a row'),
};

/** Nothing while the game goes on. */
export function resultText({ result, ...game }: ChatGame): string | undefined {
  if (!result) return undefined;
  const { reason, winner } = result;
  const outcome = gameOutcomeText(game, result.outcome, winner);
  // Without a reason, or for a line in a kind that has no words for it, `text` is empty-handed and
  // the outcome stands alone. Otherwise it is put in: “Ann won” becomes “Ann won by three in a
  // row”.
  const text = reason === 'line' ? lines[game.kind] : reason && gameOutcomeReasons[reason];
  return text ? translate(text, { outcome }) : outcome;
}

/** `good` asks the viewer to act. */
type GameStatus = { text: string; tone?: Extract<Tone, 'good' | 'sky'> };

/**
 * A state other than playing or finished is worded as an invitation. A finished game gets no tone,
 * since it asks nothing of anyone.
 */
export function gameStatus(game: ChatGame): GameStatus {
  const { state, opponent, openInvite, result } = game;
  if (state === 'playing') return playingStatus(game);
  if (state === 'finished') {
    return { text: result ? gameOutcomeText(game, result.outcome, result.winner) : translate('Finished') };
  }
  // An open invitation is worded as open even if an opponent is set.
  return opponent && !openInvite
    ? waiting(translate('Waiting for {name}', { name: opponent.name }))
    : waiting(translate('Open to anyone here'));
}

const waiting = (text: string): GameStatus => ({ text, tone: 'sky' });
const asking = (text: string): GameStatus => ({ text, tone: 'good' });

/**
 * The kinds in which both may act at once come first. Their `toMove` can be null, which the
 * general line further down would word as the viewer's move.
 */
function playingStatus(game: ChatGame): GameStatus {
  const { me, toMove } = game;
  const names = seatNames(game);
  if (game.kind === 'rps') {
    // The last round is the current one, and no round yet counts as no pick. Somebody watching has
    // no seat and is never taken to have picked, so `me` is a seat wherever `picked` holds.
    const picked = me !== null && game.board.rounds.at(-1)?.picks[me];
    return picked
      ? waiting(translate('Waiting for {name}', { name: names[otherPlayer(me)] }))
      : waiting(translate('Both pick'));
  }
  if (game.kind === 'fleet' && game.board.phase === 'placing') {
    // Has to come before the comparison with `me`, which is null for somebody watching and would
    // equal a null `toMove`.
    if (toMove === null) return waiting(translate('Both place ships'));
    if (toMove === me) return asking(translate('Place your ships'));
    return waiting(translate('Waiting for {name} to place', { name: names[toMove] }));
  }
  if (toMove === null) return asking(translate('Your move'));
  const name = names[toMove];
  if (game.kind === 'code') {
    // Before the first round there is no setter to read, and seat 0 is taken to set.
    const isSetting = toMove === (game.board.rounds.at(-1)?.setter ?? 0);
    if (toMove === me) return asking(isSetting ? translate('You set the code') : translate('Your guess'));
    return waiting(
      isSetting ? translate('{name} sets the code', { name }) : translate('{name} guesses', { name }),
    );
  }
  return toMove === me ? asking(translate('Your move')) : waiting(translate("{name}'s move", { name }));
}

/**
 * While nobody has joined, the opponent's place reads “first to join”. `me` is null for somebody
 * who has no seat, and only then is the note about watching added.
 */
export function metaText(game: ChatGame): string {
  const { host, opponent, moveCount: count, me } = game;
  const values = { host: host.name, opponent: opponent?.name ?? translate('first to join'), count };
  return me === null
    ? translate('{host} vs {opponent} · Move {count} · you are watching', values)
    : translate('{host} vs {opponent} · Move {count}', values);
}
