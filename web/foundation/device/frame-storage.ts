/**
 * What a page keeps that may stand in a frame of another website. Where browsers shut third parties out, it has no storage
 * there, but cookies of its own for each website that holds it (`Partitioned`).
 */
import { keepOnDevice, readFromDevice } from './device-storage.ts';

/** Browsers take 4 KB, with the name. */
const MOST_IN_COOKIE = 3500;
const KEPT_S = 30 * 24 * 60 * 60;

/** For browsers that keep nothing at all: until the page goes. */
const inMemory = new Map<string, string>();

const isFramed = () => window.parent !== window;

export const frameStorage = {
  get(key: string): string | null {
    return (isFramed() ? fromCookie(key) : null) ?? readFromDevice(key) ?? inMemory.get(key) ?? null;
  },
  set(key: string, value: string): void {
    inMemory.set(key, value);
    keepOnDevice(key, value);
    if (isFramed()) keepInCookie(key, value.length > MOST_IN_COOKIE ? null : value);
  },
  remove(key: string): void {
    inMemory.delete(key);
    keepOnDevice(key, null);
    if (isFramed()) keepInCookie(key, null);
  },
};

function fromCookie(key: string): string | null {
  const start = `${encodeURIComponent(key)}=`;
  const found = document.cookie.split('; ').find((cookie) => cookie.startsWith(start));
  return found ? decodeURIComponent(found.slice(start.length)) : null;
}

/** Sent along with the pages below the first part of this one's path, and with no other request. */
function keepInCookie(key: string, value: string | null): void {
  const cookie = `${encodeURIComponent(key)}=${encodeURIComponent(value ?? '')}`;
  const [, place = ''] = location.pathname.split('/');
  const kept = cookie.length > MOST_IN_COOKIE || value === null ? 0 : KEPT_S;
  // biome-ignore lint/suspicious/noDocumentCookie: the newer way is missing on websites without encryption
  document.cookie = `${cookie.slice(0, MOST_IN_COOKIE)}; path=/${place}; max-age=${kept}; samesite=none; secure; partitioned`;
}
