/** The look of a device on which nobody has chosen one. It is never saved to anyone's account. */
import type { AppearancePrefs } from '#shared/vocabulary/appearance.ts';
import { keepOnDevice, readFromDevice } from '../device/device-storage.ts';
import { applyAppearance, setDeviceLook, storedLook } from './appearance.ts';

/** Set while the look in use is this default. */
const MARK = 'varno.defaultLook';
/** Where a chosen look is kept, now and by earlier versions. */
const CHOSEN = ['halvo.appearance', 'ketto.theme'];

export function applyDefaultLook(): void {
  if (CHOSEN.some(readFromDevice)) return;
  setDeviceLook({ theme: 'glass' });
  keepOnDevice(MARK, '1');
}

/** Takes over the look that came with the person's account, or keeps the device's default without one. */
export function preferServerLook(look: AppearancePrefs | null | undefined): void {
  if (look) keepOnDevice(MARK, null);
  else if (readFromDevice(MARK)) setDeviceLook(storedLook());
  applyAppearance(look);
}
