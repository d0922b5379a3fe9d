/** The token that signs this computer in. The main process alone holds it; no page ever sees it. */
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { app, safeStorage } from 'electron';

let token: string | undefined;
let lastWrite = Promise.resolve();

const file = () => join(app.getPath('userData'), 'session.bin');

export const sessionToken = (): string | undefined => token;

/** Whether the system keeps secrets. Linux without a keyring only scrambles them, so there nothing is written. */
export async function canKeepSession(): Promise<boolean> {
  if (process.platform === 'linux' && safeStorage.getSelectedStorageBackend() === 'basic_text') return false;
  return safeStorage.isAsyncEncryptionAvailable();
}

/** A token that cannot be read counts as none: the person signs in again. */
export async function loadSession(): Promise<void> {
  try {
    token = (await canKeepSession())
      ? (await safeStorage.decryptStringAsync(await readFile(file()))).result
      : undefined;
  } catch {
    token = undefined;
  }
}

/** Holds another token from now on, or none. Fails when the disk does not follow. */
export function saveSession(next: string | undefined): Promise<void> {
  token = next;
  // One write after the other, each with the token of its time: the last one stays.
  const write = lastWrite.then(writeToken);
  lastWrite = write.catch(() => {});
  return write;
}

async function writeToken(): Promise<void> {
  const held = token;
  const secret = held && (await canKeepSession()) ? await safeStorage.encryptStringAsync(held) : undefined;
  // A file that is there would keep the rights it has.
  await rm(file(), { force: true });
  if (secret) await writeFile(file(), secret, { mode: 0o600 });
}
