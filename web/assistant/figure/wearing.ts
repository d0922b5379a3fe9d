/** What people chose for their figure on this device. Nobody else sees it. */

import { useMinuteClock } from '#web/foundation/ago.tsx';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';
import { createStore, type Store, useStore } from '#web/foundation/store.ts';
import { figureExtras, figureGlasses, figureHats, lockedHats, type Outfit, seasonOutfit } from './outfits.ts';

/** The texts that the device keeps, by their keys. */
const choices = new Map<string, Store<string | null>>();

/**
 * Reads the device just once for a key and then hands out the same store. Components and choose
 * must share that one store, or a choice would not show where the outfit is drawn.
 */
function choiceUnder(key: string): Store<string | null> {
  const known = choices.get(key);
  if (known) return known;
  const choice = createStore(readFromDevice(key));
  choices.set(key, choice);
  return choice;
}

/**
 * The storage event does not fire in the window that wrote, so this one has to set its store
 * itself.
 */
function choose(key: string, text: string): void {
  keepOnDevice(key, text);
  choiceUnder(key).set(text);
}

// Chosen in another window.
addEventListener('storage', ({ key, newValue }) => {
  // A key that nobody has asked for here has no store and needs none: its first reader gets the
  // new text from the device.
  if (key !== null) choices.get(key)?.set(newValue);
});

const CALM = 'varno.sibbo.calm';
/**
 * Outfits are kept for each user, while calm mode holds for everyone on the device.
 */
const outfitKey = (userId: string) => `varno.sibbo.outfit:${userId}`;

type Dressing = 'mine' | 'season';

export function useMascotOutfit(userId: string): { dressing: Dressing; outfit: Outfit } {
  const own = ownOutfit(useStore(choiceUnder(outfitKey(userId))));
  // The date comes from the clock hook, so that a page left open can change with the season.
  const today = new Date(useMinuteClock());
  return own ? { dressing: 'mine', outfit: own } : { dressing: 'season', outfit: seasonOutfit(today) };
}

/** Nothing for those who leave it to the season. */
function ownOutfit(kept: string | null): Outfit | null {
  const { mode, outfit } = keptRecord<{ mode: Dressing; outfit: Outfit }>(kept);
  if (mode !== 'mine' || !outfit) return null;
  const { hat, glasses, extra } = outfit;
  // The kept text may be old or altered, so each piece is checked by itself: a crown with
  // sunglasses becomes no hat with sunglasses.
  return {
    hat: figureHats.includes(hat) && !lockedHats.includes(hat) ? hat : 'none',
    glasses: figureGlasses.includes(glasses) ? glasses : 'none',
    extra: figureExtras.includes(extra) ? extra : 'none',
  };
}

export const wearOutfit = (userId: string, outfit: Outfit): void =>
  choose(outfitKey(userId), JSON.stringify({ mode: 'mine', outfit }));

/**
 * Overwrites the person's own outfit, which is not kept for later.
 */
export const dressForSeason = (userId: string): void =>
  choose(outfitKey(userId), JSON.stringify({ mode: 'season' }));

/** Whether the figure keeps still. */
export const useSibboCalm = (): boolean => useStore(choiceUnder(CALM)) === '1';
export const setSibboCalm = (isCalm: boolean): void => choose(CALM, isCalm ? '1' : '0');
