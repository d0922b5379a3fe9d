/** What calls show over every page. Its code, and what acts on calls, comes when there is one. */
import type { ComponentType } from 'react';
import { type CallState, callStore, PARKED_CALL, parkedOnDevice } from '#web/foundation/call-state.ts';
import { fetchNext } from '#web/foundation/first-moments.tsx';
import { nativeHost } from '#web/foundation/host.ts';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';
import { keepsPage } from '#web/foundation/new-version.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useStorePart } from '#web/foundation/store.ts';
import { untilThere } from '#web/foundation/until-there.ts';
import { loadCalls } from './public/calls.ts';

/** Shown, and fetched, only while the state of the person's calls asks for it. */
function during(asksFor: (state: CallState) => boolean, load: () => Promise<ComponentType>): ComponentType {
  const Part = onDemand(load);
  return function DuringCall() {
    return useStorePart(callStore, asksFor) ? <Part /> : null;
  };
}

const loadIncomingCall = async () => (await import('./ringing/incoming-call.tsx')).IncomingCall;

export const CallScreen = during(
  // Also for what there is to tell of a call that is over.
  ({ phase, notice, endedReason, lockScreen }) =>
    phase === 'connecting' || phase === 'live' || notice !== null || endedReason !== null || lockScreen,
  async () => (await import('./screen/call-screen.tsx')).CallScreen,
);

export const IncomingCall = during(
  // A locked phone rings by itself.
  ({ phase, lockScreen }) => phase === 'incoming' && !lockScreen,
  loadIncomingCall,
);

export const HeldCallBar = during(
  ({ parked, lockScreen }) => parked !== null && !lockScreen,
  async () => (await import('./minimized/held-call.tsx')).HeldCallBar,
);

export const LostCallBar = during(
  ({ lost, parked, phase }) => lost !== null && parked === null && phase === 'idle',
  async () => (await import('./minimized/lost-call.tsx')).LostCallBar,
);

export const CallWaiting = during(
  ({ waiting }) => waiting !== null,
  async () => (await import('./ringing/call-waiting.tsx')).CallWaiting,
);

const CallsBanner = onDemand(
  async () => (await import('./phone/lock-screen-calls-banner.tsx')).LockScreenCallsBanner,
);

export const LockScreenCallsBanner = () => (nativeHost?.calls?.alerts ? <CallsBanner /> : null);

/** A call that rings while the line is bad rings as soon as it can. */
const callsOnceThere = () => untilThere(loadCalls);

onLiveEvent((event) => {
  if (event.type !== 'call') return;
  const { phase, parked } = callStore.get();
  // Of most calls a page only hears that they began or ended.
  const isOurs = event.action !== 'changed' || phase !== 'idle' || parked !== null;
  if (isOurs) void callsOnceThere().then((calls) => calls.handleEvent(event));
});
// Somebody waits there, and the page was loaded anew.
if (callStore.get().parked) void callsOnceThere();
// Put on hold, taken back or ended in another window of the person.
addEventListener('storage', ({ key }) => {
  if (key !== PARKED_CALL) return;
  callStore.set((state) => ({ ...state, parked: parkedOnDevice() }));
  if (callStore.get().parked) void callsOnceThere();
});
// The next call may come when the line is bad, or after a new version took these files away.
fetchNext(() => Promise.all([loadCalls(), loadIncomingCall()]), 20_000);
keepsPage(() => callStore.get().phase !== 'idle');
