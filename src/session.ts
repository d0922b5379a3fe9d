/** The token that signs this computer in. The main process alone holds it; no page ever sees it. */
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { SafeStorage } from 'electron';
import { atMost } from '#shared/at-most.ts';

type Keyring = Pick<
  SafeStorage,
  'getSelectedStorageBackend' | 'isAsyncEncryptionAvailable' | 'encryptStringAsync' | 'decryptStringAsync'
>;

let kept: { keyring: Keyring; file: string } | undefined;
let token: string | undefined;
/** Each writes the token of its time, so the last one stays. */
const inTurn = atMost(1);

export const sessionToken = (): string | undefined => token;

/** Reads the token that was there last time. One that cannot be read counts as none: the person signs in again. */
export async function loadSession(keyring: Keyring, folder: string): Promise<void> {
  kept = { keyring, file: join(folder, 'session.bin') };
  token = undefined;
  try {
    if (await canKeepSession()) {
      token = (await keyring.decryptStringAsync(await readFile(kept.file))).result;
    }
  } catch {}
}

/** Whether the system keeps secrets. Linux without a keyring only scrambles them, so nothing is written there. */
export async function canKeepSession(): Promise<boolean> {
  if (!kept) return false;
  const { keyring } = kept;
  if (process.platform === 'linux' && keyring.getSelectedStorageBackend() === 'basic_text') return false;
  return keyring.isAsyncEncryptionAvailable();
}

/** Holds another token from now on, or none. Fails when the disk does not follow. */
export function saveSession(next: string | undefined): Promise<void> {
  token = next;
  return inTurn(writeToken);
}

async function writeToken(): Promise<void> {
  if (!kept) return;
  const { keyring, file } = kept;
  const held = token;
  const secret = held && (await canKeepSession()) ? await keyring.encryptStringAsync(held) : undefined;
  // A file that is there would keep the rights it has.
  await rm(file, { force: true });
  if (secret) await writeFile(file, secret, { mode: 0o600 });
}
