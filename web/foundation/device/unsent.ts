/**
 * What somebody wrote and has not sent yet. The device keeps it until it is emptied, also when its page is gone, and
 * every window shows the same. Signing out wipes it: colleagues may share a device.
 */

import { createStore, type Store } from '../store.ts';
import { keysOnDevice, readFromDevice } from './device-storage.ts';
import { keepWords } from './keep-words.ts';
import { keptRecord } from './kept-json.ts';

const PREFIX = 'varno.unsent.';

type Opened = { store: Store<unknown>; empty: unknown };
const opened = new Map<string, Opened>();
/** What another window wrote is not written again: by then it may have written more. */
let followed: unknown;

/** One text with all that goes with it. `key` names its writer and its place; `empty` is what nothing looks like. */
export function unsentStore<Kept extends object>(key: string, empty: Kept): Store<Kept> {
  const known = opened.get(PREFIX + key);
  if (known) return known.store as Store<Kept>;
  const store = createStore(keptUnder(PREFIX + key, empty));
  store.subscribe(() => {
    if (store.get() === followed) return;
    const text = JSON.stringify(store.get());
    keepWords(PREFIX + key, text === JSON.stringify(empty) ? null : text);
  });
  opened.set(PREFIX + key, { store: store as Store<unknown>, empty });
  return store;
}

/** The keys that begin so and have something. */
export function unsentKeys(beginning = ''): string[] {
  const isAsked = (key: string) => key.startsWith(PREFIX + beginning);
  const inMemory = [...opened].flatMap(([key, text]) => (isAsked(key) && !isEmpty(text) ? key : []));
  return [...new Set([...inMemory, ...keysOnDevice().filter(isAsked)])].map((key) =>
    key.slice(PREFIX.length),
  );
}

/** What the device has under one of them, whatever it is. */
export const keptUnsent = (key: string): object => keptRecord(readFromDevice(PREFIX + key));

/** Forms are emptied with an object of their own. */
const isEmpty = ({ store, empty }: Opened): boolean =>
  store.get() === empty || JSON.stringify(store.get()) === JSON.stringify(empty);

export function wipeUnsent(): void {
  for (const { store, empty } of opened.values()) store.set(empty);
  for (const key of unsentKeys()) keepWords(PREFIX + key, null);
}

// Written, sent or wiped in another window.
addEventListener('storage', ({ key }) => {
  const known = key !== null && opened.get(key);
  if (!known) return;
  followed = keptUnder(key, known.empty as object);
  known.store.set(followed);
  followed = undefined;
});

/** An earlier version of the app may have kept less of it. */
function keptUnder<Kept extends object>(key: string, empty: Kept): Kept {
  try {
    const kept = JSON.parse(readFromDevice(key) ?? 'null') as Partial<Kept> | null;
    return kept ? { ...empty, ...kept } : empty;
  } catch {
    return empty;
  }
}
