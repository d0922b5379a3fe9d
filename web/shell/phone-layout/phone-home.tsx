/*
 * Builds the phone's start page: a jump button, cards with counts, and the conversation list
 * below. The sidebar query feeds three things at once: the Activity card, the list, and the early
 * loading of unread conversations. Ticket counts come from a query of their own, so a card can
 * fill in before or after the list. Guests get a note in place of the cards, and neither the speed
 * dial nor the corner launcher.
 */
import { CornerDownRight, type LucideIcon } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import { Link } from 'react-router';
import type { ChatSidebar } from '#shared/records/chat.ts';
import { usePrefetchMessages } from '#web/chat/data/prefetch.ts';
import { SpeedDial } from '#web/chat/sidebar/speed-dial.tsx';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest, useMe } from '#web/foundation/me.tsx';
import { placeIcons } from '#web/foundation/place-icons.ts';
import { useTicketCounts } from '#web/foundation/queries.ts';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { CornerLauncher } from '../frame/corner-launcher.tsx';
import { openJumpPalette } from '../frame/jump.tsx';
import { ReplaceRedirect } from '../replace-redirect.tsx';
import { PhoneConversations } from './phone-conversations.tsx';
import style from './phone-layout.module.css';

/**
 * The layout is checked out here so that in a wide window PhoneHome is not mounted, and its title
 * and prefetching do not run.
 */
export function PhoneHomeRoute() {
  return usePhoneLayout() ? <PhoneHome /> : <ReplaceRedirect to="/app" />;
}

/** The places to go, and the conversations. */
export function PhoneHome() {
  useDocumentTitle(translate('Home'));
  // Data may be undefined at first, and the hooks and cards below accept that. Once there is data
  // the list is shown even if a later load fails; the error notice appears only without data, and
  // the skeleton only with neither.
  const side = useChatSidebar();
  usePrefetchUnread(side.data);
  const isMember = !useIsGuest();
  return (
    <div className={style.page}>
      <h1 tabIndex={-1} className={text.hidden}>
        {translate('Home')}
      </h1>
      <button type="button" className={style.jump} onClick={openJumpPalette}>
        <CornerDownRight />
        {translate('Jump to or search…')}
      </button>
      {isMember && <SpeedDial />}
      {isMember ? <Cards news={side.data?.myWork.notifications} /> : <GuestNote />}
      {side.data && <PhoneConversations side={side.data} />}
      {!side.data && (side.error ? <ErrorNotice error={side.error} /> : <SkeletonRows />)}
      {isMember && <CornerLauncher variant="fab" />}
    </div>
  );
}

function GuestNote() {
  // The question mark fills the sentence when no organization is set.
  const name = useMe().me.organization?.name ?? '?';
  return (
    <p className={text.soft}>
      {translate('You are a guest of {name}: you see the channels they invite you to.', { name })}
    </p>
  );
}

/** A line of its height. */
const UNKNOWN = '\u00a0';

/** Says that nothing is new or waits only once that is known. */
function Cards({ news }: { news: number | undefined }) {
  const { data } = useTicketCounts();
  // Stays undefined until the counts arrive, which keeps "not known yet" apart from 0. Undefined
  // draws a blank line, 0 says nothing is waiting, and 3 says that 3 need a reply. The news prop
  // follows the same three cases.
  const waiting = data && (data.chosen ?? data.mine);
  return (
    <nav className={style.cards} aria-label={translate('Main')}>
      <Card to="/app/activity" Icon={placeIcons.notifications} name={translate('Activity')}>
        {news === undefined
          ? UNKNOWN
          : news > 0
            ? translate('{n} new', { n: news })
            : translate('Nothing new')}
      </Card>
      <Card to="/app/inbox" Icon={placeIcons.inbox} name={translate('Inbox')}>
        {waiting === undefined
          ? UNKNOWN
          : waiting > 0
            ? translate('{n} need your reply', { n: waiting })
            : translate('Nothing waiting on you')}
      </Card>
      <Card to="/app/search" Icon={placeIcons.search} name={translate('Search')}>
        {translate('Tickets and chat')}
      </Card>
    </nav>
  );
}

type CardProps = { to: string; Icon: LucideIcon; name: string; children: ReactNode };

/**
 * The children are the small line under the name; a blank one still takes up its height, so the
 * card does not jump when the number arrives.
 */
function Card({ to, Icon, name, children }: CardProps) {
  return (
    <Link to={to} className={classes(panel.panel, style.card)}>
      <Icon />
      <b>{name}</b>
      <small>{children}</small>
    </Link>
  );
}

/**
 * Caps how many conversations are loaded ahead, however many are unread.
 */
const MOST_PREFETCHED = 6;

/** What is unread will be opened next: it is there at once. */
function usePrefetchUnread(side: ChatSidebar | undefined): void {
  const prefetch = usePrefetchMessages();
  // Direct messages come first, so with 4 unread there and 5 unread channels, the 4 and the first
  // 2 channels are loaded.
  const unread = [...(side?.direct ?? []), ...(side?.channels ?? [])].filter(({ unread }) => unread > 0);
  // Joined into one string so that the effect compares by value. An array would be new on each
  // render and would start the prefetching again each time.
  const ids = unread
    .slice(0, MOST_PREFETCHED)
    .map(({ id }) => id)
    .join();
  useEffect(() => {
    // With nothing unread, splitting the empty string still gives one empty entry, which the check
    // skips.
    for (const id of ids.split(',')) if (id) prefetch(id);
  }, [ids, prefetch]);
}
