/**
 * Stands in for the push services of Apple and Google on a server for this computer alone, which has no keys for them: it takes
 * pushes as they do, and tells tests what came for a phone.
 */
import type { Domain } from '#server/core/domain.ts';
import { notFound } from '#server/core/refusal.ts';
import { isFromHere } from '#server/core/requests/callers.ts';
import { openRoute } from '#server/core/routes.ts';
import { onLoopback, settings } from '#server/core/settings.ts';

export const standsInForApple = (): boolean => onLoopback() && settings.phones.ios.key === '';
export const standsInForGoogle = (): boolean => onLoopback() && settings.phones.android.key === '';

/** More would only fill the memory. */
const MOST_KEPT = 100;
const MOST_APPLE_BYTES = { alert: 4096, voip: 5120 };

export type CamePush = { type: string; push: Record<string, unknown> };

/** By the token of the phone, the oldest first. */
const came = new Map<string, CamePush[]>();

function keep(token: string, push: CamePush): number {
  came.set(token, [...(came.get(token) ?? []), push].slice(-MOST_KEPT));
  return 200;
}

export function takeApplePush(
  token: string,
  headers: Readonly<Record<string, string>>,
  body: string,
): number {
  const type = headers['apns-push-type'];
  if (type !== 'alert' && type !== 'voip') return 400;
  if (type === 'voip' && !headers['apns-topic']?.endsWith('.voip')) return 400;
  if (Buffer.byteLength(body) > MOST_APPLE_BYTES[type]) return 413;
  return keep(token, { type, push: JSON.parse(body) as CamePush['push'] });
}

export function takeGooglePush(body: string): number {
  const { message } = JSON.parse(body) as { message: { token: string; data: CamePush['push'] } };
  if (!Object.values(message.data).every((value) => typeof value === 'string')) return 400;
  return keep(message.token, { type: 'data', push: message.data });
}

/** What came since the last call. */
export function pushesForPhone(token: string): CamePush[] {
  const pushes = came.get(token) ?? [];
  came.delete(token);
  return pushes;
}

export const domain: Domain = {
  name: 'phone-push',
  routes: [
    openRoute('GET', '/api/phone-push/:token', (request, { token }) => {
      if (!isFromHere(request)) throw notFound();
      return { data: pushesForPhone(token) };
    }),
  ],
};
