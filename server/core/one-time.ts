import { nowInMs } from './clock.ts';
import { newKey } from './keys.ts';

const ofPeople = new Set<(userId: string) => void>();

/** Drops everything by which somebody would get into the account: it ends with the account's sessions. */
export function dropWaysInto(userId: string): void {
  for (const drop of ofPeople) drop(userId);
}

/**
 * Keeps each value for a while under a secret that nobody can guess. Whoever brings the secret gets it once. `userOf`: whom it
 * lets its bearer be, where it does.
 */
export function oneTimeValues<Value>(lifeMs: number, userOf?: (value: Value) => string | undefined) {
  const kept = new Map<string, { value: Value; expires: number }>();
  if (userOf) {
    ofPeople.add((userId) => {
      for (const [secret, { value }] of kept) if (userOf(value) === userId) kept.delete(secret);
    });
  }
  const find = (secret: string): Value | undefined => {
    const found = kept.get(secret);
    return found && found.expires > nowInMs() ? found.value : undefined;
  };
  return {
    keep(value: Value): string {
      // They live equally long, so those that nobody fetched stand at the front.
      for (const [secret, { expires }] of kept) {
        if (expires > nowInMs()) break;
        kept.delete(secret);
      }
      const secret = newKey();
      kept.set(secret, { value, expires: nowInMs() + lifeMs });
      return secret;
    },
    /** Leaves it there. */
    find,
    take(secret: string): Value | undefined {
      const value = find(secret);
      kept.delete(secret);
      return value;
    },
  };
}
