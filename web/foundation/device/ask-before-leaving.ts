import { useEffect } from 'react';

/** What would be lost with the page. As long as there is any, the browser asks whether the page may go. */
const atStake = new Set<unknown>();
const stay = (event: Event) => event.preventDefault();

export function askBeforeLeaving(what: unknown, isAtStake: boolean): void {
  if (isAtStake) atStake.add(what);
  else atStake.delete(what);
  if (atStake.size > 0) addEventListener('beforeunload', stay);
  else removeEventListener('beforeunload', stay);
}

/** The same for as long as the component is there. */
export function useAskBeforeLeaving(isAtStake: boolean): void {
  useEffect(() => {
    const what = {};
    askBeforeLeaving(what, isAtStake);
    return () => askBeforeLeaving(what, false);
  }, [isAtStake]);
}
