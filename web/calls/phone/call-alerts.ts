/** Whether this phone lets calls ring, and show while it is locked. Phones that always do tell nothing of it. */
import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import type { CallAlerts } from '#web/foundation/host/phone-calls.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { callAlertsQuery } from '../queries.ts';

/** Null until it is known, and where there is nothing to know. */
export function useCallAlerts(): CallAlerts | null {
  const supported = nativeHost?.calls?.alerts !== undefined;
  const { data = null } = useQuery({ ...callAlertsQuery, enabled: supported });
  useEffect(() => {
    if (!supported) return undefined;
    // People come back from the phone's settings.
    const look = () => {
      if (document.visibilityState === 'visible') void appQueryCache.invalidateQueries(callAlertsQuery);
    };
    document.addEventListener('visibilitychange', look);
    return () => document.removeEventListener('visibilitychange', look);
  }, [supported]);
  return data;
}

/** What is missing, and which of the phone's settings has it. */
export function missingIn({
  notifications,
  calls,
  fullScreen,
}: CallAlerts): 'notifications' | 'fullScreen' | null {
  if (!notifications || !calls) return 'notifications';
  return fullScreen ? null : 'fullScreen';
}

export function openCallAlertSettings(what: 'notifications' | 'fullScreen'): void {
  nativeHost?.calls?.openAlerts?.(what).catch(() => {});
}
