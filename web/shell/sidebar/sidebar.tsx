import { useQuery } from '@tanstack/react-query';
import { chatSidebarQuery } from '#web/foundation/queries.ts';
import { translate } from '#web/foundation/words.ts';

/** What stands in the frame's sidebar, which gives it its place, ground and width. */
export function Sidebar() {
  const sidebar = useQuery(chatSidebarQuery);
  return (
    <ul>
      {sidebar.data?.channels.map(({ id, title, unread }) => (
        <li key={id}>
          #{title} {unread > 0 && translate('{n} unread', { n: unread })}
        </li>
      ))}
    </ul>
  );
}
