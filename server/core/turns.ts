/**
 * One message makes a hundred pages ask at once. Their requests take turns with everything else: timers, uploads and
 * live events wait for a few of them, never for all.
 */
const TURN_MS = 5;

let began: number | undefined;

/** Resolves, in the order of the calls, when there is time for a request. */
export function nextTurn(): Promise<void> {
  return new Promise((resolve) => {
    const begin = () => {
      if (began === undefined) {
        began = performance.now();
        // Runs before any request that is put off now.
        setImmediate(() => {
          began = undefined;
        });
      }
      if (performance.now() - began < TURN_MS) resolve();
      else setImmediate(begin);
    };
    setImmediate(begin);
  });
}

const PART_MS = 8;

/** For an answer that takes long: called between its parts, it lets others in once they have waited for a while. */
export function inParts(): () => Promise<void> {
  let since = performance.now();
  return async () => {
    if (performance.now() - since < PART_MS) return;
    await nextTurn();
    since = performance.now();
  };
}

let lastStranger = Promise.resolve();

/** For people without an account: one of them at a time, however many ask, so that everybody else goes before them. */
export function strangersTurn(): Promise<void> {
  lastStranger = lastStranger.then(nextTurn);
  return lastStranger;
}
