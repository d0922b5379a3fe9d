/**
 * The desktop runtime: a module of the same shape as the part of Electron that the main process in `src/` uses,
 * over the system's Chromium. It is for machines that cannot have Electron's own program, and for tests.
 */
import { app } from './app.ts';
import { startBrowser } from './browser.ts';
import { takePageOfPage, watchWindows } from './browser-window.ts';
import { readDisplays } from './screen.ts';
import { answerCall } from './web-contents.ts';

export { app } from './app.ts';
export { BrowserWindow } from './browser-window.ts';
export { ipcMain } from './ipc-main.ts';
export { net } from './net.ts';
export { protocol } from './schemes.ts';
export { screen } from './screen.ts';
export { session } from './session.ts';

/** Once the main script has run: it may still choose folders and switches, or find that it runs already. */
setImmediate(() => void start());

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => app.quit());

async function start(): Promise<void> {
  if (app.isEnding()) return;
  const browser = await startBrowser(answerCall, takePageOfPage);
  watchWindows(browser);
  await readDisplays(browser);
  app.becomeReady();
}
