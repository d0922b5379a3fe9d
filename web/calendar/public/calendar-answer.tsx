/*
 * Turns the query parameters left after a connection attempt into something to read. A success
 * becomes a toast and is wiped from the address at once, while a failure is drawn as an error
 * notice for as long as its parameter stays there.
 */
import { useEffect, useEffectEvent } from 'react';
import { useSearchParams } from 'react-router';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { connectErrorText } from '../connect-errors.ts';

/** What came of it, for whoever comes back from the provider's page. Stands on each of `CALENDAR_PAGES`. */
export function CalendarAnswer({ className }: { className?: string | undefined }) {
  const [address, setAddress] = useSearchParams();
  const toast = useToast();
  const isBack = address.get('calendar') === 'connected';
  const welcome = useEffectEvent(() => {
    toast(translate('Calendar connected'));
    // Replacing the history entry keeps a reload or the Back button from bringing the toast up
    // again.
    setAddress({}, { replace: true });
  });
  useEffect(() => {
    if (isBack) welcome();
  }, [isBack]);
  const problem = address.get('calendar_error');
  return (
    problem && (
      <div className={className}>
        <Notice kind="error">{connectErrorText(problem, address.get('calendar_provider'))}</Notice>
      </div>
    )
  );
}
