/** How much is unread: on the app's icon, in the task bar and beside the tray icon. */
import { app, type BrowserWindow, type NativeImage, nativeImage } from 'electron';
import { isWindows } from '../settings.ts';
import { words } from '../words.ts';
import { setTrayTip } from './tray.ts';

const MOST = 9999;

let listener: ((count: number) => void) | undefined;

export function onBadge(hear: (count: number) => void): void {
  listener = hear;
}

/** Takes what a page or the server gave as a count. */
export function setBadge(given: unknown): void {
  const isCount = typeof given === 'number' && Number.isFinite(given) && given > 0;
  const count = isCount ? Math.min(Math.floor(given), MOST) : 0;
  app.setBadgeCount(count);
  listener?.(count);
}

export function showBadge(win: BrowserWindow | undefined, count: number): void {
  if (isWindows && win && !win.isDestroyed()) {
    if (count > 0) win.setOverlayIcon(dot(16), words('{count} unread', { count }));
    else win.setOverlayIcon(null, '');
  }
  setTrayTip(count > 0 ? words('Halvo Varno: {count} unread', { count }) : 'Halvo Varno');
}

/** A red disc with a smooth edge that fills a square. */
function dot(size: number): NativeImage {
  const pixels = Buffer.alloc(size * size * 4);
  for (let pixel = 0; pixel < size * size; pixel++) {
    const across = (pixel % size) + 0.5 - size / 2;
    const down = Math.floor(pixel / size) + 0.5 - size / 2;
    const cover = Math.min(1, Math.max(0, size / 2 - Math.hypot(across, down)));
    pixels.set([43, 43, 224, Math.round(cover * 255)], pixel * 4);
  }
  return nativeImage.createFromBitmap(pixels, { width: size, height: size });
}
