import { useSyncExternalStore } from 'react';
import type { BoardStore } from './board-store.ts';
import type { BoardStoreState } from './state.ts';

/**
 * What a screen watches of a board. Presence and view change hundreds of times a second, so each screen names what it
 * shows; `choose` has to answer the same object as long as nothing of that has changed.
 */
export function useBoardState<Part>(store: BoardStore, choose: (state: BoardStoreState) => Part): Part {
  return useSyncExternalStore(store.subscribe, () => choose(store.getState()));
}
