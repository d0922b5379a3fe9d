/** When somebody is told of a newer app, as this phone remembers it. */
import type { AppRelease } from '#shared/rules/small-requests.ts';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';

const KEYS = {
  /** The build that the person does not want. */
  skip: 'varno.update.skip',
  /** In milliseconds: not before. */
  remind: 'varno.update.remind',
  /** In milliseconds: when the server was asked last. */
  checked: 'varno.update.checked',
} as const;

export const keepNumber = (name: keyof typeof KEYS, value: number): void =>
  keepOnDevice(KEYS[name], String(value));

export function keptNumber(name: keyof typeof KEYS): number | undefined {
  const text = readFromDevice(KEYS[name])?.trim();
  const value = Number(text);
  return text && Number.isFinite(value) ? value : undefined;
}

/** The number of the installed build; nothing when the phone tells none. */
export const buildIn = (text: string | null): number | undefined =>
  text !== null && /^\d+$/.test(text.trim()) ? Number(text) : undefined;

type Situation = {
  installed: number;
  skipped?: number | undefined;
  remindAt?: number | undefined;
  now: number;
};

export const shouldOfferUpdate = (
  release: AppRelease | null,
  { installed, skipped, remindAt, now }: Situation,
): release is AppRelease =>
  release !== null &&
  release.build > installed &&
  release.build !== skipped &&
  (remindAt === undefined || now >= remindAt);
