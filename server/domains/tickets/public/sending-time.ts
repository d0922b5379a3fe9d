import { nowInMs } from '#server/core/clock.ts';
import { Refusal } from '#server/core/refusal.ts';
import { SCHEDULE_MAX_LEAD_MS } from '#shared/vocabulary/chat.ts';

/** A minute is what people can choose; a slow connection may have taken most of it. */
export function sendingTime(chosen: string): string {
  const time = Date.parse(chosen);
  if (time < nowInMs() || time > nowInMs() + SCHEDULE_MAX_LEAD_MS) {
    const message = 'Choose a time from a minute from now to 90 days ahead.';
    throw new Refusal(422, 'invalid', message, ['sendAt']);
  }
  return new Date(time).toISOString();
}
