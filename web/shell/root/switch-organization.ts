import { useCallback, useEffect } from 'react';
import { useNavigate } from 'react-router';
import { callStore } from '#web/foundation/call-state.ts';
import {
  isAnythingOwnAtStake,
  isAnythingWaiting,
  leaveForGood,
} from '#web/foundation/device/ask-before-leaving.ts';
import { appHomeUrl } from '#web/foundation/host/crm-embed.ts';
import { askNavigate } from '#web/foundation/host.ts';
import { useMe } from '#web/foundation/me.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { mayLeave } from './may-leave.ts';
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

/** Follows a change of organization that was made outside of the screens. */
export function useOrgSwitchedListener(): void {
  const startAfresh = useStartAfresh();
  const toast = useToast();
  useEffect(() => {
    const follow = async (path: string | undefined) => {
      try {
        await startAfresh();
        // Not before: its place in the history belongs to the organization that is active then.
        if (path) askNavigate(path);
      } catch (error) {
        const onClick = () => void follow(path);
        toast(errorText(error), 'error', { label: translate('Try again'), onClick });
      }
    };
    const hear = (event: Event) =>
      void follow(event instanceof CustomEvent ? (event.detail as { path?: string }).path : undefined);
    window.addEventListener('varno:org-switched', hear);
    return () => window.removeEventListener('varno:org-switched', hear);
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

/** A call lives in its page, and so does what waits there for another organization. */
export const hasToStay = (): boolean =>
  callStore.get().phase !== 'idle' || callStore.get().parked !== null || isAnythingWaiting();
