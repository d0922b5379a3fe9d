/**
 * When each device last told that it is still in its call. This lives in memory: a beat is not worth a write, and after a
 * restart everybody gets the time to tell again.
 */
import { nowInMs } from '#server/core/clock.ts';

/** Devices tell every half minute. */
const SILENCE_MS = 100_000;

/** A page that was only loaded anew is back by then. */
const BACK_WITHIN_MS = 20_000;

let beats = new Map<string, number>();
let begun = nowInMs();

const keyOf = (callId: string, membershipId: string) => `${callId} ${membershipId}`;

export function noteBeat(callId: string, membershipId: string): void {
  beats.set(keyOf(callId, membershipId), nowInMs());
}

/** Their page was closed, and tells nothing any more. */
export function noteClosing(callId: string, membershipId: string): void {
  beats.set(keyOf(callId, membershipId), nowInMs() + BACK_WITHIN_MS - SILENCE_MS);
}

export function forgetBeat(callId: string, membershipId: string): void {
  beats.delete(keyOf(callId, membershipId));
}

/** When it is too long, unless they tell before. */
export const silentAt = (callId: string, membershipId: string): number =>
  (beats.get(keyOf(callId, membershipId)) ?? begun) + SILENCE_MS;

export function beginBeats(): void {
  beats = new Map();
  begun = nowInMs();
}
