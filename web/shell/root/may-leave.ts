import { isAnythingAtStake } from '#web/foundation/device/ask-before-leaving.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { createStore } from '#web/foundation/store.ts';

/** What `LeaveQuestion` asks just now. */
export const leaveQuestion = createStore<{ answer: (goes: boolean) => void } | null>(null);

const MOMENT_MS = 500;

/**
 * Asks whoever would lose what this page alone holds, such as a file that still goes up. The browser would ask too late: when
 * the page goes, another organization is at work already, or nobody is.
 */
export async function mayLeave(isAtStake = isAnythingAtStake): Promise<boolean> {
  // Most of what is still on its way has arrived by then.
  if (isAtStake()) await sleep(MOMENT_MS);
  if (!isAtStake()) return true;
  // Another one asks meanwhile, such as a notification that was pressed.
  leaveQuestion.get()?.answer(false);
  return new Promise((answer) => {
    leaveQuestion.set({ answer });
  });
}
