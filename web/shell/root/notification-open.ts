import { useEffect, useEffectEvent } from 'react';
import { useNavigate } from 'react-router';
import { useMe } from '#web/foundation/me.tsx';
import { setNewsOpener } from '#web/foundation/openers.ts';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { activateOrganization } from './queries.ts';
import { isInCall, useSwitchOrganization } from './switch-organization.ts';

/** Opens what a notification told of, when the person clicked it and this page was there already. */
export function useNotificationOpen(): void {
  const navigate = useNavigate();
  const switchOrganization = useSwitchOrganization();
  const active = useMe().me.organization?.id;
  const tellFailure = useFailureToast();

  const open = useEffectEvent(async (path: string, organizationId: unknown) => {
    const isId = typeof organizationId === 'string' && /^[\da-f-]{36}$/i.test(organizationId);
    if (!isId || organizationId === active) {
      await navigate(path);
    } else if (isInCall()) {
      // The call lives in this page. When the organization stays, so does the page.
      await switchOrganization(organizationId);
      await navigate(path);
    } else {
      await activateOrganization(organizationId).then(
        () => location.replace(path),
        () => navigate('/app'),
      );
    }
  });

  useEffect(() => {
    const worker = 'serviceWorker' in navigator ? navigator.serviceWorker : undefined;
    const hear = ({ data }: MessageEvent<unknown>) => {
      const { type, url, orgId } = (data ?? {}) as Partial<Record<'type' | 'url' | 'orgId', unknown>>;
      if (type !== 'varno:notification-open' || typeof url !== 'string' || !url.startsWith('/app')) return;
      open(url, orgId).catch(tellFailure);
    };
    worker?.addEventListener('message', hear);
    worker?.startMessages();
    // The desktop app shows notifications by itself.
    const forget = setNewsOpener(
      (path, organizationId) => void open(path, organizationId).catch(tellFailure),
    );
    return () => {
      worker?.removeEventListener('message', hear);
      forget();
    };
  }, [tellFailure]);
}
