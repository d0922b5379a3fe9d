/** Gives the tests a presenter in the room, without the screens. */
import type { PresentationLive } from '#shared/records/presentations.ts';
import {
  applyPresentationMessage,
  initialPresentationState,
  type PresentationMessage,
} from '#shared/vocabulary/presentation-model.ts';
import { connectLive, type LiveRoom } from '#web/present/live/live-room.ts';

/**
 * Kept outside the room, so it outlives a connection: entering again goes on from the last state.
 */
let state = initialPresentationState;
/**
 * Unset until enter has resolved, so the methods that use the room must wait for that.
 */
let room: LiveRoom;

const presenter = {
  /** What people wrote to each other, with who it was. */
  heard: [] as string[],
  viewers: () => room.participants(),
  listeners: () => room.listeners(),
  say: (text: string) => room.sendChat(text),
  // The state changes before the message goes out, so whoever is reached afterwards gets a state
  // that already includes it.
  tell: (message: PresentationMessage) => {
    state = applyPresentationMessage(state, message);
    room.publish(message, true);
    return state;
  },
  leave: () => room.close(),
  enter: async (live: PresentationLive) => {
    room = await connectLive({
      ...live,
      role: 'presenter',
      onMessage: () => {},
      onListeners: () => {},
      onLost: () => {},
      onChat: ({ name, text }) => presenter.heard.push(`${name}: ${text}`),
      // Reads the state at the moment of the call, and sends it whole to the newcomer alone.
      onReach: (identity) => room.publishTo({ t: 'state', state }, [identity]),
    });
  },
};
declare global {
  interface Window {
    presenter: typeof presenter;
  }
}
window.presenter = presenter;
