/**
 * What those who follow are told: each change as it happens, and now and then the whole state, for whoever missed one. It goes to
 * the presentation's room, and to the other windows of this browser.
 */
import type { PresentationMessage, PresentationState } from '#shared/vocabulary/presentation-model.ts';
import type { openPresentationChannel } from '../display-channel.ts';
import type { LiveRoom } from '../live/live-room.ts';

type Ways = {
  /** Null while there is none, or it is lost. */
  room: LiveRoom | null;
  windows: ReturnType<typeof openPresentationChannel> | null;
};

export type Telling = ReturnType<typeof createTelling>;

export function createTelling(stateOf: () => PresentationState) {
  const ways: Ways = { room: null, windows: null };
  /** What everybody in the room was told as a whole. */
  let toldState: PresentationState | null = null;
  /** Something is being drawn. It is in no state yet, and would vanish wherever one arrives. */
  let isDrawing = false;
  let owesState = false;

  const tell = (message: PresentationMessage, isReliable = true): void => {
    ways.windows?.post(message);
    ways.room?.publish(message, isReliable);
  };

  function tellState(): void {
    owesState = isDrawing;
    if (isDrawing) return;
    toldState = stateOf();
    tell({ t: 'state', state: toldState });
  }

  function tellWindows(): void {
    if (isDrawing) owesState = true;
    else ways.windows?.post({ t: 'state', state: stateOf() });
  }

  return {
    ways,
    tell,
    /** The whole state, as soon as nobody draws. */
    tellState,
    tellWindows,
    /** Other windows may have been opened since; in the room everybody has heard of each change. */
    repeatState: () => {
      if (stateOf() === toldState) tellWindows();
      else tellState();
    },
    /** After each change: whether it is part of a stroke that still goes on. */
    noteDrawing: (isGoingOn: boolean) => {
      isDrawing = isGoingOn;
      if (owesState) tellState();
    },
    /** Somebody new is in the room, or back. */
    greet: (identity: string) => ways.room?.publishTo({ t: 'state', state: stateOf() }, [identity]),
  };
}
