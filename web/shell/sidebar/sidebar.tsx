import { Link } from 'react-router';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { translate } from '#web/foundation/words.ts';

/** What stands in the frame's sidebar, which gives it its place, ground and width. */
export function Sidebar() {
  const side = useChatSidebar().data;
  return (
    <nav>
      <Link to="/app/inbox">{translate('Inbox')}</Link>
      <ul>
        {side?.channels.map(({ id, title, unread }) => (
          <li key={id}>
            <Link to={`/app/chat/${id}`}>
              #{title} {unread > 0 && translate('{n} unread', { n: unread })}
            </Link>
          </li>
        ))}
      </ul>
    </nav>
  );
}
