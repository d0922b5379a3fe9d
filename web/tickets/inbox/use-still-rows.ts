import { useEffect, useRef, useState } from 'react';

/** A hand that has not moved for so long is not about to press anything. */
const STILL_MS = 1500;

/**
 * Tickets come and go by themselves, but not under a hand that moves: pressing one must not open another. `list` says which
 * one the rows are of; undefined while they only stand there until another one comes. `move` is for each move of the pointer
 * over them, `leave` for when it goes.
 */
export function useStillRows<Row extends { id: string }>(rows: readonly Row[], list: string | undefined) {
  const [held, setHeld] = useState<{ list: string; rows: readonly Row[] } | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const letGo = () => {
    clearTimeout(timer.current);
    setHeld(null);
  };
  const isHeld = held !== null && held.list === list;
  const known = new Map(isHeld ? rows.map((row) => [row.id, row]) : []);
  return {
    rows: isHeld ? held.rows.map((row) => known.get(row.id) ?? row) : rows,
    move: () => {
      clearTimeout(timer.current);
      timer.current = setTimeout(letGo, STILL_MS);
      if (!isHeld && list !== undefined) setHeld({ list, rows });
    },
    leave: letGo,
  };
}
