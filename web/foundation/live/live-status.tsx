import { createContext, useContext } from 'react';
import { Notice } from '../ui/notice.tsx';
import { translate } from '../words.ts';
import type { LiveStatus } from './event-stream.ts';

export const LiveStatusContext = createContext<LiveStatus>('connecting');

/** How the page's connection for live events is doing. */
export const useLiveStatus = (): LiveStatus => useContext(LiveStatusContext);

/** Stands above lists of live messages, so that nobody takes silence for quiet. */
export function ReconnectingNotice() {
  if (useLiveStatus() !== 'reconnecting') return null;
  return (
    <Notice kind="warn">
      {translate('Reconnecting… new messages will appear when the connection is back.')}
    </Notice>
  );
}
