/** Where cards stand and how large they are is the device's own; how long they stay follows the person. */
import type { NotificationSettings } from '#shared/records/notifications.ts';
import type { PopupPrefs } from '#shared/records/popups.ts';
import {
  POPUP_CORNERS,
  POPUP_SIZES,
  type PopupCorner,
  type PopupSize,
} from '#shared/vocabulary/notifications.ts';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { varnoDesktop } from '#web/foundation/host.ts';
import { createStore, useStore } from '#web/foundation/store.ts';

const CORNER = 'varno.popups.corner';
const SIZE = 'varno.popups.size';

/**
 * Writing to the device's storage tells React nothing. This count stands for the stored choices,
 * so that whoever uses it renders again and reads them anew.
 */
const version = createStore(0);

export const subscribePopupPrefs = version.subscribe;
/** Changes with each choice. */
export const usePopupPrefsVersion = (): number => useStore(version);

/**
 * In a browser the user agent is asked only if `platform` is empty: `MacIntel` gives the top
 * right, `Win32` the bottom right.
 */
export function defaultPopupCorner(): PopupCorner {
  const isMac = varnoDesktop
    ? varnoDesktop.platform === 'mac'
    : (navigator.platform || navigator.userAgent).includes('Mac');
  return isMac ? 'top-right' : 'bottom-right';
}

/**
 * Looking the stored value up in the list means that a missing or unknown one falls back to the
 * default.
 */
export const popupCorner = (): PopupCorner =>
  POPUP_CORNERS.find((corner) => corner === readFromDevice(CORNER)) ?? defaultPopupCorner();

export const popupSize = (): PopupSize =>
  POPUP_SIZES.find((size) => size === readFromDevice(SIZE)) ?? 'compact';

/**
 * A choice that is left out keeps its stored value. The count goes up after the writes, so whoever
 * it wakes reads the new values.
 */
export function savePopupPrefs({ corner, size }: { corner?: PopupCorner; size?: PopupSize }): void {
  if (corner) keepOnDevice(CORNER, corner);
  if (size) keepOnDevice(SIZE, size);
  version.set((count) => count + 1);
}

export const popupPrefs = ({
  popupStaySec,
  popupFullScreen,
}: Pick<NotificationSettings, 'popupStaySec' | 'popupFullScreen'>): PopupPrefs => ({
  corner: popupCorner(),
  size: popupSize(),
  staySec: popupStaySec,
  fullScreen: popupFullScreen,
});
