import { useEffect } from 'react';

/** What would be lost with the page. As long as there is any, the browser asks whether the page may go. */
const atStake = new Set<unknown>();
let isLeaving = false;
const stay = (event: Event) => {
  if (!isLeaving) event.preventDefault();
};

export function askBeforeLeaving(what: unknown, isAtStake: boolean): void {
  if (isAtStake) atStake.add(what);
  else atStake.delete(what);
  if (atStake.size > 0) addEventListener('beforeunload', stay);
  else removeEventListener('beforeunload', stay);
}

export const isAnythingAtStake = (): boolean => atStake.size > 0;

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
