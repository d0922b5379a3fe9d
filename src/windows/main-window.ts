/** The one main window, and what brings it forward. */
import type { BrowserWindow } from 'electron';
import type { PageChannels } from '#shared/desktop-bridge.ts';
import { createWindow } from './shell.ts';

let win: BrowserWindow | undefined;
let isFirst = true;

export const mainWindow = (): BrowserWindow | undefined => win;

export function openMainWindow(): void {
  const created = createWindow(isFirst);
  isFirst = false;
  win = created;
  created.once('closed', () => {
    if (win === created) win = undefined;
  });
}

export function tellMainPage<Channel extends keyof PageChannels>(
  channel: Channel,
  ...told: Parameters<PageChannels[Channel]>
): void {
  win?.webContents.send(channel, ...told);
}

/** Brings the main window forward. A new one shows itself once it is ready. */
export function show(): void {
  if (!win) {
    openMainWindow();
    return;
  }
  if (win.isMinimized()) win.restore();
  win.show();
  win.focus();
}

/** Opens a path of the app in the main window, in the organization that it belongs to. */
export function open(...place: Parameters<PageChannels['varno:open']>): void {
  show();
  const page = win?.webContents;
  const send = () => tellMainPage('varno:open', ...place);
  // A page that is still loading has no bridge yet that could keep the path.
  if (page?.isLoadingMainFrame()) page.once('did-finish-load', send);
  else send();
}
