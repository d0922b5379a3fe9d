import { useEffect, useEffectEvent } from 'react';
import { useNavigate } from 'react-router';
import { askNavigate } from '#web/foundation/host.ts';
import { useMe } from '#web/foundation/me.tsx';
import { openNews, setNewsOpener } from '#web/foundation/openers.ts';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { beginThere, hasToStay, mayLeave } from './may-leave.ts';
import { activateOrganization } from './queries.ts';
import { useSwitchOrganization } from './switch-organization.ts';

/** From the page's beginning: the browser tells it once what somebody pressed. */
export function hearPressedNotifications(): void {
  const worker = 'serviceWorker' in navigator ? navigator.serviceWorker : undefined;
  worker?.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
    const { type, url, orgId } = (data ?? {}) as Partial<Record<'type' | 'url' | 'orgId', unknown>>;
    if (type !== 'varno:notification-open' || typeof url !== 'string' || !url.startsWith('/app')) return;
    const isId = typeof orgId === 'string' && /^[\da-f-]{36}$/i.test(orgId);
    if (isId) openNews(url, orgId);
    else askNavigate(url);
  });
  worker?.startMessages();
}

/** Opens what a notification told of, when the person clicked it and this page was there already. */
export function useNotificationOpen(): void {
  const switchOrganization = useSwitchOrganization();
  const navigate = useNavigate();
  const active = useMe().me.organization?.id;
  const tellFailure = useFailureToast();

  const open = useEffectEvent(async (path: string, organizationId: string) => {
    if (organizationId === active) askNavigate(path);
    else if (hasToStay()) {
      // When the organization stays, so does the page.
      if (await switchOrganization(organizationId)) await navigate(path);
    } else if (await mayLeave()) {
      await activateOrganization(organizationId).then(
        // A call may have begun meanwhile.
        () => beginThere(path),
        () => navigate('/app'),
      );
    }
  });

  useEffect(
    () => setNewsOpener((path, organizationId) => void open(path, organizationId).catch(tellFailure)),
    [tellFailure],
  );
}
