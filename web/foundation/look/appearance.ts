/** The look in use: one record for the whole page, kept on the device and saved to the person's account. */

import {
  type AppearancePrefs,
  DENSITIES,
  MOTIONS,
  TEXT_SIZES,
  THEME_IDS,
  type ThemeId,
} from '#shared/vocabulary/appearance.ts';
import { apiRequest } from '../api.ts';
import { keepOnDevice, PERSONAL, readFromDevice } from '../device/device-storage.ts';
import { keptRecord } from '../device/kept-json.ts';
import { createStore, useStore } from '../store.ts';

const STORAGE_KEY = 'halvo.appearance';
/** Devices from before the other choices existed hold the name of a theme here. */
const OLD_THEME_KEY = 'ketto.theme';

/** Set while the account lacks what its owner chose here. Signing out forgets it (`wipeDevice`). */
const UNSAVED = `${PERSONAL}unsaved-look`;

const FIRST_LOOK: AppearancePrefs = {
  theme: 'glass',
  followDevice: true,
  textSize: 'normal',
  density: 'comfortable',
  motion: 'gentle',
};

const look = createStore(FIRST_LOOK);

/** How saving to the account stands. After `failed` the device keeps the look; the next change or start tries again. */
export type AppearanceSync = 'idle' | 'saving' | 'failed';
const sync = createStore<AppearanceSync>('idle');

export const useAppearance = (): AppearancePrefs => useStore(look);
export const useAppearanceSync = (): AppearanceSync => useStore(sync);

/** Takes a choice of the person's: shown at once, kept on the device, saved to their account. */
export function setAppearance(change: Partial<AppearancePrefs>): void {
  setDeviceLook(change);
  keepOnDevice(UNSAVED, '1');
  void saveToAccount();
}

/** Changes the look on this device only: for what the person did not choose. */
export function setDeviceLook(change: Partial<AppearancePrefs>): void {
  look.set((old) => ({ ...old, ...change }));
  show();
  keepOnDevice(STORAGE_KEY, JSON.stringify(look.get()));
}

/** Takes over the look that came with the person's account; nothing changes without one. */
export function applyAppearance(record: AppearancePrefs | null | undefined): void {
  if (sync.get() === 'saving') return;
  if (readFromDevice(UNSAVED)) {
    // A choice that has not reached the account is newer than what that answers. Another window may have made it.
    setDeviceLook(storedLook());
    void saveToAccount();
  } else {
    sync.set('idle');
    if (record) setDeviceLook(record);
  }
}

/** It was another person's: whoever is signed in now has their own. */
export const forgetUnsavedLook = (): void => keepOnDevice(UNSAVED, null);

/** Called once, before the first render. */
export function startAppearance(): void {
  look.set(storedLook());
  show();
  darkDevice().addEventListener('change', () => {
    // A new record for the same look, so that whoever shows the effective theme reads it again.
    look.set((same) => ({ ...same }));
    show();
  });
}

/** The look kept on this device; what is missing or unknown in it is as on the first day. */
export function storedLook(): AppearancePrefs {
  const stored = {
    theme: readFromDevice(OLD_THEME_KEY),
    ...keptRecord<Record<keyof AppearancePrefs, unknown>>(readFromDevice(STORAGE_KEY)),
  };
  const known = <Value>(values: readonly Value[], value: unknown, otherwise: Value) =>
    values.find((one) => one === value) ?? otherwise;
  return {
    theme: known(THEME_IDS, stored.theme, FIRST_LOOK.theme),
    followDevice: known([true, false], stored.followDevice, FIRST_LOOK.followDevice),
    textSize: known(TEXT_SIZES, stored.textSize, FIRST_LOOK.textSize),
    density: known(DENSITIES, stored.density, FIRST_LOOK.density),
    motion: known(MOTIONS, stored.motion, FIRST_LOOK.motion),
  };
}

/** Of the page that holds the app in a frame. */
let givenTheme: ThemeId | undefined;

/** From now on the app looks so, whatever the person chose or chooses. */
export function wearTheme(theme: ThemeId): void {
  givenTheme = theme;
  look.set((same) => ({ ...same }));
  show();
}

/** The theme to show, which may be the dark sister of the chosen one. */
export function effectiveTheme({ theme, followDevice }: AppearancePrefs): ThemeId {
  if (givenTheme) return givenTheme;
  if (!followDevice || !darkDevice().matches) return theme;
  if (theme === 'evening' || theme === 'ink' || theme === 'glassnight') return theme;
  return theme === 'glass' ? 'glassnight' : 'evening';
}

const darkDevice = () => matchMedia('(prefers-color-scheme: dark)');

/** The style sheets read the look from the document element. */
function show(): void {
  const { textSize, density, motion } = look.get();
  Object.assign(document.documentElement.dataset, {
    theme: effectiveTheme(look.get()),
    textSize,
    density,
    motion,
  });
}

/** One request at a time; what was chosen meanwhile follows, whether it went well or not. */
async function saveToAccount(): Promise<void> {
  if (sync.get() === 'saving') return;
  sync.set('saving');
  const appearance = look.get();
  const outcome = apiRequest('PUT', '/me/preferences', { appearance });
  sync.set(
    await outcome.then(
      () => 'idle',
      () => 'failed',
    ),
  );
  if (look.get() !== appearance) await saveToAccount();
  else if (sync.get() === 'idle') keepOnDevice(UNSAVED, null);
}
