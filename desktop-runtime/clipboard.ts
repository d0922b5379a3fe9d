/** The clipboard's text, as this app wrote it last; in a window the browser hands it on to the system. */
import { BrowserWindow } from './browser-window.ts';

let text = '';

export const clipboard = {
  readText: () => text,
  writeText(written: string) {
    text = written;
    const [window] = BrowserWindow.getAllWindows();
    window?.webContents
      .executeJavaScript(`navigator.clipboard.writeText(${JSON.stringify(written)})`, true)
      .catch(() => {});
  },
};
