import { callStore, PARKED_CALL } from '../call-state.ts';
import { keepOnDevice, keysOnDevice, PERSONAL, readFromDevice } from './device-storage.ts';
import { wipeHomeCache } from './home-cache.ts';
import { keepInTab, keysInTab } from './tab-storage.ts';
import { wipeUnsent } from './unsent.ts';

const OWNER = 'varno.owner';

/** The database in which the sound of a meeting waits until the server has it. */
export const RECORDINGS = 'varno-recordings';

/**
 * The beginnings of keys that tell of a person, such as those that let them into their chats as a visitor or with Halvo Support,
 * and others into their presentations.
 */
const OF_A_PERSON = [
  PERSONAL,
  'halvovarno-help:',
  'halvovarno-tutorials:',
  'halvovarno-lc:',
  'varno-presentation:',
  'halvo-qimo-recent:',
  'sibbo.chatFor.',
  // How far the recording of a meeting has come.
  'sibbo.seq.',
  // What the phone asked for: a call, a conversation.
  'varno.pending-',
];

/** The same for what a tab keeps: a visit to an organization that asked Halvo Support for help. */
const OF_A_PERSON_IN_TAB = 'varno.support.';

/** Forgets what the device keeps of a person's work. Each way of signing out does this. */
export function wipeDevice(): void {
  wipeHomeCache();
  wipeUnsent();
  (globalThis as Partial<typeof globalThis>).indexedDB?.deleteDatabase(RECORDINGS);
  // The key to a call on hold, too.
  keepOnDevice(PARKED_CALL, null);
  callStore.set((state) => ({ ...state, parked: null, lost: null }));
  for (const key of keysOnDevice()) {
    if (OF_A_PERSON.some((beginning) => key.startsWith(beginning))) keepOnDevice(key, null);
  }
  for (const key of keysInTab()) {
    if (key.startsWith(OF_A_PERSON_IN_TAB)) keepInTab(key, null);
  }
}

/** Whether it is the person who used this device last. */
export const isDeviceOf = (userId: string): boolean => readFromDevice(OWNER) === userId;

/**
 * Somebody is signed in: what another person left here goes. Their own work is still there when their session ended by
 * itself.
 */
export function claimDevice(userId: string): void {
  const owner = readFromDevice(OWNER);
  if (owner === userId) return;
  if (owner !== null) wipeDevice();
  keepOnDevice(OWNER, userId);
}
