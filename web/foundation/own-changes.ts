import { useRef, useState } from 'react';
import { askAgain } from './ask-again.ts';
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

/** Nobody is asked to press again, which could take the change back if it had arrived. */
const PATIENCE_MS = 20_000;

/**
 * Changes that show at once: until the server has them they lie over whatever the page is given meanwhile. They go one
 * after the other. When one is refused, the record is as it was, and what was pressed after it is off too. Each says how the
 * record is to be, so that it may come again when its answer got lost.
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
      showAnswer(await askAgain(() => send(next), { until: Date.now() + PATIENCE_MS }));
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
