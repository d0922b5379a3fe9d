import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import type { Corner } from '../screen/drag-to-corner.ts';

const KEY = 'varno.call.mini.corner';
const CORNERS: readonly string[] = ['tl', 'tr', 'bl', 'br'] satisfies Corner[];

let kept: Corner | undefined;

/** Above the page, and not over what leads to others. */
const besideSidebar = (): Corner => (document.documentElement.dir === 'rtl' ? 'tl' : 'tr');

/** Where the person left the small window of their calls. */
export function miniCorner(): Corner {
  const stored = readFromDevice(KEY);
  kept ??= stored && CORNERS.includes(stored) ? (stored as Corner) : besideSidebar();
  return kept;
}

export function saveMiniCorner(corner: Corner): void {
  kept = corner;
  keepOnDevice(KEY, corner);
}
