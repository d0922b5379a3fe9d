/** What can be shared: each display and each window of this app, with a picture of what the app shows there. */
import { BrowserWindow } from './browser-window.ts';
import { nativeImage } from './native-image.ts';
import { screen } from './screen.ts';

type Source = Electron.DesktopCapturerSource;

/** Only the app's own windows can be looked at: a display shows what its first window does. */
async function describe(window: BrowserWindow | undefined, size: Electron.Size | undefined, source: object) {
  const thumbnail = window ? await window.page.capturePage(size) : nativeImage.createEmpty();
  return { appIcon: null, thumbnail, ...source } as unknown as Source;
}

export const desktopCapturer = {
  getSources({ types, thumbnailSize = { width: 150, height: 150 } }) {
    const windows = BrowserWindow.getAllWindows();
    const displays = types.includes('screen') ? screen.getAllDisplays() : [];
    return Promise.all([
      ...displays.map(({ id }, index) =>
        describe(windows[0], thumbnailSize, {
          id: `screen:${id}:0`,
          name: displays.length === 1 ? 'Entire screen' : `Screen ${index + 1}`,
          display_id: String(id),
        }),
      ),
      ...(types.includes('window') ? windows : []).map((window) =>
        describe(window, thumbnailSize, {
          id: window.getMediaSourceId(),
          name: window.getTitle(),
          display_id: '',
        }),
      ),
    ]);
  },
} satisfies Electron.DesktopCapturer;
