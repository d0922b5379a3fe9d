/** Looks now and then for as long as something is so. What it returns follows each change; no timer is left afterwards. */
export function lookWhile(isSo: () => boolean, everyMs: number, look: () => void): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  return () => {
    if (isSo()) {
      timer ??= setInterval(look, everyMs);
      return;
    }
    clearInterval(timer);
    timer = undefined;
  };
}
