/** What somebody chose the last time. The device keeps it. */

import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';
import {
  type BreathingLength,
  type BreathingPace,
  type BreathingScene,
  breathingLengths,
  breathingPaces,
  breathingScenes,
} from './breathing.ts';

const PREFS = 'varno.breathe';
const NOTED = 'varno.breathe.noted';

export type BreathePrefs = { pace: BreathingPace; mins: BreathingLength; scene: BreathingScene };

/** Whatever else is kept there, what can be read of it counts. */
export function loadBreathePrefs(): BreathePrefs {
  const kept = keptRecord<Record<keyof BreathePrefs, unknown>>(readFromDevice(PREFS));
  return {
    pace: isNameIn(breathingPaces, kept.pace) ? kept.pace : 'calm',
    mins: breathingLengths.find((mins) => mins === kept.mins) ?? 5,
    scene: isNameIn(breathingScenes, kept.scene) ? kept.scene : 'ocean',
  };
}

const isNameIn = <Names extends object>(names: Names, name: unknown): name is keyof Names =>
  typeof name === 'string' && Object.hasOwn(names, name);

export const keepBreathePrefs = (prefs: BreathePrefs): void => keepOnDevice(PREFS, JSON.stringify(prefs));

/** The person has read for whom it is. */
export const isBreatheNoted = (): boolean => readFromDevice(NOTED) === '1';
export const keepBreatheNoted = (): void => keepOnDevice(NOTED, '1');
