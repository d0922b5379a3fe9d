const activeInputWindowMs = 120_000;
const POST_GAP_MS = 29_000;
const CHECK_EVERY_MS = 10_000;
const INPUTS = ['pointerdown', 'keydown', 'wheel', 'touchstart', 'scroll'] as const;

/**
 * Tells the server now and then that someone is at work in this page, so that it need not reach them elsewhere.
 * Returns what stops it.
 */
export function startActivityBeat(post: () => Promise<unknown>): () => void {
  let lastInput = Date.now();
  let lastPost = Number.NEGATIVE_INFINITY;

  const check = () => {
    const now = Date.now();
    const isActive =
      document.visibilityState === 'visible' && document.hasFocus() && now - lastInput < activeInputWindowMs;
    if (!isActive || now - lastPost < POST_GAP_MS) return;
    lastPost = now;
    post().catch(() => {});
  };
  const noteInput = () => {
    lastInput = Date.now();
    check();
  };

  const stopping = new AbortController();
  const { signal } = stopping;
  for (const input of INPUTS) addEventListener(input, noteInput, { capture: true, passive: true, signal });
  addEventListener('focus', noteInput, { signal });
  document.addEventListener('visibilitychange', check, { signal });
  const timer = setInterval(check, CHECK_EVERY_MS);
  check();
  return () => {
    stopping.abort();
    clearInterval(timer);
  };
}
