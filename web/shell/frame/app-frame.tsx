import { useQuery } from '@tanstack/react-query';
import { useMe } from '#web/foundation/me.tsx';
import { chatSidebarQuery } from '#web/foundation/queries.ts';
import { translate } from '#web/foundation/words.ts';

export function AppFrame() {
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
