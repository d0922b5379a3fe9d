/**
 * The newest chat sidebar of each organization, kept on the device: a freshly opened app shows the person's
 * conversations at once. Phones gain most from it, browsers and the desktop app enough to have it too.
 */
import type { ChatSidebar } from '#shared/records/chat.ts';

const PREFIX = 'varno.home.';
const LONGEST_AGE_MS = 7 * 86_400_000;
const LONGEST_TEXT = 300_000;

/** Colleagues may share a device: what it keeps is shown only to the person it was kept for. */
export type HomeOwner = { organizationId: string; userId: string };

type Options = { storage?: Storage | null; now?: number };
type Entry = { at: number; userId: string; data: ChatSidebar };

export function readHomeCache(
  { organizationId, userId }: HomeOwner,
  { storage = deviceStorage(), now = Date.now() }: Options = {},
): ChatSidebar | undefined {
  if (!isId(organizationId)) return undefined;
  try {
    const entry = JSON.parse(storage?.getItem(PREFIX + organizationId) ?? 'null') as Partial<Entry> | null;
    if (typeof entry?.at !== 'number' || now - entry.at > LONGEST_AGE_MS) return undefined;
    return entry.userId === userId && isSidebar(entry.data) ? entry.data : undefined;
  } catch {
    return undefined;
  }
}

export function writeHomeCache(
  { organizationId, userId }: HomeOwner,
  data: ChatSidebar,
  { storage = deviceStorage(), now = Date.now() }: Options = {},
): void {
  if (!isId(organizationId)) return;
  const text = JSON.stringify({ at: now, userId, data } satisfies Entry);
  if (text.length > LONGEST_TEXT) return;
  try {
    storage?.setItem(PREFIX + organizationId, text);
  } catch {
    // A full storage keeps what it has.
  }
}

/** Forgets every organization. */
export function wipeHomeCache({ storage = deviceStorage() }: Pick<Options, 'storage'> = {}): void {
  try {
    for (const key of Object.keys(storage ?? {})) {
      if (key.startsWith(PREFIX)) storage?.removeItem(key);
    }
  } catch {
    // What cannot be reached cannot be shown either.
  }
}

/** Null where the browser lets the page keep nothing. */
function deviceStorage(): Storage | null {
  try {
    return localStorage;
  } catch {
    return null;
  }
}

const isId = (text: string): boolean => text.length === 36;

/** An earlier version may have kept it in another form. */
const isSidebar = (data: Partial<ChatSidebar> | undefined): data is ChatSidebar =>
  Array.isArray(data?.channels) && Array.isArray(data.direct) && typeof data.myWork === 'object';
