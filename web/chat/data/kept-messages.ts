/**
 * The device's copy of messages that have not arrived: their words outlive the page. Signing out wipes it, as colleagues
 * may share a device.
 */

import { keysOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keepWords } from '#web/foundation/device/keep-words.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';
import type { PendingMessage } from './pending-message.ts';

const PREFIX = 'varno.unsent.message.';
const keyOf = (clientKey: string) => PREFIX + clientKey;

/** Files stay with the page that sends them; without words or a record there is nothing to keep. */
export function keepMessage({ batch, ...message }: PendingMessage): void {
  if (!message.text && !message.crm) return;
  const lostFiles = [...(batch?.names ?? []), ...(message.lostFiles ?? [])];
  keepWords(keyOf(message.clientKey), JSON.stringify({ ...message, lostFiles }));
}

export const forgetMessage = (clientKey: string): void => keepWords(keyOf(clientKey), null);

/** What one person's pages left behind, oldest first. */
export function keptMessages(writerId: string): PendingMessage[] {
  return keysOnDevice()
    .filter((key) => key.startsWith(PREFIX))
    .map((key) => keptRecord<PendingMessage>(readFromDevice(key)) as PendingMessage)
    .filter((message) => message.writerId === writerId)
    .toSorted((a, b) => (a.at < b.at ? -1 : 1));
}

/** Hears when another window no longer needs a message: it has arrived, or was given up. */
export function onForgotten(forget: (clientKey: string) => void): void {
  addEventListener('storage', ({ key, newValue }) => {
    if (key?.startsWith(PREFIX) && newValue === null) forget(key.slice(PREFIX.length));
  });
}
