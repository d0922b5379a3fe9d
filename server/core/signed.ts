import { createHmac } from 'node:crypto';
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
