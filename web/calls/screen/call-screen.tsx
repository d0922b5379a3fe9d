/*
 * Picks the view for the person's call: full, minimized, the locked one, or nothing. Its hooks run
 * before any of these is chosen, so notices and the reason a call ended are still told when there
 * is no call left to draw.
 */
import { useEffect } from 'react';
import { callMinimized, useCallMinimized, useCallStore } from '#web/foundation/call-state.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { LockedCall } from '../phone/locked-call.tsx';
import { calls } from '../store/calls.ts';
import { tellPhone } from '../store/phone.ts';
import { FullCall } from './full-call.tsx';
import { useCallSibbo } from './use-call-sibbo.ts';

const MinimizedCall = onDemand(async () => (await import('../minimized/minimized-call.tsx')).MinimizedCall);

/** The person's call, over every page, and what there is to tell of it. */
export function CallScreen() {
  const { phase, call, lockScreen } = useCallStore();
  const isMinimized = useCallMinimized();
  const sibbo = useCallSibbo();
  useCallNotices();
  useOverLock(lockScreen);
  // A call that only rings isn't drawn here, except over the lock screen, where the locked view
  // stands in until the call is connecting.
  if (!call || (phase !== 'connecting' && phase !== 'live')) {
    return lockScreen && <LockedCall isConnecting={phase === 'incoming'} />;
  }
  // The lock screen wins over a minimized call, since the small view would leave the page around
  // it visible.
  return isMinimized && !lockScreen ? (
    <MinimizedCall />
  ) : (
    <FullCall call={call} sibbo={sibbo} onMinimize={() => callMinimized.set(true)} />
  );
}

/** Once the page shows nothing but the call, the phone may put it over its lock screen. */
function useOverLock(isLocked: boolean): void {
  // A frame's callback runs before that frame is painted. Waiting for a second one gives the page
  // without its other contents a chance to be painted first. `frame` is overwritten on the way, so
  // the cleanup cancels whichever request is pending.
  useEffect(() => {
    if (!isLocked) return undefined;
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => tellPhone((phone) => phone.showOverLock?.(true)));
    });
    return () => cancelAnimationFrame(frame);
  }, [isLocked]);
}

/** Tells each thing once, also when its call is over. */
function useCallNotices(): void {
  const toast = useToast();
  const { notice, endedReason, error } = useCallStore();
  useEffect(() => {
    if (!notice) return;
    toast(translate(notice), 'error');
    // Without this the same notice would be told again the next time the component mounts.
    calls.clearNotice();
  }, [notice, toast]);
  useEffect(() => {
    if (!endedReason) return;
    if (endedReason === 'quota') {
      toast(translate('This vavado has used its call minutes for this month.'), 'error');
    } else if (endedReason === 'moved') toast(translate('You continued this call on another device.'));
    else if (endedReason !== 'merged' && error) toast(translate(error), 'error');
    // Runs for silent endings as well: "merged" shows no toast, nor does an unlisted reason
    // without an error, yet both are cleared.
    calls.dismissEnded();
  }, [endedReason, error, toast]);
}
