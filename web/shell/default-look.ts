/** The look of a device on which nobody has chosen one. It is never saved to anyone's account. */
import type { AppearancePrefs } from '#shared/vocabulary/appearance.ts';
import { applyAppearance, setDeviceLook, storedLook } from '#web/foundation/appearance.ts';

/** Set while the look in use is this default. */
const MARK = 'varno.defaultLook';
/** Where a chosen look is kept, now and by earlier versions. */
const CHOSEN = ['halvo.appearance', 'ketto.theme'];

export function applyDefaultLook(): void {
  try {
    if (CHOSEN.some((key) => localStorage.getItem(key))) return;
    setDeviceLook({ theme: 'glass' });
    localStorage.setItem(MARK, '1');
  } catch {
    // Without storage every start is a first one.
  }
}

/** Takes over the look that came with the person's account, or keeps the device's default without one. */
export function preferServerLook(look: AppearancePrefs | null | undefined): void {
  try {
    if (look) localStorage.removeItem(MARK);
    else if (localStorage.getItem(MARK)) setDeviceLook(storedLook());
  } catch {
    // The look in use stays.
  }
  applyAppearance(look);
}
