import { type SyntheticEvent, useState } from 'react';

/** Takes the buttons of the row that was reached last away again. */
let leaveLast = () => {};

/** Whether a row was the last to be pointed at or reached with the keys: only that one needs its buttons. */
export function useReached() {
  const [isReached, setReached] = useState(false);
  return {
    isReached,
    reach: ({ currentTarget: row }: SyntheticEvent) => {
      if (isReached) return;
      leaveLast();
      setReached(true);
      leaveLast = () => {
        const isInUse = row.matches(':focus-within, :has([aria-expanded="true"], dialog)');
        if (!isInUse) setReached(false);
      };
    },
  };
}
