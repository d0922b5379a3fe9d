/** Small choices that a device keeps. Where it keeps nothing they last as long as the page, and nobody is told. */

/** Keys that begin so tell of a person's work. Signing out forgets them: colleagues may share a device. */
export const PERSONAL = 'varno.personal.';

export function readFromDevice(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function keysOnDevice(): string[] {
  try {
    return Object.keys(localStorage);
  } catch {
    return [];
  }
}

/** Null forgets the key. Where there is no room, the page goes on with what it holds in memory. */
export function keepOnDevice(key: string, text: string | null): void {
  tryToKeep(key, text);
}

/** The same, and answers whether it was done. */
export function tryToKeep(key: string, text: string | null): boolean {
  try {
    if (text === null) localStorage.removeItem(key);
    else localStorage.setItem(key, text);
    return true;
  } catch {
    return text === null;
  }
}
