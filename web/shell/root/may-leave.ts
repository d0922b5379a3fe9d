import { callStore } from '#web/foundation/call-state.ts';
import {
  isAnythingAtStake,
  isAnythingWaiting,
  leaveForGood,
} from '#web/foundation/device/ask-before-leaving.ts';
import { isAnythingAtStakeElsewhere } from '#web/foundation/device/other-windows.ts';
import { askNavigate } from '#web/foundation/host.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { createStore } from '#web/foundation/store.ts';

/** What `LeaveQuestion` asks just now. `isElsewhere`: about another window. */
type Asked = { isElsewhere: boolean; answer: (goes: boolean) => void };
export const leaveQuestion = createStore<Asked | null>(null);

const MOMENT_MS = 500;

/**
 * Asks whoever would lose what this page alone holds, such as a file that still goes up. The browser would ask too late: when
 * the page goes, another organization is at work already, or nobody is.
 */
export const mayLeave = (isAtStake = isAnythingAtStake): Promise<boolean> => ask(isAtStake, false);

/** The same for the person's other windows: signing out ends their session, too. */
export const mayEndOthers = (): Promise<boolean> => ask(isAnythingAtStakeElsewhere, true);

async function ask(isAtStake: () => boolean | Promise<boolean>, isElsewhere: boolean): Promise<boolean> {
  // Most of what is still on its way has arrived by then.
  if (await isAtStake()) await sleep(MOMENT_MS);
  if (!(await isAtStake())) return true;
  // Another one asks meanwhile, such as a notification that was pressed.
  leaveQuestion.get()?.answer(false);
  return new Promise((answer) => {
    leaveQuestion.set({ isElsewhere, answer });
  });
}

/** A call lives in its page, and so does what waits there for another organization. */
export const hasToStay = (): boolean =>
  callStore.get().phase !== 'idle' || callStore.get().parked !== null || isAnythingWaiting();

/**
 * The person works in another organization now: a new page begins there. One that has to stay goes there itself, and then does what
 * `goOn` says.
 */
export function beginThere(path: string, goOn = () => askNavigate(path)): void {
  if (hasToStay()) dispatchEvent(new CustomEvent('varno:org-switched', { detail: { goOn } }));
  else leaveForGood(path);
}
