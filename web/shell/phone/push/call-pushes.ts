/** iPhones ring by pushes of their own kind, which come over another token. */
import { appVersion } from '../app-version.ts';
import { endOf, isIphone, VarnoCall } from '../native-plugins.ts';
import { hasArrived, sendToServer } from '../phone-fetch.ts';
import { heldToken } from '../session.ts';
import { pushSessions } from './push-sessions.ts';

let known: { token?: string; callKey?: string } = {};
let isListening = false;

export async function registerForCalls(): Promise<void> {
  if (!isIphone) return;
  if (!isListening) {
    // Set before the first wait, so that a second call meanwhile does not add the listeners again.
    isListening = true;
    pushSessions.subscribe(() => void registerAll());
    endOf(VarnoCall.addListener('voipToken', take));
    const told = await VarnoCall.voipToken();
    // An answer without a token must not overwrite one that the listener has brought meanwhile.
    if (told.token) known = told;
  }
  await registerAll();
}

function take(told: typeof known): void {
  known = told;
  void registerAll();
}

async function registerAll(): Promise<void> {
  if (!known.token || !heldToken()) return;
  // The same phone token is registered once for each other session under that session's token, and
  // once for the held one.
  const others = Object.values(pushSessions.get()).map(({ token }) => register(token));
  await Promise.all([register(), ...others]);
}

async function register(token?: string): Promise<void> {
  const { callKey = '' } = known;
  const device = { platform: 'ios_voip', token: known.token, appVersion: appVersion() };
  const send = (body: object) =>
    sendToServer('/push/devices', { method: 'PUT', body, ...(token && { token }) });
  // A key that is not 43 letters, digits, `_` or `-` is left out, and the device is registered
  // without it.
  if (!/^[\w-]{43}$/.test(callKey)) {
    await hasArrived(send(device));
    return;
  }
  // A request that fails altogether becomes null and is not repeated. Only status 400 leads to a
  // second try.
  const answer = await send({ ...device, callKey }).catch(() => null);
  // An older server does not know the key.
  if (answer?.status === 400) await hasArrived(send(device));
}
