/** A ladder that somebody climbs: the device keeps its steps, with the day whose ladder it is. */

import type { DailyLadder } from '#shared/records/recess.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import type { ApiError } from '#web/foundation/api.ts';

export type Climb = Pick<DailyLadder, 'day' | 'from' | 'to' | 'par'> & {
  steps: readonly string[];
  /** Where a step was taken out: the next one goes there. */
  gap: number | null;
  /** What stands in the field. */
  typed: string;
};

export const notBegun: Climb = { day: '', from: '', to: '', par: 0, steps: [], gap: null, typed: '' };

/**
 * What the page shows: the steps of today's ladder, or those of yesterday's, which still counts for whoever climbs across
 * midnight. Older ones are over.
 */
export function climbOf(ladder: DailyLadder, kept: Climb): Climb & { isYesterdays: boolean } {
  const { day, from, to, par, result } = ladder;
  if (kept.day === day) return { ...kept, from, to, par, isYesterdays: false };
  const isYesterdays = Date.parse(day) - Date.parse(kept.day) === DAY_MS && !result && kept.steps.length > 0;
  return isYesterdays ? { ...kept, isYesterdays } : { ...notBegun, day, from, to, par, isYesterdays };
}

export const withStep = <Kept extends Climb>(climb: Kept, word: string): Kept => ({
  ...climb,
  steps: climb.steps.toSpliced(climb.gap ?? climb.steps.length, 0, word),
  gap: null,
  typed: '',
});

/** Later steps stay: most often only this one was wrong. */
export const withoutStep = <Kept extends Climb>(climb: Kept, place: number): Kept => ({
  ...climb,
  steps: climb.steps.toSpliced(place, 1),
  gap: place < climb.steps.length - 1 ? place : null,
});

/** Which step the server's refusal is about: "steps.2" is the third one. */
export function refusedStep({ fields }: Pick<ApiError, 'fields'>): number | null {
  const [, place] = /^steps\.(\d+)$/.exec(fields[0] ?? '') ?? [];
  return place === undefined ? null : Number(place);
}
