/**
 * What one person has changed of a list that others edit, too, and has not saved yet. The list itself may be long: it is not
 * kept along, and holds as colleagues have it wherever this person touched nothing. Entries are told apart by their ids.
 */
export type Edits<One> = {
  /** Changed entries and new ones, as they are now. */
  put: readonly One[];
  removed: readonly string[];
};

type Entry = { id: string };

export const NO_EDITS: Edits<never> = { put: [], removed: [] };

/** Each changed entry stands in its place, new ones at the end. */
export function withEdits<One extends Entry>(list: readonly One[], { put, removed }: Edits<One>): One[] {
  const mine = new Map(put.map((entry) => [entry.id, entry]));
  const known = new Set(list.map(({ id }) => id));
  const gone = new Set(removed);
  return [
    ...list.flatMap((entry) => (gone.has(entry.id) ? [] : (mine.get(entry.id) ?? entry))),
    ...put.filter(({ id }) => !known.has(id)),
  ];
}

/** Whoever writes an entry of the `list` back as it was has touched nothing. */
export function putEntry<One extends Entry>(edits: Edits<One>, entry: One, list: readonly One[]): Edits<One> {
  const { put } = edits;
  const saved = list.find(({ id }) => id === entry.id);
  if (saved && JSON.stringify(saved) === JSON.stringify(entry)) {
    return { ...edits, put: put.filter(({ id }) => id !== entry.id) };
  }
  const isFirst = put.every(({ id }) => id !== entry.id);
  return { ...edits, put: isFirst ? [...put, entry] : put.map((one) => (one.id === entry.id ? entry : one)) };
}

/** Also of a new one, which may be on its way to the server. */
export const removeEntry = <One extends Entry>({ put, removed }: Edits<One>, id: string): Edits<One> => ({
  put: put.filter((entry) => entry.id !== id),
  removed: [...removed, id],
});

/** What is left once those were saved: what somebody changed while the answer was on its way. */
export const editsSince = <One extends Entry>(now: Edits<One>, saved: Edits<One>): Edits<One> => ({
  put: now.put.filter((entry) => !saved.put.includes(entry)),
  removed: now.removed.filter((id) => !saved.removed.includes(id)),
});
