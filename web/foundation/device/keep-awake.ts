/** Keeps the screen on, where the browser can. Returns what lets it go dark again. */
export function keepAwake(): () => void {
  let isWanted = true;
  let lock: WakeLockSentinel | null = null;
  const ask = async () => {
    if (!isWanted || document.hidden || (lock && !lock.released)) return;
    // Not in every browser.
    lock = (await (navigator as Partial<Navigator>).wakeLock?.request('screen').catch(() => null)) ?? null;
    if (!isWanted) void lock?.release();
  };
  const askAgain = () => void ask();
  askAgain();
  // It is taken away whenever the page is out of sight.
  document.addEventListener('visibilitychange', askAgain);
  return () => {
    isWanted = false;
    document.removeEventListener('visibilitychange', askAgain);
    void lock?.release().catch(() => {});
  };
}
