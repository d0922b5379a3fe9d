/** The main window. Closing only hides it, so that calls and notifications go on. */
import { BrowserWindow, dialog } from 'electron';
import { APP_ORIGIN, ICON, pagePreferences } from '../app-pages.ts';
import { isMac } from '../settings.ts';
import { openedAtLogin } from '../system/login-item.ts';
import { OWN_TITLE_BAR, savedTitleBar } from './title-bar.ts';
import { keepBounds, savedBounds } from './window-bounds.ts';
import { windowsKeys } from './windows-keys.ts';

let isQuitting = false;

/** From now on the main window closes when it is asked to. */
export function startQuitting(): void {
  isQuitting = true;
}

/** `isFirst`: the first main window of this run, which stays hidden when the app was opened at login. */
export function createWindow(isFirst: boolean): BrowserWindow {
  const { maximized, ...bounds } = savedBounds();
  const win = new BrowserWindow({
    ...bounds,
    minWidth: 380,
    minHeight: 500,
    show: false,
    title: 'Halvo Varno',
    icon: ICON,
    webPreferences: {
      ...pagePreferences,
      spellcheck: true,
      // Notifications sound without a click, and calls and live work go on behind other windows.
      autoplayPolicy: 'no-user-gesture-required',
      backgroundThrottling: false,
    },
    ...(OWN_TITLE_BAR && { titleBarStyle: 'hidden', titleBarOverlay: savedTitleBar() }),
  });
  if (OWN_TITLE_BAR) windowsKeys(win);

  if (isFirst && openedAtLogin()) {
    // Now it would show the window.
    if (maximized) win.once('show', () => win.maximize());
  } else {
    win.once('ready-to-show', () => {
      if (maximized) win.maximize();
      win.show();
    });
  }
  keepBounds(win);
  hideOnClose(win);
  askBeforeLeaving(win);
  openAfterCrash(win);
  void win.loadURL(`${APP_ORIGIN}/app`);
  return win;
}

const CRASH_PAUSE_MS = 10_000;

/** Opens a crashed page again, away from what crashed it. One that crashes even there is given a pause. */
function openAfterCrash(win: BrowserWindow): void {
  let openedAt = -Infinity;
  win.webContents.on('render-process-gone', (_event, { reason }) => {
    if (reason === 'clean-exit') return;
    const wait = Math.max(0, openedAt + CRASH_PAUSE_MS - performance.now());
    openedAt = performance.now() + wait;
    setTimeout(() => {
      if (!win.isDestroyed()) void win.loadURL(`${APP_ORIGIN}/app`);
    }, wait);
  });
}

function hideOnClose(win: BrowserWindow): void {
  win.on('close', (event) => {
    if (isQuitting) return;
    event.preventDefault();
    if (isMac && win.isFullScreen()) {
      // A hidden window would leave its black full screen behind.
      win.once('leave-full-screen', () => win.hide());
      win.setFullScreen(false);
    } else win.hide();
  });
}

/** A page that is still sending something, or listens to somebody, wants to stay. */
function askBeforeLeaving(win: BrowserWindow): void {
  win.webContents.on('will-prevent-unload', (event) => {
    // The question belongs to the window, which may be hidden.
    win.show();
    const answer = dialog.showMessageBoxSync(win, {
      type: 'question',
      message: 'Not everything is sent yet.',
      detail: 'What has not arrived yet is lost if you leave now.',
      buttons: ['Stay', 'Leave Anyway'],
      defaultId: 0,
      cancelId: 0,
    });
    if (answer === 1) event.preventDefault();
    else isQuitting = false;
  });
}
