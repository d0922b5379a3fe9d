/** The displays of this computer. */
import type { Target } from './chromium.ts';

/**
 * The primary display stands first whenever the list isn't empty; `primaryDisplay` relies on that.
 * The list is empty until the first `readDisplays`, and each later call replaces it whole.
 */
let displays: Electron.Display[] = [];

export async function readDisplays(browser: Target): Promise<void> {
  const { screenInfos } = await browser.send('Emulation.getScreenInfos');
  // True counts as 1 and false as 0, so a primary display compared with another gives -1 and moves
  // to the front. The sort is stable: the rest keep the browser's order.
  displays = screenInfos
    .toSorted((one, other) => Number(other.isPrimary) - Number(one.isPrimary))
    .map((info) => {
      const { left, top, width, height, availLeft, availTop, availWidth, availHeight } = info;
      return {
        id: Number(info.id),
        label: info.label,
        bounds: { x: left, y: top, width, height },
        workArea: { x: availLeft, y: availTop, width: availWidth, height: availHeight },
        size: { width, height },
        workAreaSize: { width: availWidth, height: availHeight },
        scaleFactor: info.devicePixelRatio,
        rotation: info.orientation.angle,
        internal: info.isInternal,
      } as Electron.Display;
    });
}

function primaryDisplay(): Electron.Display {
  const [display] = displays;
  if (!display) throw new Error('The screen module can only be used after the app is ready.');
  return display;
}

/** The display for which `measure` gives most. */
function bestDisplay(measure: (bounds: Electron.Rectangle) => number): Electron.Display {
  // Only a strictly greater measure replaces the best so far, so on a tie, such as a rectangle
  // that touches no display, the primary one wins. With no displays, the starting value throws.
  return displays.reduce(
    (best, display) => (measure(display.bounds) > measure(best.bounds) ? display : best),
    primaryDisplay(),
  );
}

/**
 * Length shared by two spans: 1800 to 2200 against 0 to 1920 gives 1920 - 1800 = 120. Without the
 * floor of 0, gaps on both axes would multiply to a positive area.
 */
const overlap = (start: number, length: number, otherStart: number, otherLength: number) =>
  Math.max(0, Math.min(start + length, otherStart + otherLength) - Math.max(start, otherStart));

/**
 * Distance from a point to a span, 0 within it: 2000 against 0 to 1920 gives 80.
 */
const outside = (place: number, start: number, length: number) =>
  Math.max(start - place, 0, place - (start + length));

export const screen = {
  /** Nobody tells where the mouse is. */
  getCursorScreenPoint: () => {
    const { x, y, width, height } = primaryDisplay().workArea;
    return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) };
  },
  // A copy, so that a caller who sorts or empties it leaves the order here alone.
  getAllDisplays: () => [...displays],
  getPrimaryDisplay: primaryDisplay,
  getDisplayMatching: ({ x, y, width, height }) =>
    bestDisplay(
      (bounds) => overlap(x, width, bounds.x, bounds.width) * overlap(y, height, bounds.y, bounds.height),
    ),
  // `bestDisplay` looks for the greatest value, so the distance is negated: a display that
  // contains the point gives 0, and others fall below.
  getDisplayNearestPoint: ({ x, y }) =>
    bestDisplay(
      (bounds) => -Math.hypot(outside(x, bounds.x, bounds.width), outside(y, bounds.y, bounds.height)),
    ),
} satisfies Partial<Electron.Screen>;
