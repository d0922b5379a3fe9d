/**
 * Stands in for the push services of browsers, which no test can reach: it gives subscriptions, takes pushes for them, and
 * opens those as the browser would.
 */
import { createDecipheriv, createECDH, type ECDH, hkdfSync, randomBytes, randomUUID } from 'node:crypto';
import type { Domain } from '#server/core/domain.ts';
import { notFound } from '#server/core/refusal.ts';
import { isFromHere } from '#server/core/requests/callers.ts';
import { openRoute } from '#server/core/routes.ts';
import { onLoopback } from '#server/core/settings.ts';
import type { PushPayload } from '#shared/records/live-events.ts';
import type { WebPush } from '#shared/rules/push.ts';

type Subscription = WebPush['subscription'];
type Browser = { keys: ECDH; auth: Buffer; came: Buffer[] };

const ORIGIN = 'https://push.varno.localhost/';

const browsers = new Map<string, Browser>();

/** Whether pushes for this address are for the stand-in, which only a server for this very computer has. */
export const isStandIn = (endpoint: string): boolean => onLoopback() && endpoint.startsWith(ORIGIN);

/** Answers the status, as the services do. */
export async function takePush(endpoint: string, _headers: object, body: Buffer): Promise<number> {
  const browser = browsers.get(endpoint.slice(ORIGIN.length));
  browser?.came.push(body);
  return browser ? 201 : 410;
}

export function subscribeBrowser(): Subscription {
  const id = randomUUID();
  const keys = createECDH('prime256v1');
  const auth = randomBytes(16);
  const p256dh = keys.generateKeys('base64url');
  browsers.set(id, { keys, auth, came: [] });
  return { endpoint: ORIGIN + id, expirationTime: null, keys: { p256dh, auth: auth.toString('base64url') } };
}

/** What came since the last call. */
export function pushesFor({ endpoint }: Pick<Subscription, 'endpoint'>): PushPayload[] {
  const browser = browsers.get(endpoint.slice(ORIGIN.length));
  return (browser?.came.splice(0) ?? []).map((body) => JSON.parse(opened(body, browser)) as PushPayload);
}

export const domain: Domain = {
  name: 'push-service',
  routes: [
    openRoute('POST', '/api/push-service/browsers', (request) => {
      if (!isFromHere(request)) throw notFound();
      return subscribeBrowser();
    }),
    openRoute('GET', '/api/push-service/browsers/:id', (request, { id }) => {
      if (!isFromHere(request) || !browsers.has(id)) throw notFound();
      return { data: pushesFor({ endpoint: ORIGIN + id }) };
    }),
  ],
};

/** RFC 8291: a salt, the length of the records, the sender's public key, then one encrypted record. */
function opened(body: Buffer, browser: Browser | undefined): string {
  if (!browser) return '';
  const [salt, sender] = [body.subarray(0, 16), body.subarray(21, 21 + body.readUInt8(20))];
  const record = body.subarray(21 + sender.length);
  const derive = (secret: Buffer, salt: Buffer, info: Buffer, length: number) =>
    Buffer.from(hkdfSync('sha256', secret, salt, info, length));
  const info = Buffer.concat([Buffer.from('WebPush: info\0'), browser.keys.getPublicKey(), sender]);
  const secret = derive(browser.keys.computeSecret(sender), browser.auth, info, 32);
  const key = derive(secret, salt, Buffer.from('Content-Encoding: aes128gcm\0'), 16);
  const nonce = derive(secret, salt, Buffer.from('Content-Encoding: nonce\0'), 12);
  const cipher = createDecipheriv('aes-128-gcm', key, nonce);
  cipher.setAuthTag(record.subarray(-16));
  const text = Buffer.concat([cipher.update(record.subarray(0, -16)), cipher.final()]);
  // Behind the text stands the mark of the last record, and what fills it up.
  return text.subarray(0, text.lastIndexOf(2)).toString('utf8');
}
