/** The cards on this page, the newest first. */
import type { PopupCard } from '#shared/records/popups.ts';
import { createStore, useStore } from '#web/foundation/store.ts';

export type PopupEntry = {
  card: PopupCard;
  /** When it came, in ms. */
  at: number;
  /** Somebody writes in it: whatever else comes, it stays where it is. */
  isHeld: boolean;
};

const entries = createStore<readonly PopupEntry[]>([]);

const isOf =
  (id: string) =>
  ({ card }: PopupEntry): boolean =>
    card.notificationId === id;

export const popupStore = {
  /**
   * A card that comes again moves to the top with what it tells now. Where somebody writes nothing moves: what is new
   * stands behind that card.
   */
  add: (card: PopupCard): void =>
    entries.set((list) => {
      const isKnown = isOf(card.notificationId);
      const entry = { card, at: Date.now(), isHeld: list.find(isKnown)?.isHeld ?? false };
      if (entry.isHeld) return list.map((other) => (isKnown(other) ? entry : other));
      const others = list.filter((other) => !isKnown(other));
      return others.toSpliced(others.findLastIndex(({ isHeld }) => isHeld) + 1, 0, entry);
    }),
  remove: (id: string): void =>
    entries.set((list) => (list.some(isOf(id)) ? list.filter((entry) => !isOf(id)(entry)) : list)),
  hold: (id: string, isHeld: boolean): void =>
    entries.set((list) => {
      const entry = list.find(isOf(id));
      if (!entry || entry.isHeld === isHeld) return list;
      return list.map((other) => (other === entry ? { ...entry, isHeld } : other));
    }),
  list: entries.get,
  subscribe: entries.subscribe,
};

export const usePopupEntries = (): readonly PopupEntry[] => useStore(entries);

const MOST_SHOWN = 3;

/** The newest three, and whichever somebody writes in: it takes the place of one of them. */
export function shownEntries(list: readonly PopupEntry[]): readonly PopupEntry[] {
  const held = list.filter(({ isHeld }) => isHeld);
  const others = list.filter(({ isHeld }) => !isHeld).slice(0, Math.max(0, MOST_SHOWN - held.length));
  return list.filter((entry) => held.includes(entry) || others.includes(entry));
}

const TEST = 'test-';
/** None of its buttons reaches the server. */
export const isTestPopup = ({ notificationId }: PopupCard): boolean => notificationId.startsWith(TEST);
export const testPopupId = (): string => TEST + Date.now();
