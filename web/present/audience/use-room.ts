import { useStorePart } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import type { PresenterSession } from '../presenting/presenter-session.ts';

/** What there is of the room in which everybody hears each other. */
export function useRoom({ store }: PresenterSession) {
  /** The server has one for this presentation. */
  const hasLive = useStorePart(store, ({ presentation }) => Boolean(presentation?.live));
  const room = useStorePart(store, ({ room }) => room);
  return { hasLive, isJoined: room === 'joined', isLost: room === 'lost' };
}

export const roomIsBusy = (): string =>
  translate('Live presentations are busy right now. Please try again soon.');
