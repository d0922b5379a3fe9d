/** Where Sibbo is asked from. A conversation goes on with the chat that was last used in it. */

import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';
import { translate } from '#web/foundation/words.ts';

export type SibboPlace = {
  /** `chat`: a group or a direct conversation. */
  kind: 'channel' | 'chat';
  id: string;
  /** Of a channel. */
  name: string | null;
};

/** What Sibbo reads there. */
export const placeLine = ({ kind, name }: SibboPlace): string =>
  kind === 'channel' && name
    ? translate('Sibbo reads the last 30 messages in #{name} when you ask.', { name })
    : translate('Sibbo reads the last 30 messages here when you ask.');

const RESTORED_FOR_MS = 12 * HOUR_MS;

const chatRestoreKey = (userId: string, { kind, id }: SibboPlace) => `sibbo.chatFor.${userId}.${kind}:${id}`;

export function readSavedChat(userId: string, place: SibboPlace, now = Date.now()): string | null {
  const { chatId, lastAt } = keptRecord<{ chatId: string; lastAt: number }>(
    readFromDevice(chatRestoreKey(userId, place)),
  );
  if (typeof chatId !== 'string' || typeof lastAt !== 'number') return null;
  const age = now - lastAt;
  return age >= 0 && age < RESTORED_FOR_MS ? chatId : null;
}

/** Null forgets it. */
export const writeSavedChat = (userId: string, place: SibboPlace, chatId: string | null): void =>
  keepOnDevice(
    chatRestoreKey(userId, place),
    chatId === null ? null : JSON.stringify({ chatId, lastAt: Date.now() }),
  );
