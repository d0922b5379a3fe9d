/** What the person has written and chosen for a share. It outlives its page, and goes with the share. */
import { newClientKey } from '#web/foundation/client-key.ts';
import type { PendingShare } from '#web/foundation/host/shared-into-app.ts';
import { createStore, type Store } from '#web/foundation/store.ts';

type ShareState = {
  organizationId: string;
  text: string;
  /** Keys of places, as they were chosen. */
  chosen: readonly string[];
};

/** What has gone to a place so far: another try goes on from there, and whatever arrived counts once. */
export type Attempt = { text: string; clientKey: string; fileIds: string[] };

type Kept = { store: Store<ShareState>; attempts: Map<string, Attempt> };

const kept = new WeakMap<PendingShare, Kept>();

export function keptFor(share: PendingShare, organizationId: string): Kept {
  const known = kept.get(share);
  if (known) return known;
  const { text, conversationId } = share;
  const chosen = conversationId ? [conversationId] : [];
  const made = { store: createStore<ShareState>({ organizationId, text, chosen }), attempts: new Map() };
  kept.set(share, made);
  return made;
}

export function attemptAt(attempts: Map<string, Attempt>, place: string, text: string): Attempt {
  const earlier = attempts.get(place);
  // Other words are another message: under the same key they would be lost if the first ones had arrived.
  const attempt =
    earlier?.text === text ? earlier : { text, clientKey: newClientKey(), fileIds: earlier?.fileIds ?? [] };
  attempts.set(place, attempt);
  return attempt;
}
