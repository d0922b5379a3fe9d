/** Takes pushes to iPhones: to Apple, over one HTTP/2 connection for all of them. */
import { createCipheriv, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { type ClientHttp2Session, type ClientHttp2Stream, connect, constants } from 'node:http2';
import { text } from 'node:stream/consumers';
import { nowInMs } from '#server/core/clock.ts';
import { unseal } from '#server/core/secrets.ts';
import { settings } from '#server/core/settings.ts';
import { standsInForApple, takeApplePush } from '#server/outside/phone-push/index.ts';
import { type Push, secondsToLive } from '../push.ts';
import { signedClaims } from './signed-claims.ts';

const PATIENCE_MS = 15_000;
/** Apple takes one for an hour, and does not like new ones much sooner. */
const PROOF_LIFE_MS = 50 * 60_000;

type Headers = Readonly<Record<string, string>>;
type Answer = { ':status'?: number };

export async function pushByApple({ device, push, urgent, caller }: Push): Promise<number> {
  const { app, key } = settings.phones.ios;
  if (!key && !standsInForApple()) return 200;
  const isCall = device.platform === 'ios_voip';
  // The app's identifier stands behind that of its maker.
  const topic = app.slice(app.indexOf('.') + 1);
  const headers: Headers = {
    'apns-topic': isCall ? `${topic}.voip` : topic,
    'apns-push-type': isCall ? 'voip' : 'alert',
    'apns-priority': '10',
    'apns-expiration': String(Math.floor(nowInMs() / 1000) + secondsToLive(push)),
    ...(push.tag && !isCall && { 'apns-collapse-id': push.tag.slice(0, 64) }),
  };
  const name = isCall && caller ? sealedName(caller, device.callKey) : undefined;
  const aps = {
    alert: { title: push.title, body: push.body },
    ...(push.sound && { sound: 'default' }),
    ...(push.tag && { 'thread-id': push.tag }),
    // The app puts the words of the message in, if the person wants to see them.
    'mutable-content': 1,
    'interruption-level': urgent ? 'time-sensitive' : 'active',
  };
  const varno = { ...push.data, preview: push.preview, ...(name && { caller: name }) };
  const body = JSON.stringify({ aps: isCall ? {} : aps, varno });
  if (standsInForApple()) return takeApplePush(device.token, headers, body);
  return post(`/3/device/${encodeURIComponent(device.token)}`, headers, body);
}

/** Who calls is nobody's business on the way. The phone gave the key; see `VarnoCall` among its plugins. */
function sealedName(name: string, sealedKey: string | null): string | undefined {
  const key = sealedKey && unseal(sealedKey);
  if (!key) return undefined;
  const nonce = randomBytes(12);
  const cipher = createCipheriv('aes-256-gcm', Buffer.from(key, 'base64url'), nonce);
  const hidden = [cipher.update(JSON.stringify({ name }), 'utf8'), cipher.final()];
  return Buffer.concat([nonce, cipher.getAuthTag(), ...hidden]).toString('base64url');
}

let proof = { text: '', at: 0 };

function ourProof(): string {
  if (nowInMs() - proof.at > PROOF_LIFE_MS || nowInMs() < proof.at) {
    const { app, key, keyId } = settings.phones.ios;
    const claims = { iss: app.split('.')[0], iat: Math.floor(nowInMs() / 1000) };
    proof = { text: signedClaims('ES256', readFileSync(key, 'utf8'), claims, keyId), at: nowInMs() };
  }
  return proof.text;
}

let line: ClientHttp2Session | undefined;

function openLine(): ClientHttp2Session {
  if (line && !line.closed && !line.destroyed) return line;
  const opened = connect(settings.phones.ios.push);
  const forget = () => {
    if (line === opened) line = undefined;
  };
  // Each request that it carried tells of it.
  opened.on('error', forget);
  opened.on('goaway', forget);
  opened.on('close', forget);
  opened.unref();
  line = opened;
  return opened;
}

async function post(path: string, headers: Headers, body: string): Promise<number> {
  const connection = openLine();
  const request = connection.request({
    ':method': 'POST',
    ':path': path,
    authorization: `bearer ${ourProof()}`,
    ...headers,
  });
  // A dead line would keep all that follow waiting.
  const givingUp = setTimeout(() => {
    request.close(constants.NGHTTP2_CANCEL);
    connection.destroy();
  }, PATIENCE_MS);
  try {
    request.end(body);
    const [answer] = (await Promise.race([once(request, 'response'), lossOf(request)])) as [Answer];
    const status = answer[':status'] ?? 0;
    return status === 200 ? status : statusFor(status, await text(request));
  } finally {
    clearTimeout(givingUp);
  }
}

/** A request whose line breaks, or that was given up, ends without an error. */
async function lossOf(request: ClientHttp2Stream): Promise<never> {
  await once(request, 'close');
  throw new Error('Apple did not answer.');
}

/** Apple tells by a word what other services tell by their status. */
function statusFor(status: number, answer: string): number {
  if (/BadDeviceToken|DeviceTokenNotForTopic|Unregistered/.test(answer)) return 410;
  if (!/ExpiredProviderToken/.test(answer)) return status;
  proof = { text: '', at: 0 };
  return 503;
}
