import { useEffect } from 'react';
import type { DailyLadder } from '#shared/records/recess.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { type Climb, climbOf, notBegun } from './climb.ts';

/** The person's steps. They are still there after a look at a message. Null forgets them. */
export function useClimb(ladder: DailyLadder) {
  const { membership } = useMe().me;
  const store = unsentStore(`daily-ladder.${membership?.id}`, notBegun);
  const kept = useStore(store);
  const climb = climbOf(ladder, kept);
  // Finished on another device, or its answer was lost. Tomorrow these steps would come up as yesterday's.
  const isOver = ladder.result?.done === true && kept.day === ladder.day;
  useEffect(() => {
    if (isOver) store.set(notBegun);
  }, [isOver, store]);
  const change = (next: Climb | null) => store.set(next ?? notBegun);
  return [climb, change] as const;
}
