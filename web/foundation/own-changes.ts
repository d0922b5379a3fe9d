import { useRef, useState } from 'react';
import { useFailureToast } from './ui/use-action.ts';

/** Its number rises with every change, so it is known which of two states is the newer one. */
type Revised = { revision: number } | { version: number };
const numberOf = (state: Revised): number => ('revision' in state ? state.revision : state.version);

/**
 * The newest state of a record among those that the page was given, and what the server answered to the person's own
 * changes. All of these come in any order.
 */
export function useAnswered<Shown extends Revised>(given: Shown): [Shown, (answer: Shown) => void] {
  const [newest, setNewest] = useState(given);
  const shown = numberOf(newest) > numberOf(given) ? newest : given;
  if (shown !== newest) setNewest(shown);
  const take = (answer: Shown) => setNewest((known) => (numberOf(answer) < numberOf(known) ? known : answer));
  return [shown, take];
}

/**
 * Changes that show at once: until the server has them they lie over whatever the page is given meanwhile. They go one
 * after the other. When one is refused, the record is as it was, and what was pressed after it is off too.
 */
export function useOwnChanges<Shown extends Revised, Change>(
  given: Shown,
  apply: (shown: Shown, change: Change) => Shown,
  send: (change: Change) => Promise<Shown>,
): [Shown, (change: Change) => void] {
  const [answered, showAnswer] = useAnswered(given);
  const [waiting, setWaiting] = useState<readonly Change[]>([]);
  const queue = useRef<readonly Change[]>([]);
  const tellFailure = useFailureToast();

  const setQueue = (changes: readonly Change[]) => {
    queue.current = changes;
    setWaiting(changes);
  };
  const sendNext = async (): Promise<void> => {
    const [next] = queue.current;
    if (next === undefined) return;
    try {
      showAnswer(await send(next));
      setQueue(queue.current.slice(1));
    } catch (error) {
      setQueue([]);
      tellFailure(error);
    }
    await sendNext();
  };
  const make = (change: Change) => {
    setQueue([...queue.current, change]);
    if (queue.current.length === 1) void sendNext();
  };
  return [waiting.reduce(apply, answered), make];
}
