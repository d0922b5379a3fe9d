import { useQuery } from '@tanstack/react-query';
import { useCallback, useEffect, useState } from 'react';
import type { Me } from '#shared/records/me.ts';
import { ApiError, apiRequest, signInRedirect } from '#web/foundation/api.ts';
import { LiveEventsProvider } from '#web/foundation/live/live-events-provider.tsx';
import { MeProvider, useMe } from '#web/foundation/me.tsx';
import { chatSidebarQuery } from '#web/foundation/queries.ts';
import { translate } from '#web/foundation/words.ts';

type SignedIn = { state: 'loading' } | { state: 'in'; me: Me } | { state: 'out' };

export function AppRoot() {
  const [signedIn, setSignedIn] = useState<SignedIn>({ state: 'loading' });
  const refresh = useCallback(async () => {
    try {
      setSignedIn({ state: 'in', me: await apiRequest<Me>('GET', '/me') });
    } catch (error) {
      if (!(error instanceof ApiError && error.status === 401)) throw error;
      setSignedIn({ state: 'out' });
    }
  }, []);
  useEffect(() => void refresh(), [refresh]);
  useEffect(() => {
    if (signedIn.state === 'out') signInRedirect();
  }, [signedIn.state]);

  if (signedIn.state === 'loading') return null;
  if (signedIn.state === 'out') return <p role="status">{translate('Taking you to Halvo Account…')}</p>;
  return (
    <MeProvider me={signedIn.me} refresh={refresh}>
      <LiveEventsProvider>
        <Conversations />
      </LiveEventsProvider>
    </MeProvider>
  );
}

function Conversations() {
  const { me } = useMe();
  const sidebar = useQuery(chatSidebarQuery);
  return (
    <main>
      <h1>{me.organization?.name}</h1>
      <ul>
        {sidebar.data?.channels.map(({ id, title, unread }) => (
          <li key={id}>
            #{title} {unread > 0 && translate('{n} unread', { n: unread })}
          </li>
        ))}
      </ul>
    </main>
  );
}
