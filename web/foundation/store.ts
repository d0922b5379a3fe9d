/** State that the whole page shares and that is not the server's. Server data lives in the query cache. */
import { useSyncExternalStore } from 'react';

export type Store<State> = {
  get: () => State;
  /** Takes the new state, or a function that makes it from the old one. Readers always see a new value. */
  set: (next: State | ((old: State) => State)) => void;
  subscribe: (listener: () => void) => () => void;
};

/** What somebody may look at and not change. */
export type Readable<State> = Pick<Store<State>, 'get' | 'subscribe'>;

export function createStore<State>(initial: State): Store<State> {
  let state = initial;
  const listeners = new Set<() => void>();
  return {
    get: () => state,
    set: (next) => {
      const value = typeof next === 'function' ? (next as (old: State) => State)(state) : next;
      if (Object.is(value, state)) return;
      state = value;
      for (const listener of listeners) listener();
    },
    subscribe: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

export function useStore<State>(store: Readable<State>): State {
  return useSyncExternalStore(store.subscribe, store.get);
}

/** Draws its component anew only when that part changes. `part` answers the same value for the same state. */
export function useStorePart<State, Part>(store: Readable<State>, part: (state: State) => Part): Part {
  return useSyncExternalStore(store.subscribe, () => part(store.get()));
}
