/** Where the main window was, for the next start. */
import { type BrowserWindow, type Rectangle, screen } from 'electron';
import { readOwnJson, writeOwnJson } from '../own-files.ts';

const FILE = 'window.json';
const DEFAULT_SIZE = { width: 1280, height: 820 };
const SAVE_DELAY_MS = 400;

type WindowPlace = Partial<Rectangle> & { maximized: boolean };

export const savedBounds = (): WindowPlace =>
  placeOnScreen(
    readOwnJson(FILE),
    screen.getAllDisplays().map(({ workArea }) => workArea),
  );

/** What was saved, as far as it can be used. Without a position the system finds one. */
export function placeOnScreen(saved: unknown, areas: readonly Rectangle[]): WindowPlace {
  const { x, y, width, height, maximized } = Object(saved) as Record<string, unknown>;
  if (!isNumber(width) || !isNumber(height)) return { ...DEFAULT_SIZE, maximized: false };
  const size = { width, height, maximized: maximized === true };
  const isOnScreen = isNumber(x) && isNumber(y) && areas.some((area) => isWithin(area, x, y));
  return isOnScreen ? { x, y, ...size } : size;
}

const isNumber = (value: unknown): value is number => Number.isFinite(value);

/** Whether enough of a window that begins there can be seen, and taken hold of. */
const isWithin = (area: Rectangle, x: number, y: number) =>
  x >= area.x - 50 && y >= area.y - 50 && x + 100 <= area.x + area.width && y + 100 <= area.y + area.height;

export function keepBounds(win: BrowserWindow): void {
  let timer: NodeJS.Timeout | undefined;
  const save = () => {
    if (win.isDestroyed() || win.isMinimized()) return;
    writeOwnJson(FILE, { ...win.getNormalBounds(), maximized: win.isMaximized() });
  };
  const saveSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(save, SAVE_DELAY_MS);
  };
  win.on('resize', saveSoon);
  win.on('move', saveSoon);
  win.on('maximize', saveSoon);
  win.on('unmaximize', saveSoon);
}
