import { useEffect } from 'react';
import { useMe } from '#web/foundation/me.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { keptMessages } from './kept-messages.ts';

/** Goes on with what the person's earlier pages could not send, whatever they open now. */
export function UnsentMessages() {
  const writerId = useMe().me.membership?.id ?? '';
  const toast = useToast();
  useEffect(() => {
    if (keptMessages(writerId).length === 0) return;
    // The conversation itself brings them back too.
    import('./sending.ts').then(
      ({ restoreMessages }) => restoreMessages(writerId, toast),
      () => {},
    );
  }, [writerId, toast]);
  return null;
}
