/** The row by which a person left a list: who comes back finds it where it was on the screen, marked. */
import { useCallback } from 'react';
import { useLocation } from 'react-router';

/** By the entries of the history. The same list opened anew begins at its top. */
const left = new Map<string, { id: string; top: number }>();

/** `id`: of the row's element. `leave` is for the click that opens it. */
export function useLeftRow(): { id: string | undefined; leave: (row: Element) => void } {
  const { key } = useLocation();
  return {
    id: left.get(key)?.id,
    leave: useCallback(
      (row: Element) => void left.set(key, { id: row.id, top: row.getBoundingClientRect().top }),
      [key],
    ),
  };
}

/** Puts the page where that entry's row was left, and the focus on it. False when there is none. */
export function returnToRow(key: string): boolean {
  const place = left.get(key);
  const row = place && document.getElementById(place.id);
  if (!row) return false;
  row.focus({ preventScroll: true });
  window.scrollBy({ top: row.getBoundingClientRect().top - place.top, behavior: 'instant' });
  return true;
}
