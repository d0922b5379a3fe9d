/*
 * Draws the main navigation as one array of places, in the order in which they appear, followed by
 * the button that opens the jump palette. A place that is not for this person is `false` in the
 * array, and `PlaceLinks` drops it. Counts are passed as elements that read their own queries, so
 * a changed number redraws the badge without running `MainLinks` again.
 */
import { CornerDownRight } from 'lucide-react';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest } from '#web/foundation/me.tsx';
import { useTicketCounts, useVavadoSettings } from '#web/foundation/queries.ts';
import { hasBoards, hasRecess } from '#web/foundation/switched-off.ts';
import side from '#web/foundation/ui/sidebar-link.module.css';
import { Count } from '#web/foundation/ui/sidebar-link.tsx';
import { translate } from '#web/foundation/words.ts';
import { useSupportRepMe } from '#web/help/console/staff/queries.ts';
import { openJumpPalette } from '../frame/jump.tsx';
import { PlaceLinks } from './places.tsx';

/**
 * The inbox is also current on the paths of single tickets: `/app/tickets/12` begins with its
 * `around`, though not with `/app/inbox`.
 */
export function MainLinks() {
  // Undefined until the query has data, and handed on like that to `hasBoards` and `hasRecess`,
  // which must accept it.
  const settings = useVavadoSettings().data;
  const isMember = !useIsGuest();
  // Without an answer the link stays out. The fallback must be `false` itself: `PlaceLinks`
  // filters out only that value, so an undefined entry would get through and fail when it is
  // destructured.
  const isSupportStaff = useSupportRepMe().data?.staff ?? false;
  return (
    <nav aria-label={translate('Main')}>
      <PlaceLinks
        places={[
          isMember && {
            to: '/app',
            end: true,
            icon: 'work',
            name: translate('My work'),
            count: <NewsCount />,
          },
          isMember && {
            to: '/app/inbox',
            around: '/app/tickets/',
            icon: 'inbox',
            name: translate('Inbox'),
            count: <InboxCount />,
          },
          { to: '/app/search', icon: 'search', name: translate('Search') },
          isMember && { to: '/app/approvals', icon: 'approvals', name: translate('Approvals') },
          isMember && hasBoards(settings) && { to: '/app/lumra', icon: 'lumra', name: translate('Lumra') },
          isMember && hasRecess(settings) && { to: '/app/recess', icon: 'recess', name: translate('Recess') },
          isSupportStaff && { to: '/app/support', icon: 'support', name: translate('Support') },
        ]}
      >
        <li>
          <button
            type="button"
            className={side.row}
            aria-keyshortcuts="Control+K Meta+K"
            onClick={openJumpPalette}
          >
            <CornerDownRight className="icon-flip" />
            <span className={text.clip}>{translate('Jump to…')}</span>
            <kbd aria-hidden="true">{translate('Ctrl K')}</kbd>
          </button>
        </li>
      </PlaceLinks>
    </nav>
  );
}

// The counts change all day; the links around them need no new drawing for it.

function NewsCount() {
  // Compared with 0 below because React would print a bare 0, whereas it draws nothing for
  // `false`.
  const news = useChatSidebar().data?.myWork.notifications ?? 0;
  return news > 0 && <Count label={translate('{n} new for you', { n: news })}>{news}</Count>;
}

function InboxCount() {
  const { data } = useTicketCounts();
  // `??` lets a chosen count of 0 stand: with `chosen` 0 and `mine` 5 there is no badge, and only
  // when `chosen` is null or undefined does 5 show.
  const waiting = data?.chosen ?? data?.mine ?? 0;
  return waiting > 0 && <Count label={translate('{n} need your reply', { n: waiting })}>{waiting}</Count>;
}
