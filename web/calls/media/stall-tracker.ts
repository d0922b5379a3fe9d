/** Notices when a picture stands still for too long, and how often it may be repaired. */
const STALLED_MS = 6000;
const HEALTHY_MS = 60_000;
const MOST_REPAIRS = 3;

export type StallTracker = {
  /** Whether to repair it now. */
  check: (isHealthy: boolean, threshold?: number) => boolean;
  /** Whether one more repair is allowed, which then counts. */
  count: () => boolean;
  /** Nobody can tell right now how it does. */
  pause: () => void;
};

export function createStallTracker(): StallTracker {
  let since: number | null = null;
  let healthySince: number | null = null;
  let tries = 0;
  const pause = () => {
    since = null;
    healthySince = null;
  };
  const count = () => {
    if (tries >= MOST_REPAIRS) return false;
    tries += 1;
    pause();
    return true;
  };
  return {
    check: (isHealthy, threshold = STALLED_MS) => {
      const now = Date.now();
      if (isHealthy) {
        since = null;
        healthySince ??= now;
        if (now - healthySince >= HEALTHY_MS) tries = 0;
        return false;
      }
      healthySince = null;
      since ??= now;
      return now - since >= threshold && count();
    },
    count,
    pause,
  };
}
