import { type QueryClient, useQueryClient } from '@tanstack/react-query';
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { useMe } from '../me.tsx';
import { startActivityBeat } from './activity-beat.ts';
import { keepBadgeFresh, refreshDesktopBadge } from './desktop-push.ts';
import { keepStreamOpen, type LiveStatus } from './event-stream.ts';
import { takeLiveEvent } from './live-events.ts';
import { LiveStatusContext } from './live-status.tsx';
import { postActive } from './queries.ts';
import { createRefresher } from './refresh-stale.ts';
import { renewWebPush } from './web-push.ts';

/** Keeps the page in step with the server while someone works in an organization. */
export function LiveEventsProvider({ children }: { children: ReactNode }) {
  const queries = useQueryClient();
  const { me, refresh } = useMe();
  const organizationId = me.organization?.id;
  const [status, setStatus] = useState<LiveStatus>('connecting');
  const refreshMe = useEffectEvent(() => void refresh().catch(() => {}));

  useEffect(() => {
    if (!organizationId) return undefined;
    const closeStream = followServer(queries, setStatus, () => refreshMe());
    const stopBeat = startActivityBeat(postActive);
    const stopBadge = keepBadgeFresh(queries);
    void renewWebPush();
    return () => {
      closeStream();
      stopBeat();
      stopBadge();
    };
  }, [queries, organizationId]);

  return <LiveStatusContext value={status}>{children}</LiveStatusContext>;
}

function followServer(
  queries: QueryClient,
  onStatus: (status: LiveStatus) => void,
  onDoubt: () => void,
): () => void {
  const refresh = createRefresher(queries);
  return keepStreamOpen({
    onStatus,
    onDoubt,
    onOpen: () => refreshDesktopBadge(0),
    onMissed: () => refresh.all(),
    onEvent: (text) => {
      const event = parsed(text);
      if (event) takeLiveEvent(event, queries, refresh.after);
    },
  });
}

function parsed(text: string): LiveEvent | undefined {
  try {
    return JSON.parse(text) as LiveEvent;
  } catch {
    return undefined;
  }
}
