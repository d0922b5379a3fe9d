/** Between a failure and the next try. After the last one it waits until somebody asks again. */
const WAITS_MS = [5000, 30_000, 120_000];

/**
 * Runs a task whenever it is asked for, one run at a time, and again by itself when it fails (or answers false). Whoever asks
 * during a run gets one more right after it.
 */
export function retrying(task: () => Promise<boolean>): () => void {
  let isRunning = false;
  let isAskedAgain = false;
  let failures = 0;
  let next: ReturnType<typeof setTimeout> | undefined;

  async function run(): Promise<void> {
    clearTimeout(next);
    isAskedAgain = isRunning;
    if (isRunning) return;
    isRunning = true;
    const isDone = await task().catch(() => false);
    isRunning = false;
    if (isDone) failures = 0;
    if (isAskedAgain) void run();
    else if (!isDone && failures < WAITS_MS.length) {
      next = setTimeout(() => void run(), WAITS_MS[failures]);
      failures += 1;
    }
  }
  return () => void run();
}
