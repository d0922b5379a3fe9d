/**
 * Meetings that nobody ends end by themselves: fifteen minutes after the last words, or after four hours. Calls and presentations end
 * without that, and what was said there may come late.
 */

import { nowInMs } from '#server/core/clock.ts';
import type { SibboMeeting } from '#shared/records/meetings.ts';
import { HOUR_MS, MINUTE_MS } from '#shared/vocabulary/durations.ts';

export const SILENCE_MS = 15 * MINUTE_MS;
export const LONGEST_MS = 4 * HOUR_MS;
/** People are told before it happens. */
const WARNING_MS = { silence: 5 * MINUTE_MS, max_length: 10 * MINUTE_MS };

type Meeting = Record<'announcedAt' | 'endedAt' | 'heardAt', string | null> & Pick<SibboMeeting, 'source'>;
type Known = {
  pauses: readonly { to: string | null }[];
  /** Until then there is sound that nobody has written down yet. */
  waitingTo: string | null;
};

/** When the latest sound was recorded. */
export function lastSoundAt({ announcedAt, heardAt }: Meeting, { pauses, waitingTo }: Known): number {
  const times = [announcedAt, heardAt, waitingTo, ...pauses.map(({ to }) => to)];
  return Math.max(...times.map((time) => Date.parse(time ?? '') || 0));
}

export function comingEnd(meeting: Meeting, known: Known): SibboMeeting['autoEnd'] {
  const { announcedAt, endedAt } = meeting;
  if (!announcedAt || endedAt) return null;
  const latest = Date.parse(announcedAt) + LONGEST_MS;
  const mayBeQuiet = meeting.source !== 'in_person' || known.pauses.some(({ to }) => to === null);
  const quiet = mayBeQuiet ? Infinity : lastSoundAt(meeting, known) + SILENCE_MS;
  const reason = quiet < latest ? 'silence' : 'max_length';
  const at = Math.min(quiet, latest);
  return { at: new Date(at).toISOString(), reason, warning: nowInMs() >= at - WARNING_MS[reason] };
}
