/** The usual keys on Windows, where the main window shows no menu. */
import { app, type BrowserWindow } from 'electron';

type Keys = Readonly<Record<string, () => void>>;

/**
 * Adds a listener on each call, so call it once for a window; twice would make one key press zoom
 * by two steps.
 */
export function windowsKeys(win: BrowserWindow): void {
  const page = win.webContents;
  const reload = () => page.reload();
  // Steps of half a level, held between -3 and 5: from 4.5 it goes to 5, and from there no
  // further.
  const zoomIn = () => page.setZoomLevel(Math.min(5, page.getZoomLevel() + 0.5));
  const zoomOut = () => page.setZoomLevel(Math.max(-3, page.getZoomLevel() - 0.5));

  const alone: Keys = { f5: reload, f11: () => win.setFullScreen(!win.isFullScreen()) };
  const withCtrl: Keys = {
    q: () => app.quit(),
    // Asks the window to close, so its `close` listeners decide; the one in shell.ts hides it
    // unless the app is quitting.
    w: () => win.close(),
    r: reload,
    '=': zoomIn,
    '+': zoomIn,
    '-': zoomOut,
    _: zoomOut,
    0: () => page.setZoomLevel(0),
  };
  const withCtrlAndShift: Keys = {
    r: () => page.reloadIgnoringCache(),
    '=': zoomIn,
    '+': zoomIn,
    ...(!app.isPackaged && { i: () => page.toggleDevTools() }),
  };

  page.on('before-input-event', (event, { type, key, control, shift, alt, meta }) => {
    // Many keyboards write characters with Ctrl and Alt together.
    if (type !== 'keyDown' || alt || meta) return;
    // Shift counts only together with Ctrl, so Shift+F5 reloads just as F5 does.
    const keys = control ? (shift ? withCtrlAndShift : withCtrl) : alone;
    // With Shift the key arrives as a capital, such as "R", while the tables hold small letters.
    const action = keys[key.toLowerCase()];
    if (!action) return;
    // Only for keys found in a table; all others still reach the page.
    event.preventDefault();
    action();
  });
}
