import { useSyncExternalStore } from 'react';
import { createStore } from '#web/foundation/store.ts';

/** The row over which the quick reactions stand. `byFinger`: a long press has opened them. */
type Opened = { elementId: string; byFinger: boolean };
const opened = createStore<Opened | null>(null);

export const openQuickReactions = (elementId: string, byFinger = false) =>
  opened.set({ elementId, byFinger });
export const closeQuickReactions = () => opened.set(null);

/** What is open over this row. Only that one is drawn anew. */
export const useQuickReactionsOf = (elementId: string): Opened | null =>
  useSyncExternalStore(opened.subscribe, () => {
    const now = opened.get();
    return now?.elementId === elementId ? now : null;
  });
