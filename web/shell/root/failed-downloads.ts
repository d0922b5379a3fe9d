import { useEffect } from 'react';
import { varnoDesktop } from '#web/foundation/host.ts';
import { isLookedAt, whenLookedAt } from '#web/foundation/looking.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';

/** Tells of downloads that the desktop app could not finish, once somebody looks: large ones take their time. */
export function useTellFailedDownloads(): void {
  const toast = useToast();
  useEffect(() => {
    // Older apps do not tell.
    varnoDesktop?.onDownloadFailed?.((name) => {
      const tell = () => toast(translate('“{name}” could not be downloaded. Try again.', { name }), 'error');
      const stopWaiting = whenLookedAt(() => {
        stopWaiting();
        tell();
      });
      if (!isLookedAt()) return;
      stopWaiting();
      tell();
    });
  }, [toast]);
}
