import { useState } from 'react';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { failureText } from '../failure-text.ts';
import { isCancelled } from './save-all.ts';

/** Runs something with files, once at a time, and tells what went wrong. `failed`: when the error has no words. */
export function useBusy(
  /** Tells what it is doing, and may answer what the person should know in the end. */
  run: (tell: (progress: string) => void) => Promise<string | void>,
  failed: string,
): { /** Null: nothing runs. */ busy: string | null; start: () => void } {
  const toast = useToast();
  const [busy, setBusy] = useState<string | null>(null);
  async function start() {
    setBusy('');
    try {
      const done = await run(setBusy);
      if (done) toast(done);
    } catch (error) {
      if (!isCancelled(error)) toast(failureText(error, failed));
    } finally {
      setBusy(null);
    }
  }
  return { busy, start: () => void start() };
}
