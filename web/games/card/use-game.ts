import { useRef, useState } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { ChatGame } from '#shared/records/games.ts';
import { refreshMessage } from '#web/chat/public/queries.ts';
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import { useAnswered } from '#web/foundation/own-changes.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { type GameAction, readGame, sendGameAction } from '../queries.ts';

type Underway = { action: GameAction; move: object | undefined; version: number };

const isStale = (error: unknown) => error instanceof ApiError && error.status === 409;

/** Both players may make these in the same moment, and both count. */
const isSimultaneous = (move: object | undefined): move is object =>
  move !== undefined &&
  ('pick' in move || ('type' in move && (move.type === 'place' || move.type === 'set')));

/** The newest state of the game that the page knows, and how the person acts in it: one thing at a time. */
export function useGame(message: ChatMessage, given: ChatGame) {
  const [game, take] = useAnswered(given);
  const [underway, setUnderway] = useState<Underway | null>(null);
  const isBusy = useRef(false);
  const toast = useToast();
  const tellFailure = useFailureToast();

  async function send({ action, move, version }: Underway): Promise<ChatGame | undefined> {
    const withVersion = (seen: number) => move && { version: seen, move };
    try {
      return await sendGameAction(message.id, action, withVersion(version));
    } catch (error) {
      if (!isStale(error) || !isSimultaneous(move)) throw error;
      const now = await readGame(message.id);
      if (!now) throw error;
      return await sendGameAction(message.id, action, withVersion(now.version));
    }
  }

  /** An answer that got lost says nothing: whether it counted is seen in the game. */
  async function hasArrived({ action, move, version }: Underway): Promise<boolean> {
    const now = await readGame(message.id).catch(() => undefined);
    if (!now || now.version === version) return false;
    take(now);
    return !(isSimultaneous(move) && now.can[action]);
  }

  async function act(action: GameAction, move?: object): Promise<void> {
    if (isBusy.current) return;
    isBusy.current = true;
    const asked = { action, move, version: game.version };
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
    sent: underway && underway.version === game.version ? (underway.move ?? null) : null,
  };
}
