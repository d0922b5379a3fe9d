let movedBy = 0;
const watchers = new Set<() => void>();

/** The server's one clock. Tests move it, so nothing else may ask for the time. */
export function nowInMs(): number {
  return Date.now() + movedBy;
}

/** For waits of seconds and minutes: nobody sets this clock, and it stands still while the computer sleeps. */
export function steadyInMs(): number {
  return performance.now() + movedBy;
}

/** Now, in the form in which every time is stored and sent. */
export function now(): string {
  return new Date(nowInMs()).toISOString();
}

/** The time that lies `ms` after now (before it when negative). */
export function fromNow(ms: number): string {
  return new Date(nowInMs() + ms).toISOString();
}

export function moveClock(ms: number): void {
  movedBy += ms;
  for (const watcher of watchers) watcher();
}

/** For timers, which know nothing of a clock that is moved. Returns what ends it. */
export function whenClockMoves(watcher: () => void): () => void {
  watchers.add(watcher);
  return () => watchers.delete(watcher);
}
