/** The app's pages: where they come from, and what they may do. */
import { join } from 'node:path';
import type { WebPreferences } from 'electron';

const BESIDE = join(import.meta.dirname, '..');

/** The private origin of every page. The main process answers all of its requests itself. */
export const APP_ORIGIN = 'app://varno';
/** The files of the web application. */
export const WWW = join(BESIDE, 'www');
/** The icon of windows and tray. */
export const ICON = join(BESIDE, 'build/icon.png');

/** Whether an address is of the private origin. Everything that the main process allows a page depends on it. */
export function fromApp(url: string | undefined): boolean {
  return url === APP_ORIGIN || Boolean(url?.startsWith(`${APP_ORIGIN}/`));
}

/** For every window with a page of the app: no way to the operating system but the bridge. */
export const pagePreferences: WebPreferences = {
  preload: join(import.meta.dirname, 'preload.cjs'),
  contextIsolation: true,
  sandbox: true,
  nodeIntegration: false,
  webSecurity: true,
};
