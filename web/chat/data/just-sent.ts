import { useSyncExternalStore } from 'react';
import { createStore } from '#web/foundation/store.ts';

export const SENT_MARK_MS = 2500;

const justSent = createStore<ReadonlySet<string>>(new Set());

/** For a moment the message's row says that it has arrived. */
export function markJustSent(id: string): void {
  justSent.set((ids) => new Set(ids).add(id));
  setTimeout(() => justSent.set((ids) => new Set([...ids].filter((other) => other !== id))), SENT_MARK_MS);
}

export const useJustSent = (id: string): boolean =>
  useSyncExternalStore(justSent.subscribe, () => justSent.get().has(id));
