import { useCallback, useEffect } from 'react';
import { useNavigate } from 'react-router';
import { isAnythingOwnAtStake, leaveForGood } from '#web/foundation/device/ask-before-leaving.ts';
import { appHomeUrl } from '#web/foundation/host/crm-embed.ts';
import { useMe } from '#web/foundation/me.tsx';
import { setOrganizationOpener } from '#web/foundation/openers.ts';
import { errorText } from '#web/foundation/ui/errors.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { hasToStay, mayLeave } from './may-leave.ts';
import { activateOrganization } from './queries.ts';

/**
 * Changes the organization that the person works in, and answers whether they went. It fails when the server does not take
 * the change, and whoever asked for it tells the person.
 */
export function useSwitchOrganization(): (organizationId: string) => Promise<boolean> {
  const startAfresh = useStartAfresh();
  return useCallback(
    async (organizationId) => {
      if (!(await mayLeave(isAnythingOwnAtStake))) return false;
      await activateOrganization(organizationId);
      if (hasToStay()) await startAfresh();
      else leaveForGood(appHomeUrl());
      return true;
    },
    [startAfresh],
  );
}

/**
 * Follows a change of organization that was made outside of the screens, and goes back to the one that something belongs to which
 * somebody has pressed.
 */
export function useOrgSwitchedListener(): void {
  const startAfresh = useStartAfresh();
  const toast = useToast();
  useEffect(() => {
    const follow = async (goOn?: () => void, organizationId?: string) => {
      try {
        if (organizationId) await activateOrganization(organizationId);
        await startAfresh();
        // Not before: its place in the history belongs to the organization that is active then.
        goOn?.();
      } catch (error) {
        const onClick = () => void follow(goOn, organizationId);
        toast(errorText(error), 'error', { label: translate('Try again'), onClick, isOfPage: true });
      }
    };
    const hear = (event: Event) =>
      void follow(event instanceof CustomEvent ? (event.detail as { goOn: () => void }).goOn : undefined);
    window.addEventListener('varno:org-switched', hear);
    const forget = setOrganizationOpener((organizationId, then) => void follow(then, organizationId));
    return () => {
      window.removeEventListener('varno:org-switched', hear);
      forget();
    };
  }, [startAfresh, toast]);
}

/** The start page of the organization that is active now, without loading the page anew. */
function useStartAfresh(): () => Promise<void> {
  const { refresh } = useMe();
  const navigate = useNavigate();
  return useCallback(async () => {
    await navigate('/app', { replace: true });
    await refresh();
  }, [navigate, refresh]);
}
