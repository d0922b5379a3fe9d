import { steadyInMs } from './clock.ts';
import { Refusal } from './refusal.ts';

export type Limit = { most: number; withinMs: number; message: string };

/** Counts for each by itself, one each time or `amount`, and throws once it is too much. */
export function limitOfEach({ most, withinMs, message }: Limit): (who: string, amount?: number) => void {
  let began = 0;
  let sums = new Map<string, number>();
  return (who, amount = 1) => {
    if (steadyInMs() - began > withinMs) {
      began = steadyInMs();
      sums = new Map();
    }
    const sum = (sums.get(who) ?? 0) + amount;
    if (sum > most) throw new Refusal(429, 'too_many', message);
    sums.set(who, sum);
  };
}
