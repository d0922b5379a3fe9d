/**
 * A browser's database in memory, as far as recordings need one. A test takes it in place of the real one:
 *
 *     vi.mock('idb', async () => (await import('./testing.ts')).madeUpDatabase);
 */
type Key = string | number | readonly (string | number)[];
/**
 * Keeps the key as it was given, because the map around it knows only its JSON text.
 */
type Row = { key: Key; value: unknown };

/**
 * Shared by everything that opens the database, so rows outlive a single opening until a test
 * clears them. While `isFull` is set, every put fails.
 */
export const disk = { stores: new Map<string, Map<string, Row>>(), isFull: false };

/** All keys that begin like both ends. */
Object.assign(globalThis, { IDBKeyRange: { bound: (lower: Key[]) => ({ like: lower.slice(0, 2) }) } });

type Range = { like: Key[] };
/**
 * Without a range every key fits. A range like ['m1'] fits ['m1', 3], but neither ['m2', 3] nor
 * the plain key 'm1'.
 */
const isIn = (key: Key, range?: Range): boolean =>
  !range || (Array.isArray(key) && range.like.every((part, place) => key[place] === part));

function storeOf(name: string) {
  const rows = disk.stores.get(name) ?? new Map<string, Row>();
  disk.stores.set(name, rows);
  const ownKey = (value: unknown): Key => {
    const { meetingId, seq } = value as { meetingId: string; seq: number };
    return name === 'pieces' ? [meetingId, seq] : meetingId;
  };
  const within = (range?: Range) => [...rows.values()].filter(({ key }) => isIn(key, range));
  return {
    get: async (key: Key) => rows.get(JSON.stringify(key))?.value,
    getAll: async (range?: Range) => within(range).map(({ value }) => value),
    getAllKeys: async (range?: Range) => within(range).map(({ key }) => key),
    // Keys are stored as JSON text because a Map compares arrays by identity: two separate ['m1',
    // 3] would count as different. The same key replaces its row, and a put that fails leaves the
    // old one.
    put: async (value: unknown, key = ownKey(value)) => {
      if (disk.isFull) throw new DOMException('No room.', 'DataError');
      rows.set(JSON.stringify(key), { key, value });
    },
    delete: async (key: Key | Range) => {
      // An array key is an object too, so only `like` tells a range from it.
      const range = typeof key === 'object' && 'like' in key ? key : undefined;
      if (!range) rows.delete(JSON.stringify(key));
      else for (const row of within(range)) rows.delete(JSON.stringify(row.key));
    },
  };
}

const database = {
  get: (store: string, key: Key) => storeOf(store).get(key),
  getAll: (store: string) => storeOf(store).getAll(),
  put: (store: string, value: unknown) => storeOf(store).put(value),
  delete: (store: string, key: Key) => storeOf(store).delete(key),
  // Writes take effect at once and `done` is already resolved, so nothing is rolled back here.
  transaction: (names: string | string[]) => ({
    objectStore: storeOf,
    store: storeOf([names].flat()[0] ?? ''),
    done: Promise.resolve(),
  }),
};

export const madeUpDatabase = { openDB: async () => database };
