/** The browser's own window: put where the app wants it, and read where a person put it. */
import { setTimeout } from 'node:timers/promises';
import { headless } from './app.ts';
import { browserTarget } from './browser.ts';

export type Shown = 'normal' | 'minimized' | 'maximized' | 'fullscreen';
export type Frame = { shown: Shown; bounds: Electron.Rectangle };

export async function readFrame(targetId: string): Promise<Frame> {
  const browser = await browserTarget();
  const { bounds } = await browser.send('Browser.getWindowForTarget', { targetId });
  const { left: x = 0, top: y = 0, width = 0, height = 0, windowState: shown = 'normal' } = bounds;
  return { shown, bounds: { x, y, width, height } };
}

export async function placeFrame(targetId: string, { shown, bounds }: Frame): Promise<void> {
  const browser = await browserTarget();
  const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId });
  const change = (
    to: { windowState: Shown } | { left: number; top: number; width: number; height: number },
  ) => browser.send('Browser.setWindowBounds', { windowId, bounds: to });
  const before = await readFrame(targetId);
  if (before.shown !== shown) {
    // The browser only goes from one special state to another by way of the normal one.
    if (before.shown !== 'normal') await change({ windowState: 'normal' });
    if (shown !== 'normal') await change({ windowState: shown });
  }
  if (shown !== 'normal') return;
  const { x: left, y: top, width, height } = bounds;
  await change({ left, top, width, height });
  if (!headless) await settle(targetId, bounds);
}

/** Window managers take their time, the more so on a busy computer, and have the last word. */
async function settle(targetId: string, wanted: Electron.Rectangle, tries = 60): Promise<void> {
  const { bounds } = await readFrame(targetId);
  const arrived = bounds.x === wanted.x && bounds.y === wanted.y && bounds.width === wanted.width;
  if (arrived || tries === 0) return;
  await setTimeout(50);
  await settle(targetId, wanted, tries - 1);
}
