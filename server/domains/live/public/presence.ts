/** Who has the app open somewhere. */
import type { Member } from '#server/core/accounts.ts';
import { emit } from '#server/core/live-events.ts';

/** A reload or a short loss of the connection does not count as leaving. */
const LEAVING_MS = 10_000;

type Here = { organizationId: string; pages: number; leaving?: NodeJS.Timeout };

const here = new Map<string, Here>();

export function onlineIn(organizationId: string): string[] {
  return [...here].filter(([, its]) => its.organizationId === organizationId).map(([id]) => id);
}

/** A person opened a page. Returns what tells that it closed. */
export function arrive({ membershipId, organizationId }: Member): () => void {
  const known = here.get(membershipId);
  const its = known ?? { organizationId, pages: 0 };
  clearTimeout(its.leaving);
  its.pages += 1;
  if (!known) {
    here.set(membershipId, its);
    emit({ organizationId }, { type: 'presence', membershipId, online: true });
  }
  return () => {
    its.pages -= 1;
    if (its.pages > 0) return;
    its.leaving = setTimeout(() => {
      here.delete(membershipId);
      emit({ organizationId }, { type: 'presence', membershipId, online: false });
    }, LEAVING_MS).unref();
  };
}

export const isOnline = (membershipId: string): boolean => here.has(membershipId);
