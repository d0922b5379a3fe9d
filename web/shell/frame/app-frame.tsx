import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useMe } from '#web/foundation/me.tsx';
import { chatSidebarQuery } from '#web/foundation/queries.ts';
import { translate } from '#web/foundation/words.ts';

export function AppFrame() {
  const { me } = useMe();
  const queries = useQueryClient();
  const sidebar = useQuery(chatSidebarQuery);
  useEffect(() => {
    const stream = new EventSource('/api/v1/events');
    stream.addEventListener('varno', () => void queries.invalidateQueries({ queryKey: ['varno'] }));
    return () => stream.close();
  }, [queries]);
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
