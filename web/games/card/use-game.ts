import { useRef, useState } from 'react';
import { isDrawTalk } from '#shared/games/game-rules.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { ChatGame } from '#shared/records/games.ts';
import { refreshMessage } from '#web/chat/public/queries.ts';
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import { useAnswered } from '#web/foundation/own-changes.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { type GameAction, readGame, sendGameAction } from '../queries.ts';

/** `seen`: the game as it was for whoever acted. */
type Underway = { action: GameAction; move: object | undefined; seen: ChatGame };

const isStale = (error: unknown) => error instanceof ApiError && error.status === 409;

/** Both players may make these in the same moment, and both count. */
const isSimultaneous = (move: object | undefined): move is object =>
  move !== undefined &&
  ('pick' in move || ('type' in move && (move.type === 'place' || move.type === 'set')));

/** How often the viewer has moved where both do at once. Null where they take turns. */
function ownMoves(game: ChatGame): number | null {
  const { me } = game;
  if (me === null) return null;
  if (game.kind === 'rps') return game.board.rounds.filter(({ picks }) => picks[me] !== null).length;
  if (game.kind !== 'fleet') return null;
  const { ships, shots } = game.board;
  return (ships[me] ? 1 : 0) + shots[me].filter((shot) => shot !== null).length;
}

const hasOwnMove = (now: ChatGame, seen: ChatGame) => (ownMoves(now) ?? 0) > (ownMoves(seen) ?? 0);

/** Whether the game has what was asked, though no answer said so. */
function hasCounted({ action, move, seen }: Underway, now: ChatGame): boolean {
  // An invitation that is gone may be somebody else's game.
  if (!move) return !now.can[action] && (action !== 'join' || now.me !== null);
  if (isDrawTalk(move)) return now.version > seen.version;
  return ownMoves(seen) === null ? now.moveCount > seen.moveCount : hasOwnMove(now, seen);
}

/** The newest state of the game that the page knows, and how the person acts in it: one thing at a time. */
export function useGame(message: ChatMessage, given: ChatGame) {
  const [game, take] = useAnswered(given);
  const [underway, setUnderway] = useState<Underway | null>(null);
  const isBusy = useRef(false);
  const toast = useToast();
  const tellFailure = useFailureToast();

  async function send({ action, move, seen }: Underway): Promise<ChatGame | undefined> {
    const withVersion = (version: number) => move && { version, move };
    try {
      return await sendGameAction(message.id, action, withVersion(seen.version));
    } catch (error) {
      if (!isStale(error) || !isSimultaneous(move)) throw error;
      const now = await readGame(message.id);
      if (!now) throw error;
      // Pressed again after a lost answer, it must not count for the next round, too.
      if (hasOwnMove(now, seen)) return now;
      return await sendGameAction(message.id, action, withVersion(now.version));
    }
  }

  /** An answer that got lost says nothing: whether it counted is seen in the game. */
  async function hasArrived(asked: Underway): Promise<boolean> {
    const now = await readGame(message.id).catch(() => undefined);
    if (now) take(now);
    return now !== undefined && hasCounted(asked, now);
  }

  async function act(action: GameAction, move?: object): Promise<void> {
    if (isBusy.current) return;
    isBusy.current = true;
    const asked = { action, move, seen: game };
    setUnderway(asked);
    try {
      const answer = await send(asked);
      // The other game has a card of its own.
      if (answer && action !== 'rematch') take(answer);
    } catch (error) {
      if (isStale(error)) toast(translate('The game moved on. Have another look.'));
      else if (wasRefused(error) || !(await hasArrived(asked))) tellFailure(error);
      refreshMessage(message);
    } finally {
      isBusy.current = false;
      setUnderway(null);
    }
  }

  return {
    game,
    act,
    /** Something is on its way. */
    busy: underway !== null,
    acting: underway?.action,
    /** The move that is on its way, until the game has it. */
    sent: underway && underway.seen.version === game.version ? (underway.move ?? null) : null,
  };
}
