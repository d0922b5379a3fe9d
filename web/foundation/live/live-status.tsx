import { createContext, useContext } from 'react';
import { useIsOnline } from '../online.ts';
import { Notice } from '../ui/notice.tsx';
import { useSettled } from '../use-settled.ts';
import { translate } from '../words.ts';
import type { LiveStatus } from './event-stream.ts';

export const LiveStatusContext = createContext<LiveStatus>('connecting');

/** How the page's connection for live events is doing. */
export const useLiveStatus = (): LiveStatus => useContext(LiveStatusContext);

/** Most losses are over before anyone notices. */
const BRIEF_MS = 2000;

/** Stands above lists of live messages, so that nobody takes silence for quiet. */
export function ReconnectingNotice() {
  const status = useLiveStatus();
  const isOnline = useIsOnline();
  const [wasOnline] = useSettled(isOnline, BRIEF_MS);
  if (!isOnline && !wasOnline) {
    return (
      <Notice kind="warn">
        {translate('You are offline. New messages will appear when the connection is back.')}
      </Notice>
    );
  }
  if (status !== 'reconnecting') return null;
  return (
    <Notice kind="warn">
      {translate('Reconnecting… new messages will appear when the connection is back.')}
    </Notice>
  );
}
