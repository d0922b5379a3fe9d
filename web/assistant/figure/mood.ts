import type { SibboAnswer, SibboStatus } from '#shared/records/sibbo.ts';
import { isWithinHours } from '#shared/vocabulary/vavado-hours.ts';
import { ownTimeZone } from '#web/foundation/time-zones.ts';
import type { FigureAct } from './acts.ts';
import type { Face } from './face.ts';

/** While a team has not said when it works. */
export const defaultQuietHours = { from: '20:00', to: '06:00' } as const;
const USUAL = { days: [0, 1, 2, 3, 4, 5, 6], start: defaultQuietHours.to, end: defaultQuietHours.from };

type Team = SibboStatus['vavado'];

/** Devices are slow to tell the time of a zone, and each conversation that somebody opens has a launcher of its own. */
const latest = new WeakMap<Team, { at: number; isAfter: boolean }>();

export function isAfterHours(team: Team, moment: Date): boolean {
  const at = moment.getTime();
  const known = latest.get(team);
  if (known?.at === at) return known.isAfter;
  const isAfter = isOutside(team, moment);
  latest.set(team, { at, isAfter });
  return isAfter;
}

function isOutside({ hours, timeZone }: Team, moment: Date): boolean {
  const here = ownTimeZone() || 'UTC';
  try {
    return !isWithinHours(hours ?? USUAL, timeZone ?? here, moment);
  } catch {
    // This device does not know the zone.
    return !isWithinHours(hours ?? USUAL, here, moment);
  }
}

type Resting = { afterHours: boolean; inCall: boolean; act: FigureAct | null };

/** Its face while there is nothing to do. */
export function mascotMood({ afterHours, inCall, act }: Resting): Face {
  if (inCall) return 'sleepy';
  return afterHours && !act ? 'sleepy' : 'happy';
}

export function answerMascotFace({ mood, numbers, ideas }: SibboAnswer['answer']): Face {
  if (mood === 'numbers' && numbers.length > 0 && numbers.every(({ ok }) => ok)) return 'hooray';
  return ideas.length > 0 ? 'idea' : mood;
}
