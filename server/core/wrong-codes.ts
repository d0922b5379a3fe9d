import { nowInMs } from './clock.ts';
import { Refusal } from './refusal.ts';

/** A code can be guessed, but not at this pace: so many wrong ones each may type within ten minutes, or `withinMs`. */
export function wrongCodes(
  most: number,
  withinMs = 10 * 60_000,
): {
  refuseGuessing: (who: string) => void;
  note: (who: string) => void;
} {
  let since = 0;
  let times = new Map<string, number>();
  return {
    refuseGuessing: (who) => {
      if (nowInMs() - since > withinMs) {
        since = nowInMs();
        times = new Map();
      }
      if ((times.get(who) ?? 0) < most) return;
      throw new Refusal(429, 'busy', 'Too many wrong codes. Wait a few minutes.');
    },
    note: (who) => void times.set(who, (times.get(who) ?? 0) + 1),
  };
}
