/**
 * Encrypts with a key that the person's keyring keeps. Where no keyring answers, nothing is encrypted: a key
 * that lay beside what it locks would only look like safety.
 */
import { spawnSync } from 'node:child_process';
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { app } from './app.ts';

const KEYRING = 'secret-tool';
let key: Buffer | undefined;
/**
 * Kept apart from the key, so that a keyring that gave none is not asked again while the process
 * runs.
 */
let asked = false;

/**
 * Looks up the stored key first and makes one only when nothing is found. A new key counts only if
 * the keyring took it; otherwise text encrypted with it would be unreadable after a restart.
 */
function askKeyring(): Buffer | undefined {
  const entry = ['application', app.name];
  const ask = (args: string[], input = '') =>
    spawnSync(KEYRING, args, { input, encoding: 'utf8', stdio: ['pipe', 'pipe', 'ignore'] });
  const found = ask(['lookup', ...entry]).stdout;
  if (found) return Buffer.from(found, 'base64');
  const made = randomBytes(32);
  // The key goes in through standard input as base64 text, which keeps it out of the argument
  // list.
  const { status } = ask(['store', '--label', `${app.name} Safe Storage`, ...entry], made.toString('base64'));
  return status === 0 ? made : undefined;
}

function getKey(): Buffer | undefined {
  // Returns before asked is set, so a call that comes too early does not spoil later ones.
  if (!app.isReady()) return undefined;
  if (!asked) key = askKeyring();
  asked = true;
  return key;
}

function neededKey(): Buffer {
  const found = getKey();
  if (!found) throw new Error('Encryption is not available.');
  return found;
}

/**
 * Lengths in bytes. The result is laid out as IV, tag, ciphertext: a text of 5 bytes gives 12 + 16
 * + 5 = 33.
 */
const IV = 12;
const TAG = 16;

function encryptString(text: string): Buffer {
  const iv = randomBytes(IV);
  const cipher = createCipheriv('aes-256-gcm', neededKey(), iv);
  const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  // The tag exists only after final() has run, so this must follow the line above.
  return Buffer.concat([iv, cipher.getAuthTag(), encrypted]);
}

function decryptString(encrypted: Buffer): string {
  const decipher = createDecipheriv('aes-256-gcm', neededKey(), encrypted.subarray(0, IV));
  decipher.setAuthTag(encrypted.subarray(IV, IV + TAG));
  // final() throws when the tag does not match, as with altered data or another key.
  return decipher.update(encrypted.subarray(IV + TAG), undefined, 'utf8') + decipher.final('utf8');
}

export const safeStorage = {
  isEncryptionAvailable: () => getKey() !== undefined,
  getSelectedStorageBackend() {
    if (!app.isReady()) return 'unknown';
    return getKey() ? 'gnome_libsecret' : 'basic_text';
  },
  encryptString,
  decryptString,
  isAsyncEncryptionAvailable: async () => getKey() !== undefined,
  encryptStringAsync: async (text) => encryptString(text),
  decryptStringAsync: async (encrypted) => ({ shouldReEncrypt: false, result: decryptString(encrypted) }),
} satisfies Partial<Electron.SafeStorage>;
