import { createHmac, timingSafeEqual } from 'node:crypto';
import { nowInMs } from './clock.ts';

/**
 * By these headers whoever knows the secret sees that a request comes from here, and just now: each try is signed anew. `id`
 * stays the same.
 */
export function signedHeaders(secret: string, id: string, body: string): Record<string, string> {
  const at = Math.floor(nowInMs() / 1000);
  const signature = createHmac('sha256', secret).update(`${at}.${body}`).digest('hex');
  return {
    'content-type': 'application/json',
    'x-halvo-delivery': id,
    'x-halvo-signature': `t=${at},v1=${signature}`,
  };
}

const LIFE_SECONDS = 300;

/** Whether the request comes from somebody who knows the secret, and just now. */
export function isSigned(secret: string, { headers }: Pick<Request, 'headers'>, body: string): boolean {
  const [, at = '', given = ''] =
    /^t=(\d+),v1=([0-9a-f]{64})$/.exec(headers.get('x-halvo-signature') ?? '') ?? [];
  const right = createHmac('sha256', secret).update(`${at}.${body}`).digest();
  const isFresh = Math.abs(nowInMs() / 1000 - Number(at)) <= LIFE_SECONDS;
  return given !== '' && isFresh && timingSafeEqual(right, Buffer.from(given, 'hex'));
}
