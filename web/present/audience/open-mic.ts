/**
 * "Anyone can unmute and speak". What was pressed shows at once, and is put back when the server does not take it. Whoever
 * speaks is heard by everybody, so nobody is left in doubt: while it is not known what the server took, it is told again.
 */
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import { untilNextTry } from '#web/foundation/next-try.ts';
import type { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { openMicrophones } from '../queries.ts';

type OpenMicOptions = {
  /** The presentation's id, while it runs. */
  idOf: () => string | undefined;
  isOn: () => boolean;
  show: (isOn: boolean) => void;
  say: ReturnType<typeof useToast>;
  signal: AbortSignal;
};

const AGAIN_MS = 3000;

export function createOpenMic({ idOf, isOn, show, say, signal }: OpenMicOptions): (isOn: boolean) => void {
  let isTelling = false;
  /** What the server had last, as far as that is known. */
  let last = false;
  let isSure = true;

  async function tell(): Promise<void> {
    let hasComplained = false;
    for (let id = idOf(); id && !signal.aborted && (isOn() !== last || !isSure); id = idOf()) {
      const wanted = isOn();
      try {
        // One after the other, so that the last press counts.
        await openMicrophones(id, wanted);
        last = wanted;
        isSure = true;
      } catch (error) {
        const isRefused = wasRefused(error);
        if (!hasComplained) {
          const isWritten = error instanceof ApiError;
          say(isWritten ? error.message : translate('That could not be changed. Try again.'), 'error');
        }
        hasComplained = true;
        if (isRefused && wanted === last) return;
        if (isOn() !== last) show(last);
        isSure &&= isRefused;
        if (!isSure) await untilNextTry(0, { firstMs: AGAIN_MS, signal });
      }
    }
  }

  return (wanted) => {
    if (!isTelling && isSure) last = isOn();
    show(wanted);
    if (isTelling) return;
    isTelling = true;
    void tell().finally(() => {
      isTelling = false;
    });
  };
}
