/*
 * Draws the phone's main navigation from two shared queries, the chat sidebar and the ticket
 * counts. Numbers are worked out afresh on render and handed to a small badge component that draws
 * nothing for zero. While a query has no data its numbers fall back to 0, so the bar appears at
 * once and gains its markers later. Guests get Home and You; Inbox and Activity are for members.
 */
import { Bell, CircleUserRound, House, Inbox } from 'lucide-react';
import type { ReactNode } from 'react';
import { NavLink } from 'react-router';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { countText } from '#web/foundation/format.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest } from '#web/foundation/me.tsx';
import { useTicketCounts } from '#web/foundation/queries.ts';
import { translate } from '#web/foundation/words.ts';
import style from './phone-bottom-bar.module.css';

export function PhoneBottomBar() {
  const side = useChatSidebar().data;
  const counts = useTicketCounts().data;
  const isMember = !useIsGuest();
  // A chosen count of 0 stands, because ?? passes over null and undefined alone. With chosen 0 and
  // mine 5 there is no badge; without chosen it shows 5.
  const inbox = counts?.chosen ?? counts?.mine ?? 0;
  const news = side?.myWork.notifications ?? 0;
  // A muted channel with 4 unread leaves the dot off; one unread message in an unmuted
  // conversation lights it.
  const hasUnread = [...(side?.channels ?? []), ...(side?.direct ?? [])].some(
    ({ unread, notify }) => unread > 0 && notify !== 'muted',
  );
  return (
    <nav className={style.bar} aria-label={translate('Main (mobile)')}>
      <NavLink to="/app/home">
        <House />
        {translate('Home')}
        {hasUnread && <i className={controls.unread} />}
      </NavLink>
      {isMember && (
        <NavLink to="/app/inbox">
          <Inbox />
          {translate('Inbox')}
          <Count count={inbox}>{translate(', {n} need your reply', { n: inbox })}</Count>
        </NavLink>
      )}
      {isMember && (
        <NavLink to="/app/activity">
          <Bell />
          {translate('Activity')}
          <Count count={news}>{translate(', {n} new', { n: news })}</Count>
        </NavLink>
      )}
      <NavLink to="/app/you">
        <CircleUserRound />
        {translate('You')}
      </NavLink>
    </nav>
  );
}

/** The number, and the words for those who hear the page. */
function Count({ count, children }: { count: number; children: ReactNode }) {
  // Also drops the hidden words, so the link is not read out as "Inbox, 0 need your reply".
  if (count === 0) return null;
  // The visible number is hidden from screen readers because the sentence beside it already says
  // it.
  return (
    <>
      <span className={controls.count} aria-hidden="true">
        {countText(count)}
      </span>
      <span className={text.hidden}>{children}</span>
    </>
  );
}
