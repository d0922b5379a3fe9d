import { isAnythingAtStake } from '#web/foundation/device/ask-before-leaving.ts';
import { isAnythingAtStakeElsewhere } from '#web/foundation/device/other-windows.ts';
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
