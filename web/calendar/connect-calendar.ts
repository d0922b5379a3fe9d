import type { CalendarProvider } from '#shared/vocabulary/calendars.ts';
import { leaveFor } from '#web/foundation/host/crm-embed.ts';
import { nativeHost, varnoDesktop } from '#web/foundation/host.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { connectErrorText } from './connect-errors.ts';
import { finishConnect, startConnect } from './queries.ts';

/**
 * Asks for the person's calendar on the provider's page. A browser goes there and comes back to the page with the calendars
 * (`CalendarAnswer`); the apps wait for what their person says in a browser.
 */
export function useConnectCalendar() {
  const toast = useToast();
  return useAction(connectCalendar, (isConnected) => {
    if (isConnected) toast(translate('Calendar connected'));
  });
}

/** Whether it is connected by now. */
async function connectCalendar(provider: CalendarProvider): Promise<boolean> {
  const { url } = await startConnect(provider, varnoDesktop ? 'desktop' : undefined);
  const askElsewhere = varnoDesktop?.connectMailbox ?? nativeHost?.askConsent;
  if (!askElsewhere) {
    await leaveFor(url);
    return false;
  }
  const answer = await askElsewhere(url);
  if (!answer) return false;
  const finished = await finishConnect(answer);
  if ('connectError' in finished) {
    throw new UserError(connectErrorText(finished.connectError, finished.provider));
  }
  return true;
}
