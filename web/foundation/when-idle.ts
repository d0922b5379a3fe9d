const LONGEST_WAIT_MS = 1000;

/** As soon as the browser has a moment: what nobody sees does not hold up what they wait for. Returns what calls it off. */
export function whenIdle(act: () => void): () => void {
  // Some browsers do not tell.
  if (typeof requestIdleCallback === 'undefined') {
    const timer = setTimeout(act, LONGEST_WAIT_MS / 2);
    return () => clearTimeout(timer);
  }
  const idle = requestIdleCallback(act, { timeout: LONGEST_WAIT_MS });
  return () => cancelIdleCallback(idle);
}
