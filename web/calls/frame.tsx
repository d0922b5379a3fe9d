/** What calls show over every page. Its code, and what acts on calls, comes when there is one. */
import type { ComponentType } from 'react';
import { type CallState, callStore } from '#web/foundation/call-state.ts';
import type { FrameParts } from '#web/foundation/feature.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useStorePart } from '#web/foundation/store.ts';
import { loadCalls } from './public/calls.ts';

/** Shown, and fetched, only while the state of the person's calls asks for it. */
function during(asksFor: (state: CallState) => boolean, load: () => Promise<ComponentType>): ComponentType {
  const Part = onDemand(load);
  return function DuringCall() {
    return useStorePart(callStore, asksFor) ? <Part /> : null;
  };
}

const LockScreenCallsBanner = onDemand(
  async () => (await import('./phone/lock-screen-calls-banner.tsx')).LockScreenCallsBanner,
);

export const parts: FrameParts = {
  CallScreen: during(
    // Also for what there is to tell of a call that is over.
    ({ phase, notice, endedReason, lockScreen }) =>
      phase === 'connecting' || phase === 'live' || notice !== null || endedReason !== null || lockScreen,
    async () => (await import('./screen/call-screen.tsx')).CallScreen,
  ),
  IncomingCall: during(
    // A locked phone rings by itself.
    ({ phase, lockScreen }) => phase === 'incoming' && !lockScreen,
    async () => (await import('./ringing/incoming-call.tsx')).IncomingCall,
  ),
  HeldCallBar: during(
    ({ parked, lockScreen }) => parked !== null && !lockScreen,
    async () => (await import('./minimized/held-call.tsx')).HeldCallBar,
  ),
  CallWaiting: during(
    ({ waiting }) => waiting !== null,
    async () => (await import('./ringing/call-waiting.tsx')).CallWaiting,
  ),
  LockScreenCallsBanner: () => (nativeHost?.calls?.alerts ? <LockScreenCallsBanner /> : null),
};

onLiveEvent((event) => {
  if (event.type !== 'call') return;
  const { phase, parked } = callStore.get();
  // Of most calls a page only hears that they began or ended.
  const isOurs = event.action !== 'changed' || phase !== 'idle' || parked !== null;
  if (isOurs) void loadCalls().then((calls) => calls.handleEvent(event));
});
// Somebody waits there, and the page was loaded anew.
if (callStore.get().parked) void loadCalls();
