/** Small files of the app's own in the user's data folder. The app works on when one cannot be read or written. */
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';

const path = (name: string) => join(app.getPath('userData'), name);

export function readOwnFile(name: string): string | undefined {
  try {
    return readFileSync(path(name), 'utf8');
  } catch {
    return undefined;
  }
}

/** Nobody else on the computer can read it. */
export function writeOwnFile(name: string, text: string): void {
  try {
    // A file that is there would keep the rights it has.
    rmSync(path(name), { force: true });
    writeFileSync(path(name), text, { mode: 0o600 });
  } catch {}
}

export function readOwnJson(name: string): unknown {
  try {
    return JSON.parse(readOwnFile(name) ?? 'null');
  } catch {
    return null;
  }
}

export function writeOwnJson(name: string, value: unknown): void {
  writeOwnFile(name, JSON.stringify(value));
}
