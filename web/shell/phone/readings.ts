/** What phones tell of themselves, in the form that pages know. What cannot be understood counts as not told. */
import type { PhoneSoundStats, PowerReading, ThermalState } from '#web/foundation/host/phone-calls.ts';

type Told = Readonly<Record<string, unknown>>;

const THERMAL_STATES: readonly ThermalState[] = ['nominal', 'fair', 'serious', 'critical'];

/**
 * Anything outside the four names, also a missing value, counts as `nominal`.
 */
export const thermalState = (told: unknown): ThermalState =>
  THERMAL_STATES.find((state) => state === told) ?? 'nominal';

/**
 * A phone without a network and one on a cable both become `other`; a name that is not listed ends
 * as null in `powerReading`.
 */
const NETWORKS: Readonly<Record<string, PowerReading['network']>> = {
  wifi: 'wifi',
  cell: 'cell',
  wired: 'other',
  none: 'other',
  other: 'other',
};

const textOf = (value: unknown) => (typeof value === 'string' && value !== '' ? value : null);
const flagOf = (value: unknown) => (typeof value === 'boolean' ? value : null);

/**
 * Nothing told stays null, but a text that is not known becomes `nominal`. `shutdown` has no name
 * of its own on the pages and counts as the worst they know.
 */
function pressureOf(told: string | null): ThermalState | null {
  if (told === null) return null;
  return told === 'shutdown' ? 'critical' : thermalState(told);
}

export function powerReading({
  level,
  charging,
  lowPower,
  model,
  network,
  pressure,
  headroom,
}: Told): PowerReading {
  // The range is checked before rounding: 99.6 becomes 100, while 100.4 and -1 become null. NaN
  // fails both comparisons.
  const isLevel = typeof level === 'number' && level >= 0 && level <= 100;
  return {
    battery: isLevel ? Math.round(level) : null,
    charging: flagOf(charging),
    lowPower: flagOf(lowPower),
    model: textOf(model),
    network: NETWORKS[textOf(network) ?? ''] ?? null,
    pressure: pressureOf(textOf(pressure)),
    headroom: Number.isFinite(headroom) ? (headroom as number) : null,
  };
}

const SESSIONS = ['callkit', 'own', 'none'] as const;

/**
 * Without a boolean `micOn` the whole reading is dropped. Missing counts differ: `others` becomes
 * 0, `sent` and `received` become null.
 */
export function soundStats({ micOn, sent, others, received, session }: Told): PhoneSoundStats | null {
  if (typeof micOn !== 'boolean') return null;
  // A session outside the list leaves the key out of the answer instead of setting it to
  // undefined.
  const known = SESSIONS.find((one) => one === session);
  return {
    micOn,
    sent: (sent as number | undefined) ?? null,
    others: (others as number | undefined) ?? 0,
    received: (received as number | undefined) ?? null,
    ...(known && { session: known }),
  };
}
