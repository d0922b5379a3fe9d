/**
 * The sound of meetings, second by second, until the server has it. It lies in the browser's database, so it outlives the page and
 * the browser. Where there is no room, seconds wait in the page's memory until there is some.
 */
import { type DBSchema, type IDBPDatabase, openDB } from 'idb';
import { atMost } from '#shared/at-most.ts';
import { RECORDINGS } from '#web/foundation/device/wipe-device.ts';
import { createStore } from '#web/foundation/store.ts';
import type { Press } from '../state.ts';

/** `from`, `to`: by this device's clock. `heard`: in a call or a presentation, and not in a room. */
export type KeptPiece = {
  meetingId: string;
  seq: number;
  from: number;
  to: number;
  type: string;
  /** Missing in what an earlier version has kept. */
  device?: string;
  heard?: Heard;
};
/** Where it was heard, and from whom. `at`: so many seconds after the session had begun. */
export type Heard = { path: string; session: string; speaker: string; name: string; at: number };
type PieceKey = [meetingId: string, seq: number];

/** How far the recording of a meeting has come here. Small choices of a device may be lost when the browser is killed; this is not. */
type Recorded = { meetingId: string; nextSeq: number; soundAt: number };

type Presses = { meetingId: string; presses: readonly Press[] };

/** When somebody pressed "End" here. It stays until the server knows. */
type PressedEnd = { meetingId: string; at: number };

interface Recordings extends DBSchema {
  ends: { key: string; value: PressedEnd };
  meetings: { key: string; value: Recorded };
  pieces: { key: PieceKey; value: KeptPiece };
  presses: { key: string; value: Presses };
  seconds: { key: [...PieceKey, second: number]; value: ArrayBuffer };
}

/** Nothing more can be written on this device. */
export const isDeviceFull = createStore(false);

type Held = { piece: KeptPiece; seconds: Map<number, Blob> };
const held = new Map<string, Held>();
const nameOf = ({ meetingId, seq }: Pick<KeptPiece, 'meetingId' | 'seq'>) => `${meetingId} ${seq}`;
const keyOf = ({ meetingId, seq }: Pick<KeptPiece, 'meetingId' | 'seq'>): PieceKey => [meetingId, seq];
const allSecondsOf = (piece: KeptPiece) =>
  IDBKeyRange.bound([...keyOf(piece), 0], [...keyOf(piece), Infinity]);

let opening: Promise<IDBPDatabase<Recordings>> | undefined;
/** For a page that cannot wait. */
let opened: IDBPDatabase<Recordings> | undefined;

function database(): Promise<IDBPDatabase<Recordings>> {
  opening ??= openDB<Recordings>(RECORDINGS, 4, {
    upgrade: (created, before) => {
      if (before < 1) {
        created.createObjectStore('pieces', { keyPath: ['meetingId', 'seq'] });
        created.createObjectStore('seconds');
      }
      if (before < 2) created.createObjectStore('meetings', { keyPath: 'meetingId' });
      if (before < 3) created.createObjectStore('ends', { keyPath: 'meetingId' });
      created.createObjectStore('presses', { keyPath: 'meetingId' });
    },
    // Somebody signs out, in whichever window.
    blocking: (_, __, event) => {
      (event.target as IDBDatabase).close();
      forgetDatabase();
    },
    terminated: forgetDatabase,
  }).then(
    (database) => {
      opened = database;
      return database;
    },
    (error: unknown) => {
      forgetDatabase();
      throw error;
    },
  );
  return opening;
}

function forgetDatabase(): void {
  opening = undefined;
  opened = undefined;
}

/** One after the other: what is forgotten does not come back with a write that began before. */
const inTurn = atMost(1);

/** `second`: its place in the piece. */
export function keepSound(piece: KeptPiece, second: number, sound: Blob): void {
  const one = held.get(nameOf(piece)) ?? { piece, seconds: new Map<number, Blob>() };
  one.piece = piece;
  one.seconds.set(second, sound);
  held.set(nameOf(piece), one);
  void inTurn(writeHeld).then(
    () => isDeviceFull.set(false),
    () => isDeviceFull.set(true),
  );
}

/** The page is about to be gone: nothing that has to be waited for would still happen. */
export function keepSoundAtOnce(piece: KeptPiece, parts: readonly ArrayBuffer[]): void {
  try {
    const change = opened?.transaction(['pieces', 'seconds'], 'readwrite');
    void change
      ?.objectStore('pieces')
      .put(piece)
      .catch(() => {});
    parts.forEach((part, place) => {
      void change
        ?.objectStore('seconds')
        .put(part, [...keyOf(piece), place])
        .catch(() => {});
    });
    change?.done.catch(() => {});
    change?.commit();
  } catch {
    // Somebody is signing out.
  }
}

