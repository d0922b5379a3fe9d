/**
 * The newest chat sidebar of each organization, kept on the device: a freshly opened app shows the person's
 * conversations at once. Phones gain most from it, browsers and the desktop app enough to have it too.
 */

import type { ChatSidebar } from '#shared/records/chat.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { keepOnDevice, keysOnDevice, readFromDevice } from './device-storage.ts';
import { keptRecord } from './kept-json.ts';

const PREFIX = 'varno.home.';
const LONGEST_AGE_MS = 7 * DAY_MS;
const LONGEST_TEXT = 300_000;

/** Colleagues may share a device: what it keeps is shown only to the person it was kept for. */
export type HomeOwner = { organizationId: string; userId: string };

type Entry = { at: number; userId: string; data: ChatSidebar };

export function readHomeCache(
  { organizationId, userId }: HomeOwner,
  { now = Date.now() } = {},
): ChatSidebar | undefined {
  if (!isId(organizationId)) return undefined;
  const entry = keptRecord<Entry>(readFromDevice(PREFIX + organizationId));
  if (typeof entry.at !== 'number' || now - entry.at > LONGEST_AGE_MS) return undefined;
  return entry.userId === userId && isSidebar(entry.data) ? entry.data : undefined;
}

export function writeHomeCache(
  { organizationId, userId }: HomeOwner,
  data: ChatSidebar,
  { now = Date.now() } = {},
): void {
  if (!isId(organizationId)) return;
  const text = JSON.stringify({ at: now, userId, data } satisfies Entry);
  if (text.length <= LONGEST_TEXT) keepOnDevice(PREFIX + organizationId, text);
}

/** Forgets every organization. */
export function wipeHomeCache(): void {
  for (const key of keysOnDevice()) if (key.startsWith(PREFIX)) keepOnDevice(key, null);
}

const isId = (text: string): boolean => text.length === 36;

/** An earlier version may have kept it in another form. */
const isSidebar = (data: Partial<ChatSidebar> | undefined): data is ChatSidebar =>
  Array.isArray(data?.channels) && Array.isArray(data.direct) && typeof data.myWork === 'object';
