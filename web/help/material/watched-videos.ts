/** Which tutorials the person has begun to watch on this device. */
import { frameStorage } from '#web/foundation/device/frame-storage.ts';

const KEY = 'halvovarno-tutorials:watched';

export const watchedVideos = {
  ids(): ReadonlySet<string> {
    try {
      const stored: unknown = JSON.parse(frameStorage.get(KEY) ?? '[]');
      return new Set(Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []);
    } catch {
      return new Set();
    }
  },
  has: (id: string): boolean => watchedVideos.ids().has(id),
  /** Answers whether it is new. */
  mark(id: string): boolean {
    const ids = watchedVideos.ids();
    if (ids.has(id)) return false;
    frameStorage.set(KEY, JSON.stringify([...ids, id]));
    return true;
  },
};
