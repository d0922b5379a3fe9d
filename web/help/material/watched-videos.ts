/** Which tutorials the person has begun to watch on this device. */

import { frameStorage } from '#web/foundation/device/frame-storage.ts';
import { keptTexts } from '#web/foundation/device/kept-json.ts';

const KEY = 'halvovarno-tutorials:watched';

export const watchedVideos = {
  ids: (): ReadonlySet<string> => new Set(keptTexts(frameStorage.get(KEY))),
  has: (id: string): boolean => watchedVideos.ids().has(id),
  /** Answers whether it is new. */
  mark(id: string): boolean {
    const ids = watchedVideos.ids();
    if (ids.has(id)) return false;
    frameStorage.set(KEY, JSON.stringify([...ids, id]));
    return true;
  },
};
