/** The main window, the tray and the menus. */
import { BrowserWindow, type MenuItemConstructorOptions } from 'electron';
import { APP_ORIGIN, ICON, pagePreferences } from './app-pages.ts';

let isQuitting = false;

/** From now on the main window closes when it is asked to. */
export function startQuitting(): void {
  isQuitting = true;
}

/** `isFirst`: the first main window of this run, which stays hidden when the app was opened at login. */
export function createWindow(_isFirst: boolean): BrowserWindow {
  const win = new BrowserWindow({
    width: 1280,
    height: 820,
    show: false,
    title: 'Halvo Varno',
    icon: ICON,
    webPreferences: pagePreferences,
  });
  win.once('ready-to-show', () => win.show());
  win.on('close', (event) => {
    if (isQuitting) return;
    event.preventDefault();
    win.hide();
  });
  void win.loadURL(`${APP_ORIGIN}/app`);
  return win;
}

/** What the tray's menu and the application's menu share. */
export function appItems(
  updateItems: MenuItemConstructorOptions[],
  _refreshMenus: () => void,
): MenuItemConstructorOptions[] {
  return updateItems;
}

export function makeMenu(_show: () => void, _items: MenuItemConstructorOptions[], _print: () => void): void {}

/** Answers what builds the tray's menu anew. */
export function makeTray(_show: () => void, _items: () => MenuItemConstructorOptions[]): () => void {
  return () => {};
}
