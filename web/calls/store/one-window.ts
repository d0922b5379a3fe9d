/** Whoever answers a call in one window, and talks in another, would be heard in both: there it goes on hold. */
import { callStore } from '#web/foundation/call-state.ts';
import { putOnHold } from './parking.ts';
import { isInCall } from './session.ts';

const others = typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel('varno.call');

const currentCall = () => (isInCall() ? callStore.get().call?.id : undefined);

let told: string | undefined;

/** After every change of the state. */
export function talkOnlyHere(): void {
  const current = currentCall();
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has one origin
  if (current && current !== told) others?.postMessage(current);
  told = current;
}

others?.addEventListener('message', ({ data }: MessageEvent<string>) => {
  const current = currentCall();
  // The same call has moved over there, as the server tells. One on hold that is taken back over there must not end.
  if (current && current !== data) putOnHold({ keepsOther: callStore.get().parked?.callId === data });
});
