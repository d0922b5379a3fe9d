/** What one reads and hears of Sibbo where it listens. */
import { useEffect } from 'react';
import type { SibboInCall } from '#shared/records/listening.ts';
import { keepInTab, readFromTab } from '#web/foundation/device/tab-storage.ts';
import { translate } from '#web/foundation/words.ts';
import { playSibboNotice } from './announcement.ts';
import type { ListenerStatus } from './listener.ts';

type Known = {
  /** How this device's own listener stands, if there is one. */
  status: ListenerStatus | null;
  /** The server could not be asked just now. */
  isOld: boolean;
};

/** That nothing is heard is told only where it is known for sure. */
export function presenceShown(state: SibboInCall['state'], { status, isOld }: Known): SibboInCall['state'] {
  if (status === 'paused' && state === 'live') return 'paused';
  return state === 'paused' && isOld && status !== 'paused' ? 'live' : state;
}

/** Where the server listens and does not answer, it may have stopped, and nobody here can know. */
export const serverSilenceNote = (sibbo: SibboInCall | null, isOld: boolean): string | undefined =>
  isOld && sibbo?.listen === 'server' && sibbo.state === 'live'
    ? translate('The server does not answer, so Sibbo may be missing what is said now.')
    : undefined;

/** It is said to the whole room first. Whoever was there for so long before it listens has heard that. */
const ANNOUNCED_MS = 4400;
const HEARD = 'varno.sibbo-heard';

type NoticeOptions = {
  kind: 'call' | 'presentation';
  /** Whether the person hears the others now. */
  isConnected: boolean;
  /** The phone carries the sound, and the page is silent. */
  isSilent?: boolean;
};

/** Since when this page hears each place where Sibbo joined before its eyes. */
const present = new Map<string, number>();

/** Whoever comes once Sibbo listens hears it on their own, once for each meeting. */
export function useSibboNoticeOnce(
  sibbo: Pick<SibboInCall, 'state' | 'mine' | 'meetingId'> | null,
  { kind, isConnected, isSilent = false }: NoticeOptions,
): void {
  const { state, mine, meetingId } = sibbo ?? {};
  useEffect(() => {
    if (!meetingId || !state || !isConnected || mine) return;
    if (state !== 'live') {
      // They are there when it says so to everybody.
      if (!present.has(meetingId)) present.set(meetingId, Date.now());
      return;
    }
    const heard = (readFromTab(HEARD) ?? '').split(' ');
    if (heard.includes(meetingId)) return;
    keepInTab(HEARD, [...heard, meetingId].join(' ').trim());
    const hasHeardAll = (present.get(meetingId) ?? Infinity) <= Date.now() - ANNOUNCED_MS;
    if (!hasHeardAll && !isSilent) playSibboNotice(kind);
  }, [meetingId, state, mine, kind, isConnected, isSilent]);
}
