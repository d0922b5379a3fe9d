/** The row by which a person left a list: who comes back finds it where it was on the screen, marked. */
import { useCallback } from 'react';
import { useLocation } from 'react-router';

type LeftRow = {
  id: string;
  top: number;
  /** The ids of the other rows: those after it, then those before it, the nearest first. */
  others: readonly string[];
};

/** By the entries of the history. The same list opened anew begins at its top. */
const left = new Map<string, LeftRow>();

/** `id`: of the row's element. `leave` is for the click that opens it. */
export function useLeftRow(): { id: string | undefined; leave: (row: Element) => void } {
  const { key } = useLocation();
  return {
    id: left.get(key)?.id,
    leave: useCallback(
      (row: Element) =>
        void left.set(key, { id: row.id, top: row.getBoundingClientRect().top, others: rowsAround(row) }),
      [key],
    ),
  };
}

function rowsAround(row: Element): string[] {
  const entry = row.closest('li');
  const rows = [...(entry?.parentElement?.children ?? [])];
  const at = entry ? rows.indexOf(entry) : 0;
  return [...rows.slice(at + 1), ...rows.slice(0, at).toReversed()].flatMap(
    (one) => one.querySelector(`${row.localName}[id]`)?.id ?? [],
  );
}

/**
 * Puts the page where that entry's row was left, and the focus on it. What was done to it may have taken it out of the list:
 * then the next one stands in its place. False when there is none.
 */
export function returnToRow(key: string): boolean {
  const place = left.get(key);
  if (!place) return false;
  for (const id of [place.id, ...place.others]) {
    const row = document.getElementById(id);
    if (!row) continue;
    row.focus({ preventScroll: true });
    window.scrollBy({ top: row.getBoundingClientRect().top - place.top, behavior: 'instant' });
    return true;
  }
  return false;
}
