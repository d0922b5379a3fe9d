/** What the page holds of its current call. Screens read the state; only the files beside this one change it. */
import type { Call } from '#shared/records/calls.ts';
import type { CallPlatform } from '#shared/vocabulary/calls.ts';
import { wordKey } from '#shared/words.ts';
import { type CallState, callStore } from '#web/foundation/call-state.ts';
import { isNativeApp, nativeHost, varnoDesktop } from '#web/foundation/host.ts';
import { isPhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import type { CallMedia } from '../media/call-media.ts';
import type { HeatStep } from '../media/video-quality.ts';
import type { CallPlace } from '../queries.ts';

type Session = {
  media: CallMedia | null;
  /** This device's own key to the call. */
  deviceKey: string | null;
  /** The person wants to be seen, also when the connection is made anew. */
  wantsCamera: boolean;
  /** The phone itself carries the sound, and not this page. */
  isNative: boolean;
  /** How warm the phone is, and whether that has taken the camera away. */
  heat: { step: HeatStep; hasPausedCamera: boolean };
};

export const session: Session = {
  media: null,
  deviceKey: null,
  wantsCamera: false,
  isNative: false,
  heat: { step: 0, hasPausedCamera: false },
};

/** Calls that this page ended, declined or dropped never ring here again, but for the one that broke off. */
export const finished = new Set<string>();

export const NOT_CONNECTED = wordKey('The call could not be connected. Check your connection and try again.');

export function change(fields: Partial<CallState>): void {
  callStore.set((state) => ({ ...state, ...fields }));
}

export const isCurrent = (callId: string): boolean => callStore.get().call?.id === callId;

export function isInCall(): boolean {
  const { phase } = callStore.get();
  return phase === 'connecting' || phase === 'live';
}

/** For what asks after each wait whether its call is still the one. */
export const isStillIn = (callId: string): boolean => isInCall() && isCurrent(callId);

export const placeOf = (callId: string): CallPlace => ({ callId, deviceKey: session.deviceKey });

/** Takes over what somebody else read of the current call. Answers may cross on their way, and no older one wins. */
export function applyCall(next: Call): void {
  const { call } = callStore.get();
  if (call?.id !== next.id || next.endedAt !== null || next.changes < call.changes) return;
  change({ call: { ...next, live: call.live, presenting: newestPresenting(next) } });
}

/** As of which change of which call the page knows what is presented: the presenter's page is told of that first. */
let presentedAt = { callId: '', changes: 0 };

type Told = Pick<Call, 'presenting' | 'changes'>;

export function takePresenting(callId: string, { presenting, changes }: Told): void {
  const { call } = callStore.get();
  if (call?.id !== callId || changes < knownSince(callId)) return;
  presentedAt = { callId, changes };
  change({ call: { ...call, presenting } });
}

const knownSince = (callId: string) => (presentedAt.callId === callId ? presentedAt.changes : 0);

/** What is presented, by an answer to something else. */
export const newestPresenting = ({ id, presenting, changes }: Told & Pick<Call, 'id'>): Told['presenting'] =>
  changes < knownSince(id) ? (callStore.get().call?.presenting ?? null) : presenting;

/** A window as wide as a phone counts as one. */
export const isPhone = (): boolean => isNativeApp() || isPhoneLayout();

export const platform = (): CallPlatform => nativeHost?.platform ?? (varnoDesktop ? 'desktop' : 'web');
