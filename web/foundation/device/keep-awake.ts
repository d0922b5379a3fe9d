/** Keeps the screen from going dark, where the browser can. Answers what lets it again. */
export function keepAwake(): () => void {
  let isWanted = true;
  let lock: WakeLockSentinel | null = null;
  const hasLock = () => lock !== null && !lock.released;
  // The browser takes the lock away while nobody sees the page.
  const ask = async () => {
    if (document.hidden || hasLock()) return;
    const given = await (navigator as Partial<Navigator>).wakeLock?.request('screen').catch(() => null);
    if (!given) return;
    if (isWanted && !hasLock()) lock = given;
    else await given.release();
  };
  const askAgain = () => void ask().catch(() => {});
  askAgain();
  document.addEventListener('visibilitychange', askAgain);
  return () => {
    isWanted = false;
    document.removeEventListener('visibilitychange', askAgain);
    void lock?.release().catch(() => {});
  };
}
