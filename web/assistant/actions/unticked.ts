/**
 * The tickets that somebody has unticked on a card. The server hears of them when the card is pressed. Whoever wants another card in
 * its place has to tell of them, or they are back.
 */
import { createStore, type Store } from '#web/foundation/store.ts';

const stores = new Map<string, Store<ReadonlySet<string>>>();

export function untickedOn(actionId: string): Store<ReadonlySet<string>> {
  const store = stores.get(actionId) ?? createStore<ReadonlySet<string>>(new Set());
  stores.set(actionId, store);
  return store;
}
