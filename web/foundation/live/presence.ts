/** Which colleagues have the app open. */
import { useQuery } from '@tanstack/react-query';
import { useIsGuest } from '../me.tsx';
import { appQueryCache } from '../query-cache.ts';
import { type Presence, presenceQuery } from './queries.ts';

const NOBODY: ReadonlySet<string> = new Set();
const asSet = ({ online }: Presence): ReadonlySet<string> => new Set(online);

/** Their membership ids. */
export function useOnlinePeople(): ReadonlySet<string> {
  const { data } = useQuery({ ...presenceQuery, enabled: !useIsGuest(), select: asSet });
  return data ?? NOBODY;
}

export function markOnline(membershipId: string, isOnline: boolean): void {
  const { queryKey } = presenceQuery;
  const others = (appQueryCache.getQueryData(queryKey)?.online ?? []).filter((id) => id !== membershipId);
  // The list is as old as before: one that was never read is still to be read, or it would hold one person only.
  const updatedAt = appQueryCache.getQueryState(queryKey)?.dataUpdatedAt ?? 0;
  appQueryCache.setQueryData(
    queryKey,
    { online: isOnline ? [...others, membershipId] : others },
    { updatedAt },
  );
}
