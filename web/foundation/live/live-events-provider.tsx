import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { answerUnderway, takeOldestPlace } from '../api.ts';
import { useFirstDrawn } from '../first-moments.tsx';
import { useMe } from '../me.tsx';
import { appQueryCache } from '../query-cache.ts';
import { sleep } from '../sleep.ts';
import { startActivityBeat } from './activity-beat.ts';
import { keepBadgeFresh, refreshDesktopBadge } from './desktop-push.ts';
import type { LiveStatus } from './event-stream.ts';
import { takeLiveEvent } from './live-events.ts';
import { LiveStatusContext } from './live-status.tsx';
import { postActive } from './queries.ts';
import { createRefresher } from './refresh-stale.ts';
import { shareStream } from './shared-stream.ts';
import { renewWebPush } from './web-push.ts';

const LONGEST_WAIT_MS = 1000;

/** Keeps the page in step with the server while someone works in an organization. */
export function LiveEventsProvider({ children }: { children: ReactNode }) {
  const { me, refresh } = useMe();
  const { id: membershipId, liveSince = '' } = me.membership ?? {};
  const [status, setStatus] = useState<LiveStatus>('connecting');
  const refreshMe = useEffectEvent(() => void refresh().catch(() => {}));
  const follow = useEffectEvent((listener: string) =>
    followServer(listener, beginningAt(liveSince), setStatus, () => refreshMe()),
  );

  useEffect(() => {
    if (!membershipId) return undefined;
    const closeStream = follow(membershipId);
    const stopBadge = keepBadgeFresh();
    return () => {
      closeStream();
      stopBadge();
    };
  }, [membershipId]);

  const isDrawn = useFirstDrawn();
  useEffect(() => {
    if (!membershipId || !isDrawn) return undefined;
    void renewWebPush();
    return startActivityBeat(postActive);
  }, [membershipId, isDrawn]);

  return <LiveStatusContext value={status}>{children}</LiveStatusContext>;
}

/** What the page has read before it was known who is there may be older than that answer. */
function beginningAt(liveSince: string): string {
  const oldest = takeOldestPlace();
  const [, , listener] = liveSince.split('.');
  return oldest && listener ? `${oldest}.${listener}` : liveSince;
}

function followServer(
  membershipId: string,
  since: string,
  onStatus: (status: LiveStatus) => void,
  onDoubt: () => void,
): () => void {
  const refresh = createRefresher();
  let isLive = false;
  // What a change touched is told by its live events. Without them everything on the screen is in doubt.
  const stopWatching = appQueryCache.getMutationCache().subscribe(({ mutation, type }) => {
    const hasEnded = type === 'updated' && ['success', 'error'].includes(mutation.state.status);
    if (hasEnded && !isLive) refresh.all();
  });
  const closeStream = shareStream(membershipId, since, {
    onStatus: (status) => {
      isLive = status === 'live';
      onStatus(status);
    },
    onDoubt,
    onOpen: () => refreshDesktopBadge(0),
    onMissed: () => refresh.all(),
    onEvent: (text) => {
      const event = parsed(text);
      if (event) void whenAnswered(event).then(() => takeLiveEvent(event, refresh.after));
    },
  });
  return () => {
    stopWatching();
    closeStream();
  };
}

/** News of the page's own change waits a moment for the answer, which may make reading again needless. */
function whenAnswered({ change }: LiveEvent): Promise<unknown> {
  const answer = answerUnderway(change)?.catch(() => {});
  return Promise.race([answer, answer && sleep(LONGEST_WAIT_MS)]);
}

function parsed(text: string): LiveEvent | undefined {
  try {
    return JSON.parse(text) as LiveEvent;
  } catch {
    return undefined;
  }
}
