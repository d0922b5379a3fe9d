import { createContext, useContext } from 'react';
import { createStore, type Store } from '#web/foundation/store.ts';

export type Composer = {
  /** Answers whether it took them: it may be full, or take none. */
  add: (files: File[]) => boolean;
  focus: () => void;
};
export const newSlot = () => createStore<Composer | null>(null);

/** Holds the composer that is open in a part of the page. */
export const ComposerSlot = createContext<Store<Composer | null> | null>(null);

/** Tells which composer takes files now. */
export function useTargetComposer(): () => Composer | null {
  const slot = useContext(ComposerSlot);
  return () => slot?.get() ?? null;
}
