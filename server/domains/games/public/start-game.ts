import type { TwoPlayerKind } from '#shared/vocabulary/games.ts';
import { postGame } from '../inviting.ts';

type Pair = {
  organizationId: string;
  conversationId: string;
  kind: TwoPlayerKind;
  /** Begins. */
  hostId: string;
  opponentId: string;
};

/** Part of a write: posts a game that both want, and in which the first move can be made. Answers the message's id. */
export const startGame = ({ conversationId, ...pair }: Pair): string =>
  postGame({ id: conversationId, kind: 'channel' }, { ...pair, state: 'playing' });
