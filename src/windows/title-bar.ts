/** On Windows the page draws the main window's title bar, and says which colours the system's buttons take. */
import type { BrowserWindow } from 'electron';
import type { TitleBarColours } from '#shared/desktop-bridge.ts';
import { readOwnJson, writeOwnJson } from '../own-files.ts';
import { isWindows } from '../settings.ts';

export const OWN_TITLE_BAR = isWindows;

const FILE = 'title-bar.json';
const HEIGHT = 40;
const IVORY: TitleBarColours = { color: '#f6f1e7', symbolColor: '#241b33' };

const OPAQUE = /^#[\da-f]{6}$/i;
const CLEAR = /^rgba\(\d{1,3}, \d{1,3}, \d{1,3}, 0\)$/;

/** The colours, if they are such as a page may set. */
export function titleBarColours(given: unknown): TitleBarColours | undefined {
  const { color, symbolColor } = Object(given) as { color?: unknown; symbolColor?: unknown };
  if (typeof color !== 'string' || typeof symbolColor !== 'string') return undefined;
  const areValid = (OPAQUE.test(color) || CLEAR.test(color)) && OPAQUE.test(symbolColor);
  return areValid ? { color, symbolColor } : undefined;
}

/** What the buttons look like until the page has told its colours. */
export const savedTitleBar = () => ({ ...(titleBarColours(readOwnJson(FILE)) ?? IVORY), height: HEIGHT });

export function setTitleBar(win: BrowserWindow | undefined, colours: TitleBarColours): void {
  if (!win || win.isDestroyed()) return;
  win.setTitleBarOverlay({ ...colours, height: HEIGHT });
  writeOwnJson(FILE, colours);
}
