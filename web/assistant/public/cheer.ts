/** Sibbo is glad with people: the first figure that sees a cheer, within a minute, spins once. */
import { createStore } from '#web/foundation/store.ts';

const CHEER_MS = 60_000;

const until = createStore(0);

export const cheerMascot = (): void => until.set(Date.now() + CHEER_MS);

/** Until when, in milliseconds; 0 when there is none. */
export const cheerTime = until.get;
export const stopCheer = (): void => until.set(0);
export const onCheer = (listener: () => void): (() => void) =>
  until.subscribe(() => {
    if (until.get() > 0) listener();
  });
