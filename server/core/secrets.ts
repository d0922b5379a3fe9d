/**
 * Passwords that the server needs in the clear again, such as those of mail accounts. They are stored sealed, and only
 * the key from the settings opens them.
 */
import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from 'node:crypto';
import { settings } from './settings.ts';

const CIPHER = 'aes-256-gcm';
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

export const canSeal = (): boolean => settings.secretKey !== '';

export function seal(secret: string): string {
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv(CIPHER, key(), nonce);
  const sealed = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64');
}

/** Nothing when it was sealed with another key. */
export function unseal(text: string): string | undefined {
  const bytes = Buffer.from(text, 'base64');
  const tag = bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES);
  try {
    const cipher = createDecipheriv(CIPHER, key(), bytes.subarray(0, NONCE_BYTES), {
      authTagLength: TAG_BYTES,
    });
    cipher.setAuthTag(tag);
    const secret = [cipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES)), cipher.final()];
    return Buffer.concat(secret).toString('utf8');
  } catch {
    return undefined;
  }
}

let derived: { from: string; key: Buffer } | undefined;

/** People may give any text as the key; making one of the right length from it takes a moment. */
function key(): Buffer {
  if (!canSeal()) throw new Error('Passwords are only stored with a key: set VARNO_SECRET_KEY.');
  if (derived?.from !== settings.secretKey) {
    derived = { from: settings.secretKey, key: scryptSync(settings.secretKey, 'halvo-varno', 32) };
  }
  return derived.key;
}
