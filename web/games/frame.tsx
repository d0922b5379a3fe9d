import { useEffect } from 'react';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';

/** Wherever people are by then: most play with their partner, and do not see the break's own message. */
export function BreakReminder() {
  const toast = useToast();
  useEffect(
    () =>
      onLiveEvent(({ type }) => {
        if (type === 'break_over') toast(translate('Break over. Back to work.'));
      }),
    [toast],
  );
  return null;
}
