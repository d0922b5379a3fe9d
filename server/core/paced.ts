/**
 * For news of what can change many times a second: the first change is told at once, those right after it together.
 * `key` names what changed; only the newest `tell` of each counts.
 */
export function paced(apartMs: number): (key: string, tell: () => void) => void {
  /** Of what changed a moment ago, with what happened since. */
  const recent = new Map<string, (() => void) | null>();
  const tellNext = (key: string) => {
    const next = recent.get(key);
    if (!next) {
      recent.delete(key);
      return;
    }
    recent.set(key, null);
    next();
    setTimeout(tellNext, apartMs, key).unref();
  };
  return (key, tell) => {
    const isQuiet = !recent.has(key);
    recent.set(key, tell);
    if (isQuiet) tellNext(key);
  };
}
