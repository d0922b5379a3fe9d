import { useEffect } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { appHomeUrl } from '#web/foundation/host/crm-embed.ts';
import { useMe } from '#web/foundation/me.tsx';
import { whenIdle } from '#web/foundation/when-idle.ts';

/** Which organization an entry of the browser's history was shown in. */
export const shownIn = (): unknown => (history.state as { varnoOrg?: unknown } | null)?.varnoOrg;

/** Back and forward never lead into pages of an organization that the person has left for another one. */
export function useOrgHistoryGuard(): void {
  const location = useLocation();
  const navigate = useNavigate();
  const organizationId = useMe().me.organization?.id;

  useEffect(() => {
    if (!organizationId) return undefined;
    const before = shownIn();
    if (before === organizationId) return undefined;
    if (typeof before === 'string') {
      void navigate('/app', { replace: true });
      return undefined;
    }
    return whenIdle(() =>
      history.replaceState({ ...(history.state as object | null), varnoOrg: organizationId }, ''),
    );
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- each place has an entry of its own
  }, [location, organizationId, navigate]);

  useEffect(() => {
    // The browser may bring back the whole page as it was.
    const check = ({ persisted }: PageTransitionEvent) => {
      const before = shownIn();
      if (persisted && typeof before === 'string' && before !== organizationId) {
        window.location.replace(appHomeUrl());
      }
    };
    addEventListener('pageshow', check);
    return () => removeEventListener('pageshow', check);
  }, [organizationId]);
}