async function writeHeld(): Promise<void> {
  if (held.size === 0) return;
  const written = await Promise.all(
    [...held.values()].flatMap(({ piece, seconds }) =>
      [...seconds].map(async ([second, sound]) => ({
        piece,
        second,
        sound,
        bytes: await sound.arrayBuffer(),
      })),
    ),
  );
  const change = (await database()).transaction(['pieces', 'seconds', 'meetings'], 'readwrite');
  const latest = written.findLast(({ piece }) => !piece.heard)?.piece;
  await Promise.all([
    latest &&
      change.objectStore('meetings').put({
        meetingId: latest.meetingId,
        nextSeq: latest.seq + 1,
        soundAt: latest.to,
      }),
    ...written.flatMap(({ piece, second, bytes }) => [
      change.objectStore('pieces').put(piece),
      change.objectStore('seconds').put(bytes, [...keyOf(piece), second]),
    ]),
    change.done,
  ]);
  for (const { piece, second, sound } of written) {
    const one = held.get(nameOf(piece));
    if (one?.seconds.get(second) === sound) one.seconds.delete(second);
    if (one?.seconds.size === 0) held.delete(nameOf(piece));
  }
}

/** Nothing for a meeting that another device has recorded. */
export const recordedHere = (meetingId: string): Promise<Recorded | undefined> =>
  inTurn(async () => (await database()).get('meetings', meetingId)).catch(() => undefined);

export const keepEnd = (end: PressedEnd): Promise<unknown> =>
  inTurn(async () => (await database()).put('ends', end)).catch(() => {});
export const forgetEnd = (meetingId: string): Promise<unknown> =>
  inTurn(async () => (await database()).delete('ends', meetingId)).catch(() => {});
export const pressedEnds = (): Promise<PressedEnd[]> =>
  inTurn(async () => (await database()).getAll('ends')).catch(() => []);

/** What the server has not heard of yet. */
export const keepPresses = (meetingId: string, presses: readonly Press[]): Promise<unknown> =>
  inTurn(async () => {
    const kept = await database();
    if (presses.length > 0) await kept.put('presses', { meetingId, presses });
    else await kept.delete('presses', meetingId);
  }).catch(() => {});
export const keptPresses = async (meetingId: string): Promise<readonly Press[]> =>
  (await inTurn(async () => (await database()).get('presses', meetingId)).catch(() => undefined))?.presses ??
  [];

/** All that this device has, the oldest first. */
export async function keptPieces(meetingId?: string): Promise<KeptPiece[]> {
  const written = await inTurn(async () => (await database()).getAll('pieces')).catch(() => []);
  const pieces = new Map(written.map((piece) => [nameOf(piece), piece]));
  for (const { piece } of held.values()) pieces.set(nameOf(piece), piece);
  return [...pieces.values()]
    .filter((piece) => meetingId === undefined || piece.meetingId === meetingId)
    .toSorted((one, other) => one.from - other.from || one.seq - other.seq);
}

export async function soundOf(piece: KeptPiece): Promise<Blob> {
  const seconds = new Map<number, BlobPart>();
  await inTurn(async () => {
    const change = (await database()).transaction('seconds');
    const [keys, bytes] = await Promise.all([
      change.store.getAllKeys(allSecondsOf(piece)),
      change.store.getAll(allSecondsOf(piece)),
    ]);
    keys.forEach(([, , second], place) => seconds.set(second, bytes[place] ?? new ArrayBuffer()));
  }).catch((error: unknown) => {
    // All of it may still be in memory.
    if (!held.has(nameOf(piece))) throw error;
  });
  for (const [second, sound] of held.get(nameOf(piece))?.seconds ?? []) seconds.set(second, sound);
  const inOrder = [...seconds].toSorted(([one], [other]) => one - other).map(([, sound]) => sound);
  return new Blob(inOrder, { type: piece.type });
}

export async function forgetSound(piece: KeptPiece): Promise<void> {
  held.delete(nameOf(piece));
  await inTurn(async () => {
    const change = (await database()).transaction(['pieces', 'seconds'], 'readwrite');
    await Promise.all([
      change.objectStore('pieces').delete(keyOf(piece)),
      change.objectStore('seconds').delete(allSecondsOf(piece)),
      change.done,
    ]);
  }).catch(() => {});
}

/** Browsers may clear what they keep when a disk fills up, unless they are asked not to. */
export const askToKeep = (): void =>
  void (navigator.storage as Partial<StorageManager> | undefined)?.persist?.().catch(() => {});
