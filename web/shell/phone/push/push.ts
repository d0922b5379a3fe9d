/** Notifications while the app is closed: the phone's registration, and what a tap on one opens. */
import { PushNotifications } from '@capacitor/push-notifications';
import { isAnythingOwnAtStake, leaveForGood } from '#web/foundation/device/ask-before-leaving.ts';
import type { PushPermission } from '#web/foundation/host/phone-host.ts';
import { askNavigate } from '#web/foundation/host.ts';
import { beginThere, hasToStay, mayLeave } from '../../root/may-leave.ts';
import { appVersion } from '../app-version.ts';
import { endOf, isIphone, phonePlatform, quietly } from '../native-plugins.ts';
import { hasArrived, sendToServer, switchOrganization } from '../phone-fetch.ts';
import { retrying } from '../retrying.ts';
import { heldToken, whenOrganizationKnown } from '../session.ts';
import { registerForCalls } from './call-pushes.ts';
import { isLongId, pushDataIn, pushRoute } from './push-route.ts';
import {
  forgetPushSessions,
  loadPushSessions,
  pushSessionToken,
  renewPushSessions,
} from './push-sessions.ts';

/** What is older is registered anew when the person comes back to the app. */
const RENEW_MS = 10 * 60_000;

/** `token`: the phone's address with its push service. */
const AT_FIRST = { isSetUp: false, token: '', isRegistered: false, othersKnow: false, renewedAt: 0 };
let state = AT_FIRST;
let ends: (() => void)[] = [];

/** After a start, a sign-in or a switch. The first time it asks the person, if nobody has yet. */
export async function setUpPush(): Promise<void> {
  await quietly(registerForCalls());
  if (state.isSetUp) return register();
  state = { ...AT_FIRST, isSetUp: true };
  ends = [
    endOf(
      PushNotifications.addListener('registration', ({ value }) => {
        state.token = value;
        void register();
      }),
    ),
    endOf(PushNotifications.addListener('registrationError', () => {})),
    endOf(
      PushNotifications.addListener(
        'pushNotificationActionPerformed',
        ({ notification }) => void openPush(notification.data),
      ),
    ),
  ];
  return askPhone();
}

async function askPhone(): Promise<void> {
  let permission = await readPermission();
  if (permission === 'prompt') {
    permission = (await PushNotifications.requestPermissions()).receive === 'granted' ? 'granted' : 'denied';
  }
  // Android registers in any case: what it may not show still rings.
  if (permission === 'granted' || !isIphone) await PushNotifications.register();
}

export async function readPermission(): Promise<PushPermission> {
  const { receive } = await PushNotifications.checkPermissions();
  return receive === 'granted' || receive === 'denied' ? receive : 'prompt';
}

const registration = () => ({ platform: phonePlatform, token: state.token, appVersion: appVersion() });

async function register(): Promise<void> {
  if (!state.token || !heldToken()) return;
  state.isRegistered = await hasArrived(
    sendToServer('/push/devices', { method: 'PUT', body: registration() }),
  );
  renewOthers();
}

const renewOthers = retrying(async () => {
  if (!state.token || !heldToken()) return true;
  const body = registration();
  state.othersKnow = await renewPushSessions((token) =>
    sendToServer('/push/devices', { method: 'PUT', body, token }).then(
      ({ status }) => status,
      () => 0,
    ),
  );
  state.renewedAt = Date.now();
  return state.othersKnow;
});

addEventListener('varno:app-active', () => {
  if (!state.isSetUp) return;
  const { token, isRegistered, othersKnow, renewedAt } = state;
  const isOld = Date.now() - renewedAt > RENEW_MS;
  if (token && (!isRegistered || !othersKnow || isOld)) void register();
  else if (!token && !isIphone) void quietly(PushNotifications.register());
});

export async function tearDownPush(): Promise<void> {
  state = AT_FIRST;
  for (const end of ends.splice(0)) end();
  await forgetPushSessions();
  await quietly(PushNotifications.unregister());
  await removeDelivered();
}

export const removeDelivered = () => quietly(PushNotifications.removeAllDeliveredNotifications());

/** Somebody tapped on a notification. */
export async function openPush(given: unknown): Promise<void> {
  const data = pushDataIn(given);
  const path = pushRoute(data);
  const { kind, orgId = '', notificationId } = data;
  const isOfOne = kind !== 'sign_in_approval' && isLongId(orgId);
  if (isOfOne) await loadPushSessions();
  // A tap that starts the app, perhaps without a network, waits for it: otherwise what it leads to would be lost.
  const isElsewhere = isOfOne && orgId !== (await whenOrganizationKnown());
  if (isElsewhere && !(await mayLeave(isAnythingOwnAtStake))) return;
  const token = isElsewhere ? pushSessionToken(orgId) : undefined;
  const body = { ids: [notificationId] };
  const marked = notificationId
    ? hasArrived(sendToServer('/notifications/read', { method: 'POST', body, ...(token && { token }) }))
    : undefined;
  if (!isElsewhere) {
    if (path) askNavigate(path);
    return;
  }
  await marked;
  if (await switchOrganization(orgId)) beginThere(path ?? '/app');
  else if (!hasToStay()) leaveForGood('/app');
}
