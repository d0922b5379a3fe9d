import { type Attempt, MOST_ATTEMPTS } from '#shared/vocabulary/attempts.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { wasRefused } from './api.ts';
import { askAgain } from './ask-again.ts';
import { newClientKey } from './client-key.ts';
import { unsentStore } from './device/unsent.ts';
import { createStore, type Store } from './store.ts';

/** Requests of which nobody knows whether they arrived, by their keys. The last had the words of `sent`, and went at that time. */
export type Attempts = { keys: readonly string[]; sent: string; at: number };

export const NO_ATTEMPTS: Attempts = { keys: [], sent: '', at: 0 };

/** Those of what the device keeps under `place`, also when its page is gone. */
export const keptAttempts = (place: string): Store<Attempts> => unsentStore(`key.${place}`, NO_ATTEMPTS);

/** For a page that sends the same to several places, or answers to several things. */
export function attemptsByName(): (name: string) => Store<Attempts> {
  const stores = new Map<string, Store<Attempts>>();
  return (name) => {
    const store = stores.get(name) ?? createStore(NO_ATTEMPTS);
    stores.set(name, store);
    return store;
  };
}

/** Whoever comes back later to what they had written writes something new with it. */
export const SAME_THING_MS = 10 * MINUTE_MS;
const PATIENCE_MS = 20_000;

export function forgetOldAttempts(attempts: Store<Attempts>): void {
  if (Date.now() - attempts.get().at > SAME_THING_MS) attempts.set(NO_ATTEMPTS);
}

/**
 * Sends what somebody made, so that it is there once. When the answer gets lost it goes again, by itself and at the next press, and
 * always under the same key; with other words under a new one, in place of the first.
 */
export async function sendOnce<Made extends object, Answer>(
  attempts: Store<Attempts>,
  made: Made,
  send: (request: Made & Attempt) => Promise<Answer>,
  patienceMs = PATIENCE_MS,
): Promise<Answer> {
  const before = attempts.get();
  const sent = JSON.stringify(made);
  const isSame = sent === before.sent;
  const clientKey = (isSame && before.keys.at(-1)) || newClientKey();
  const isSameThing = isSame || Date.now() - before.at < SAME_THING_MS;
  const insteadOf = isSameThing ? before.keys.filter((key) => key !== clientKey) : [];
  // Before it goes: the page may be gone when the answer comes.
  attempts.set({ keys: [...insteadOf, clientKey].slice(-MOST_ATTEMPTS), sent, at: Date.now() });
  try {
    const answer = await askAgain(() => send({ ...made, clientKey, insteadOf }), {
      until: Date.now() + patienceMs,
    });
    attempts.set(NO_ATTEMPTS);
    return answer;
  } catch (error) {
    // Whoever is told that the first words have gone may send these too.
    const left = wasRefused(error) && error.code !== 'sent' ? insteadOf : [];
    if (wasRefused(error)) attempts.set({ keys: left, sent: '', at: Date.now() });
    throw error;
  }
}

/**
 * Asks what is answered once: after a lost answer the same question brings that one, by itself and at the next press. Another question
 * takes nobody's place.
 */
export const askOnce = <Question extends object, Answer>(
  attempts: Store<Attempts>,
  question: Question,
  ask: (asked: Question & Pick<Attempt, 'clientKey'>) => Promise<Answer>,
): Promise<Answer> =>
  sendOnce(attempts, question, ({ clientKey }) => ask({ ...question, clientKey }), Number.POSITIVE_INFINITY);
