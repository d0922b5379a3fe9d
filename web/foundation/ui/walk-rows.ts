type Press = Pick<KeyboardEvent, 'key' | 'target' | 'preventDefault'>;

/** The arrow keys up and down lead from one row to the next. */
export function walkRows(press: Press, rows: Iterable<Element>): void {
  const step = press.key === 'ArrowUp' ? -1 : press.key === 'ArrowDown' ? 1 : 0;
  const all = [...rows];
  const at = all.indexOf(press.target as Element);
  const next = at === -1 || step === 0 ? undefined : all[at + step];
  if (!(next instanceof HTMLElement)) return;
  press.preventDefault();
  next.focus();
}
