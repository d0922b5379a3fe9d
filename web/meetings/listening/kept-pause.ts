/** A pause that somebody pressed while the server was away holds, also when the page is gone before that knows. */

import { keepOnDevice, PERSONAL, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';

/** `at`: when it was pressed, by this device's clock. */
export type KeptPause = { at: number; session?: string | undefined };

const keyOf = (meetingId: string) => `${PERSONAL}sibbo-paused.${meetingId}`;

export const keepPause = (meetingId: string, pause: KeptPause | null): void =>
  keepOnDevice(keyOf(meetingId), pause && JSON.stringify(pause));

export function keptPause(meetingId: string): KeptPause | null {
  const { at, session } = keptRecord<KeptPause>(readFromDevice(keyOf(meetingId)));
  return at === undefined ? null : { at, session };
}
