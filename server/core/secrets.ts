/**
 * Passwords that the server needs in the clear again, such as those of mail accounts. They are stored sealed with the
 * key from the settings. A server that was given none makes one of its own in its data folder; what that has sealed
 * stays readable when another is set later.
 */
import { createCipheriv, createDecipheriv, createHmac, randomBytes, scrypt, scryptSync } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { settings } from './settings.ts';

const CIPHER = 'aes-256-gcm';
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

export function seal(secret: string): string {
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv(CIPHER, keyFrom(settings.secretKey || ownKey()), nonce);
  const sealed = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64');
}

/** Nothing when it was sealed with a key that the server does not have. */
export function unseal(text: string): string | undefined {
  const bytes = Buffer.from(text, 'base64');
  const given = settings.secretKey && opened(bytes, settings.secretKey);
  if (given) return given;
  return existsSync(ownKeyFile()) ? opened(bytes, ownKey()) : undefined;
}

function opened(bytes: Buffer, secretKey: string): string | undefined {
  const tag = bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES);
  try {
    const cipher = createDecipheriv(CIPHER, keyFrom(secretKey), bytes.subarray(0, NONCE_BYTES), {
      authTagLength: TAG_BYTES,
    });
    cipher.setAuthTag(tag);
    const secret = [cipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES)), cipher.final()];
    return Buffer.concat(secret).toString('utf8');
  } catch {
    return undefined;
  }
}

/**
 * By it something short is found again that people read out, such as a code of eight digits. Whoever only has the database
 * cannot try them all out: they would need the key, too.
 */
export const keyedHash = (text: string): string =>
  createHmac('sha256', keyFrom(settings.secretKey || ownKey()))
    .update(text)
    .digest('hex');

const ownKeyFile = () => join(settings.data, 'secret.key');

function ownKey(): string {
  const file = ownKeyFile();
  if (!existsSync(file)) {
    // Whole or not at all: half a key would open nothing that comes after it.
    writeFileSync(`${file}.new`, randomBytes(32).toString('base64url'), { mode: 0o600, flush: true });
    renameSync(`${file}.new`, file);
  }
  return readFileSync(file, 'utf8');
}

const derived = new Map<string, Buffer>();

const SALT = 'halvo-varno';
const KEY_BYTES = 32;

/** People may give any text as the key; making one of the right length from it takes a moment. */
function keyFrom(secretKey: string): Buffer {
  const key = derived.get(secretKey) ?? scryptSync(secretKey, SALT, KEY_BYTES);
  derived.set(secretKey, key);
  return key;
}

/** Takes that moment while the server starts. Otherwise everybody would wait when the first secret is needed. */
export async function readyKeys(): Promise<void> {
  const keys = [settings.secretKey || ownKey(), ...(existsSync(ownKeyFile()) ? [ownKey()] : [])];
  await Promise.all(
    [...new Set(keys)].map(async (key) =>
      derived.set(key, (await promisify(scrypt)(key, SALT, KEY_BYTES)) as Buffer),
    ),
  );
}
