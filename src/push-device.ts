/** This computer as the server knows it: what it sends notifications to, and whose live events it follows. */
import { randomBytes } from 'node:crypto';
import { app } from 'electron';
import { varnoFetch } from './api.ts';
import { readOwnFile, writeOwnFile } from './own-files.ts';
import { sessionToken } from './session.ts';

const FILE = 'device-id';

let id: string | undefined;

export function deviceId(): string {
  id ??= savedId() ?? newId();
  return id;
}

function savedId(): string | undefined {
  const saved = readOwnFile(FILE)?.trim();
  return saved && /^[\w-]{43}$/.test(saved) ? saved : undefined;
}

function newId(): string {
  const made = randomBytes(32).toString('base64url');
  writeOwnFile(FILE, made);
  return made;
}

/** Failures are ignored: the next start, sign-in or change of organization does it again. */
export async function registerDevice(): Promise<void> {
  if (!sessionToken()) return;
  await varnoFetch('/api/v1/push/devices', {
    method: 'PUT',
    headers: { 'content-type': 'application/json', 'x-ketto-request': '1' },
    body: JSON.stringify({ platform: 'desktop', token: deviceId(), appVersion: app.getVersion() }),
  }).catch(() => {});
}
