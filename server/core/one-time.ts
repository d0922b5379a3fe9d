import { nowInMs } from './clock.ts';
import { newKey } from './keys.ts';

/** Keeps each value for a while under a secret that nobody can guess. Whoever brings the secret gets it once. */
export function oneTimeValues<Value>(lifeMs: number) {
  const kept = new Map<string, { value: Value; expires: number }>();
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
