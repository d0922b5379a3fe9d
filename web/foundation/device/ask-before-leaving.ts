import { useEffect } from 'react';
import { shownMember } from '../api.ts';
import { tellOtherWindows } from './other-windows.ts';

/** What would be lost with the page, and whose it is. As long as there is any, the browser asks whether the page may go. */
const atStake = new Map<unknown, string | undefined>();
let isLeaving = false;
const stay = (event: Event) => {
  if (!isLeaving) event.preventDefault();
};

/** `whose`: as `shownMember` named them. */
export function askBeforeLeaving(what: unknown, isAtStake: boolean, whose = shownMember.get()): void {
  if (isAtStake) atStake.set(what, atStake.has(what) ? atStake.get(what) : whose);
  else atStake.delete(what);
  if (atStake.size > 0) addEventListener('beforeunload', stay);
  else removeEventListener('beforeunload', stay);
  // Visitors of a website have no session that could end.
  tellOtherWindows([...atStake.values()].some((owner) => owner !== undefined));
}

/** For what somebody has sent, and takes for gone. */
export async function askUntilAnswered<Answer>(answer: Promise<Answer>): Promise<Answer> {
  askBeforeLeaving(answer, true);
  try {
    return await answer;
  } finally {
    askBeforeLeaving(answer, false);
  }
}

export const isAnythingAtStake = (): boolean => atStake.size > 0;

/** Of whom the page shows. */
export const isAnythingOwnAtStake = (): boolean => [...atStake.values()].includes(shownMember.get());

/** Of whom it showed before. It waits here until they are back in its organization. */
export const isAnythingWaiting = (): boolean =>
  [...atStake.values()].some((whose) => whose !== shownMember.get());

/** For a page that has to go, since its session or its organization is over here. Whoever ends them asks the person before. */
export function leaveForGood(address: string): void {
  isLeaving = true;
  location.replace(address);
}

/** The same for as long as the component is there. */
export function useAskBeforeLeaving(isAtStake: boolean): void {
  useEffect(() => {
    const what = {};
    askBeforeLeaving(what, isAtStake);
    return () => askBeforeLeaving(what, false);
  }, [isAtStake]);
}
