/*
 * Saves and loads the session token in a fresh temporary folder, with a fake keyring in place of
 * the system's. The session module keeps the token and its folder at module level, so the tests
 * share them. Calling startApp again drops the token from memory and reads the file anew, so a
 * token that is there afterwards came from the disk.
 */
import { existsSync, mkdtempSync, readFileSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import { loadSession, saveSession, sessionToken } from './session.ts';

/**
 * The key is a plain prefix: under 'key:' a secret is 'key:' followed by the base64 text.
 * Decrypting it under 'new:' finds another prefix and throws.
 */
const keyring = (backend: 'gnome_libsecret' | 'basic_text', key = 'key:') => ({
  getSelectedStorageBackend: () => backend,
  isAsyncEncryptionAvailable: async () => true,
  encryptStringAsync: async (text: string) => Buffer.from(key + btoa(text)),
  decryptStringAsync: async (secret: Buffer) => {
    if (!secret.toString().startsWith(key)) throw new Error('Another key locked this.');
    return { result: atob(secret.toString().slice(key.length)), shouldReEncrypt: false };
  },
});

let folder: string;
const file = () => join(folder, 'session.bin');
const startApp = (ring = keyring('gnome_libsecret')) => loadSession(ring, folder);

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'varno-session-'));
  await startApp();
});

it('the token is there after the next start, and nobody else can read it', async () => {
  await saveSession('secret-token');
  expect(statSync(file()).mode & 0o777).toBe(0o600);
  expect(readFileSync(file(), 'utf8')).not.toContain('secret-token');
  await startApp();
  expect(sessionToken()).toBe('secret-token');
});

it('the token is on the disk as it was last, however fast one change follows the other', async () => {
  // saveSession sets the token before it returns, so all three values have been set by the time
  // the last write starts, and that write finds 'second'.
  await Promise.all([saveSession('first'), saveSession(undefined), saveSession('second')]);
  await startApp();
  expect(sessionToken()).toBe('second');
  await Promise.all([saveSession('third'), saveSession(undefined)]);
  expect(existsSync(file())).toBe(false);
});

it.runIf(process.platform === 'linux')('the token stays in memory where no keyring keeps it', async () => {
  // Written while a keyring works, so that the later save also has to remove a file that is
  // already there.
  await saveSession('old-token');
  await startApp(keyring('basic_text'));
  await saveSession('secret-token');
  expect(sessionToken()).toBe('secret-token');
  expect(existsSync(file())).toBe(false);
});

it('the token counts as none when the keyring has another key now', async () => {
  await saveSession('secret-token');
  await startApp(keyring('gnome_libsecret', 'new:'));
  expect(sessionToken()).toBeUndefined();
});

it('saving tells when the disk does not follow', async () => {
  // Loading swallows the failed read, and removing a missing file is no error, so the write is
  // what fails here.
  await loadSession(keyring('gnome_libsecret'), join(folder, 'missing'));
  await expect(saveSession('secret-token')).rejects.toThrow('ENOENT');
});
