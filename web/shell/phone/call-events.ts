/**
 * Calls on the phone's own screens, of whichever organization. Those of another one bring the person there, unless their page holds
 * something unfinished.
 */
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { loadCalls } from '#web/calls/public/calls.ts';
import { callStore } from '#web/foundation/call-state.ts';
import { isAnythingAtStake } from '#web/foundation/device/ask-before-leaving.ts';
import { isInFront } from './app-state.ts';
import { phoneCalls } from './calls.ts';
import { hasArrived, sendToServer } from './phone-fetch.ts';
import { loadPushSessions } from './push/push-sessions.ts';
import { elsewhere, isId, isWithin, waitingRequest } from './waiting-requests.ts';

const ANSWERED_FOR_MS = 4 * HOUR_MS;
/** Nobody rings for longer. */
const RINGS_FOR_MS = 90_000;

type CallEvent = { callId: string; orgId: string };
type WaitingCall = CallEvent & { action: 'answer' | 'show'; at: number };

const waitingCall = waitingRequest<WaitingCall>('varno.pending-call', ({ callId, orgId, action, at }) => {
  const isWhole = isId(callId) && isId(orgId) && (action === 'answer' || action === 'show');
  if (!isWhole || !isWithin(ANSWERED_FOR_MS, at)) return undefined;
  return action === 'show' && Date.now() - at >= RINGS_FOR_MS ? undefined : { callId, orgId, action, at };
});

/** Answered on the lock screen: the page follows once the person comes to the app. */
let isSwitchDeferred = false;

const isTalking = () => ['connecting', 'live'].includes(callStore.get().phase);

export async function takeCall({ callId, orgId }: CallEvent, action: WaitingCall['action']): Promise<void> {
  const isHere = !(await elsewhere(orgId));
  // The phone itself shows a second call.
  if (!isHere && isTalking() && action === 'show') return;
  // Calls can be taken from everywhere. Somebody waits on the line: the page stays, and nobody is asked what they would lose.
  if (isHere || isAnythingAtStake()) await showOrAnswer({ callId, action });
  // The store of calls changes the organization itself, and the call stays in its page.
  else if (isTalking()) await (await loadCalls()).nativeAnswer(callId, orgId);
  else {
    waitingCall.keep({ callId, orgId, action, at: Date.now() });
    isSwitchDeferred = action === 'answer' && !(await isInFront());
    if (!isSwitchDeferred) await waitingCall.follow(showOrAnswer);
  }
}

async function showOrAnswer({ callId, action }: Pick<WaitingCall, 'callId' | 'action'>): Promise<void> {
  const calls = await loadCalls();
  await (action === 'answer' ? calls.nativeAnswer(callId) : calls.nativeIncoming(callId));
}

/** The page was loaded anew, perhaps for a call. */
export async function takeWaitingCall(): Promise<void> {
  const call = await waitingCall.take();
  if (call) await showOrAnswer(call);
}

export async function followDeferredCall(): Promise<void> {
  if (!isSwitchDeferred || isTalking()) return;
  isSwitchDeferred = false;
  const call = waitingCall.find();
  waitingCall.keep(null);
  if (call) await takeCall(call, call.action);
}

export async function endCallHere({
  callId,
  orgId,
  declined,
}: CallEvent & { declined: boolean }): Promise<void> {
  const { call, parked } = callStore.get();
  const isKnown = call?.id === callId || parked?.callId === callId;
  const other = isKnown ? undefined : await elsewhere(orgId);
  // Nobody is taken to another organization for a call that is over.
  if (waitingCall.find()?.callId === callId) waitingCall.keep(null);
  if (!other) (await loadCalls()).nativeEnded(callId, declined);
  else if (declined) {
    const token = (await loadPushSessions())[other]?.token;
    // The person stays where they are.
    if (token) await hasArrived(sendToServer(`/calls/${callId}/decline`, { method: 'POST', token }));
  }
}

/** Hands what happens on the phone's screens to the store of calls. */
export function followPhoneCalls(): void {
  const tell = async (work: (calls: Awaited<ReturnType<typeof loadCalls>>) => unknown) => {
    await work(await loadCalls());
  };
  phoneCalls.onAnswer((call) => void takeCall(call, 'answer'));
  phoneCalls.onIncoming((call) => void takeCall(call, 'show'));
  phoneCalls.onOpenCall((call) => {
    if (callStore.get().phase === 'idle') void takeCall(call, 'answer');
    else void tell((calls) => calls.nativeOpen(call.callId));
  });
  phoneCalls.onEnded((call) => void endCallHere(call));
  phoneCalls.onHeld(({ callId, on }) => void tell((calls) => calls.nativeHeld(callId, on)));
  phoneCalls.onMicChanged(({ on }) => void tell((calls) => calls.nativeMicChanged(on)));
  phoneCalls.onAudioLost(({ callId }) => void tell((calls) => calls.nativeAudioLost(callId)));
  phoneCalls.onLockScreen?.(({ on }) => void tell((calls) => calls.nativeLockScreen(on)));
  phoneCalls.screenShare.onEnded(() => void tell((calls) => calls.nativeScreenEnded()));
  phoneCalls.onAudioOutput((output) => void tell((calls) => calls.nativeOutput(output)));
}
