/*
 * Words the time until an expiry, in minutes below 90 and in hours from there.
 */
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { translate } from '#web/foundation/words.ts';

/** Null once the time is over. */
export function timeLeft(expiresAt: string, now: number): string | null {
  const left = Date.parse(expiresAt) - now;
  if (left <= 0) return null;
  const minutes = Math.floor(left / MINUTE_MS);
  if (minutes < 1) return translate('under a minute left');
  if (minutes < 90) return translate('{n} min left', { n: minutes });
  // 149 minutes give 2.48, so 2 h; 150 give 2.5, so 3 h.
  return translate('{n} h left', { n: Math.round(minutes / 60) });
}
