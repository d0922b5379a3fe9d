/** What the page tells the phone around it of its calls. Whatever that does not do is its own business: the call goes on. */
import type { Call } from '#shared/records/calls.ts';
import { callStore } from '#web/foundation/call-state.ts';
import type { PhoneCalls } from '#web/foundation/host/phone-calls.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { change, isStillIn, session } from './session.ts';

/** Undefined outside of the phone app. */
export const phoneCalls = (): PhoneCalls | undefined => nativeHost?.calls;

export function tellPhone(say: (phone: PhoneCalls) => Promise<unknown> | undefined): void {
  const phone = phoneCalls();
  if (phone) void (async () => say(phone))().catch(() => {});
}

const factsOf = ({ id: callId, orgId, answeredAt, startedAt }: Call) => ({
  callId,
  orgId,
  startedAt: Date.parse(answeredAt ?? startedAt),
});

export const tellStarted = (call: Call, video: boolean): void =>
  tellPhone((phone) => phone.started({ ...factsOf(call), name: call.title, video }));

export function tellConnected(call: Call, video: boolean): void {
  const deviceKey = session.deviceKey ?? undefined;
  const { url = '', audioToken = '' } = call.live ?? {};
  const sound = session.isNative && { url, audioToken, video };
  tellPhone((phone) => phone.connected({ ...factsOf(call), deviceKey, ...sound }));
}

export const tellEnded = (callId: string): void => tellPhone((phone) => phone.ended({ callId }));

/** Shorter than this, a screen belongs to a phone that one holds at the ear. */
const TABLET_PIXELS = 600;

export const wantsSpeaker = (video: boolean): boolean =>
  video || Math.min(screen.width, screen.height) >= TABLET_PIXELS;

export function setSpeaker(on: boolean, isAutomatic?: boolean): void {
  change({ speakerOn: on });
  tellPhone((phone) => phone.setSpeaker(on, isAutomatic));
}

const SETTLED_MS = 1500;

/** Phones choose anew where the sound comes out whenever a microphone begins, and a moment later once more. */
export function keepSpeaker(callId: string): void {
  const { media } = session;
  const tell = () => {
    const isWanted = session.media === media && isStillIn(callId);
    if (isWanted) tellPhone((phone) => phone.setSpeaker(callStore.get().speakerOn, true));
  };
  if (!phoneCalls()) return;
  tell();
  setTimeout(tell, SETTLED_MS);
}

export async function readOutput(callId: string): Promise<void> {
  const output = await phoneCalls()
    ?.audioOutput()
    .catch(() => null);
  if (output && isStillIn(callId)) change({ output });
}

export const pickOutput = (id?: string): void => tellPhone((phone) => phone.pickAudioOutput(id));
export const micModes = (): void => tellPhone((phone) => phone.micModes?.());
export const unlock = (): void => tellPhone((phone) => phone.unlock?.());
