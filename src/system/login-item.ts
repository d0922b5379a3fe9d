/** Starting the app with the computer, hidden until the person wants it. Linux leaves this to the person. */
import { app } from 'electron';
import { isMac, isWindows } from '../settings.ts';

const HIDDEN = '--hidden';

export const canOpenAtLogin = isMac || isWindows;

// Windows finds the entry by the arguments it was made with.
export const opensAtLogin = (): boolean =>
  canOpenAtLogin && app.getLoginItemSettings({ args: [HIDDEN] }).openAtLogin;

export function setOpenAtLogin(on: boolean): void {
  if (canOpenAtLogin) app.setLoginItemSettings({ openAtLogin: on, args: [HIDDEN] });
}

export const openedAtLogin = (): boolean =>
  process.argv.includes(HIDDEN) || (isMac && app.getLoginItemSettings().wasOpenedAtLogin);
