/*
 * Stacks the sidebar in three parts: the product link and the organization on top, the navigations
 * in the middle, and the account at the foot. The parts fetch what they need themselves; the one
 * thing decided here is that a guest gets no speed dial.
 */
import { Link } from 'react-router';
import { SpeedDial } from '#web/chat/sidebar/speed-dial.tsx';
import { useIsGuest } from '#web/foundation/me.tsx';
import { Wordmark } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { AccountMenu } from './account-menu.tsx';
import { MainLinks } from './main-links.tsx';
import { OrganizationMenu } from './organization-menu.tsx';
import { SettingsLinks } from './settings-links.tsx';
import style from './sidebar.module.css';
import { TeamChat } from './team-chat.tsx';

/** What stands in the frame's sidebar, which gives it its place, ground and width. */
export function Sidebar() {
  const isGuest = useIsGuest();
  // `TeamChat` has to stay directly inside the scrolling part: `walkConversations` takes the
  // parent of its `nav` as the box to measure and to watch for changes of size.
  return (
    <>
      <div className={style.top}>
        <Link to="/app" aria-label={translate('Halvo Varno, My work')} className={style.product}>
          <Wordmark small />
        </Link>
        <OrganizationMenu />
      </div>
      <div className={style.scroll}>
        <MainLinks />
        {!isGuest && <SpeedDial compact />}
        <TeamChat />
        <SettingsLinks />
      </div>
      <div className={style.foot}>
        <AccountMenu />
      </div>
    </>
  );
}
