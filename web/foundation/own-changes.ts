import { useRef, useState } from 'react';
import { useFailureToast } from './ui/use-action.ts';

/**
 * What the server answered to the person's own change of a record, until the page is given another state of it: that one
 * is newer.
 */
export function useAnswered<Shown extends object>(given: Shown): [Shown, (answer: Shown) => void] {
  const [answer, setAnswer] = useState<Shown | null>(null);
  const [known, setKnown] = useState(given);
  if (known !== given) {
    setKnown(given);
    setAnswer(null);
  }
  return [(known === given && answer) || given, setAnswer];
}

/**
 * Changes that show at once: until the server has them they lie over whatever the page is given meanwhile. They go one
 * after the other. When one is refused, the record is as it was, and what was pressed after it is off too.
 */
export function useOwnChanges<Shown extends object, Change>(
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
