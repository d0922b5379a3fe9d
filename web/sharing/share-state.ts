/** What the person has written and chosen for a share. It outlives its page, and goes with the share. */
import type { PendingShare } from '#web/foundation/host/shared-into-app.ts';
import type { Attempts } from '#web/foundation/send-once.ts';
import { createStore, type Store } from '#web/foundation/store.ts';

type ShareState = {
  organizationId: string;
  text: string;
  /** Keys of places, as they were chosen. */
  chosen: readonly string[];
};

/** What has gone to a place so far: another try goes on from there. */
export type SentSoFar = { fileIds: string[]; attempts: Store<Attempts> };

type Kept = { store: Store<ShareState>; sentTo: Map<string, SentSoFar> };

const kept = new WeakMap<PendingShare, Kept>();

export function keptFor(share: PendingShare, organizationId: string): Kept {
  const known = kept.get(share);
  if (known) return known;
  const { text, conversationId } = share;
  const chosen = conversationId ? [conversationId] : [];
  const made = { store: createStore<ShareState>({ organizationId, text, chosen }), sentTo: new Map() };
  kept.set(share, made);
  return made;
}
