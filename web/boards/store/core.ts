import { createStore, type Store } from '#web/foundation/store.ts';
import { type BoardStoreState, FIRST_STATE } from './state.ts';

/** What the parts of a board's store share. */
export type StoreCore = Pick<Store<BoardStoreState>, 'get' | 'subscribe'> & {
  patch: (change: Partial<BoardStoreState>) => void;
};

export function createCore(): StoreCore {
  const { get, set, subscribe } = createStore(FIRST_STATE);
  return { get, subscribe, patch: (change) => set((old) => ({ ...old, ...change })) };
}
