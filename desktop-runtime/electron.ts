/**
 * The desktop runtime: a module of the same shape as the part of Electron that the main process in `src/` uses,
 * over the system's Chromium. It stands in for Electron's own program on machines that cannot have it, and in
 * tests. `desktop-runtime/electron main.js` starts a main process on it. Names, arguments, events and defaults are
 * Electron's; a member that is missing here is one that `src/` never needed.
 *
 * What differs, because Chromium does not let itself be told otherwise:
 * - A page of `app://varno` stands at `https://varno.app.localhost`. Handlers, events and senders see `app://varno`;
 *   pages use relative addresses.
 * - The app is asked what an origin may do when its first page loads, not when a page first wants to.
 * - Tray, menus, badge and login item are only kept, for tests to read and press. Shortcuts of menus work. With a
 *   display, a hidden window is minimized, and one that a person closes is closed for good: no tray would bring it back.
 * - With a display, the browser itself asks whether to leave a page that wants to stay, and not the app.
 *
 * Tests (`tests/desktop/support/desktop.ts`) start the app with `startDesktop()` and get:
 * - `page('/app')`: the Playwright page at that path; `startAgain('halvovarno://…')`: a second start.
 * - `system.look()`: windows, tray, menus, notifications, badge, dialogs, opened links, printed pages, downloads.
 * - `system.press('tray', 'Quit …')`, `press('app', 'File', 'Print…')`, `press('context', 'Copy')`: a menu item.
 * - `system.clickTray()`, `clickNotification(title)`, `pressDialog(button)`, `clickDock()`, `openLink(link)` (macOS).
 * - `system.answerDialogs(button)`: what to press in later boxes that the whole app waits for.
 * - `system.useWindow(id, 'close')`, `moveWindow(id, bounds)`: what a window's frame offers.
 * - `system.chooseLanguages([…])`, `addDisplay(width, height)`, `refuseLinks()`: another system around the app.
 * - `env: { DESKTOP_RUNTIME_RESOURCES: folder }`: the app as it is once packaged, with its resources there.
 * - `startDesktop({ platform: 'win32', keyring: true, env, args })`: the app as it is elsewhere.
 */
import { app } from './app.ts';
import { startBrowser } from './browser.ts';
import { takePageOfPage, watchWindows } from './browser-window.ts';
import { answerCall } from './page.ts';
import { readDisplays } from './screen.ts';
import { keepDownloads } from './session.ts';
import { answerTests } from './test-surface.ts';

export { app } from './app.ts';
export { BrowserWindow } from './browser-window.ts';
export { clipboard } from './clipboard.ts';
export { desktopCapturer } from './desktop-capturer.ts';
export { dialog } from './dialog.ts';
export { ipcMain } from './ipc-main.ts';
export { Menu, MenuItem } from './menu.ts';
export { nativeImage } from './native-image.ts';
export { net } from './net.ts';
export { Notification } from './notification.ts';
export { safeStorage } from './safe-storage.ts';
export { protocol } from './schemes.ts';
export { screen } from './screen.ts';
export { session } from './session.ts';
export { shell } from './shell.ts';
export { Tray } from './tray.ts';

if (process.send) answerTests();

/** Once the main script has run: it may still choose folders and switches, or find that it runs already. */
setImmediate(() => {
  start().catch((error: Error) => {
    console.error('The app could not start:', error.message);
    app.exit(1);
  });
});

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => app.quit());

async function start(): Promise<void> {
  if (app.isEnding()) return;
  await startBrowser(answerCall, takePageOfPage, [watchWindows, readDisplays, keepDownloads]);
  app.becomeReady();
}
