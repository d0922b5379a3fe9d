/*
 * Draws the bar above the screens: two links to the You screen on phones, the jump button and
 * sometimes the theme toggle in the glass themes, and nothing otherwise. Both phone links take
 * their target and click handling from `useYouToggle`, which remembers in the history state where
 * the person came from, so that a second press leads back there.
 */
import { ChevronDown, Search } from 'lucide-react';
import { type MouseEvent, useEffect, useState } from 'react';
import { Link, useLocation, useNavigate } from 'react-router';
import { isFirstEntry } from '#web/foundation/go-back.ts';
import { crmEmbed } from '#web/foundation/host/crm-embed.ts';
import { effectiveTheme, useAppearance } from '#web/foundation/look/appearance.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { translate } from '#web/foundation/words.ts';
import { useNewsElsewhere } from '../organizations.ts';
import { GlassThemeToggle } from './glass-theme-toggle.tsx';
import { openJumpPalette } from './jump.tsx';
import style from './top-bar.module.css';

/** Stands above the screens on phones and in the glass themes; elsewhere pages begin at the top. */
export function TopBar() {
  const isNarrow = usePhoneLayout();
  const isGlass = effectiveTheme(useAppearance()).startsWith('glass');
  const isScrolled = useScrolled();
  // Stands below the hooks, which React needs to be called in the same order on every render, also
  // when nothing is drawn.
  if (!isNarrow && !isGlass) return null;
  return (
    <header className={classes('topbar', style.bar, isScrolled && style.scrolled)}>
      {isNarrow ? (
        <>
          <OrganizationButton />
          <YouButton />
        </>
      ) : (
        <>
          <JumpButton />
          {/* There the CRM's page chooses. */}
          {!crmEmbed.active && <GlassThemeToggle />}
        </>
      )}
    </header>
  );
}

/** Asks only when the page scrolls: with every other change, the browser would have to lay the page out at once. */
function useScrolled(): boolean {
  const [isScrolled, setScrolled] = useState(false);
  useEffect(() => {
    const follow = () => setScrolled(window.scrollY > 4);
    // The page may already be scrolled when the bar appears, and no scroll event would tell of
    // that.
    follow();
    window.addEventListener('scroll', follow, { passive: true });
    return () => window.removeEventListener('scroll', follow);
  }, []);
  return isScrolled;
}

function JumpButton() {
  return (
    <button
      type="button"
      className={style.jump}
      aria-keyshortcuts="Control+K Meta+K"
      onClick={openJumpPalette}
    >
      <Search />
      <span>{translate('Search or jump to…')}</span>
      <kbd aria-hidden="true">{translate('Ctrl K')}</kbd>
    </button>
  );
}

function OrganizationButton() {
  const { organization } = useMe().me;
  const hasNewsElsewhere = useNewsElsewhere();
  const name = organization?.name ?? '?';
  const label = translate('{name}. Organizations and settings', { name });
  return (
    <Link
      {...useYouToggle()}
      className={style.organization}
      aria-label={
        hasNewsElsewhere ? translate('{label}. New messages in another organization', { label }) : label
      }
    >
      <span className={style.marked}>
        <Avatar name={name} seed={organization?.id} size={34} square />
        {hasNewsElsewhere && <i className={controls.unread} />}
      </span>
      <span className={text.clip}>{name}</span>
      <ChevronDown />
    </Link>
  );
}

function YouButton() {
  const { user, membership } = useMe().me;
  return (
    <Link {...useYouToggle()} className={style.you} aria-label={translate('You: your account and settings')}>
      <PersonAvatar membershipId={membership?.id} name={user.displayName} size={34} />
    </Link>
  );
}

/** Links that open the You screen, and lead back from it to where the person was. */
function useYouToggle() {
  // The history state is typed as unknown inside because it may come from other links or from an
  // earlier visit. It is checked below before use.
  const { pathname, search, state } = useLocation() as {
    pathname: string;
    search: string;
    state: { from?: unknown } | null;
  };
  const navigate = useNavigate();
  // Matches with or without a slash at the end. Paths further down, such as `/app/you/x`, count as
  // elsewhere.
  if (!/^\/app\/you\/?$/.test(pathname)) {
    // The query goes along, so a search page comes back with its words: `/app/search` with
    // `?q=tea` is kept as `/app/search?q=tea`.
    return { to: '/app/you', state: { from: pathname + search }, 'aria-expanded': false };
  }
  // Anything but a string that begins with `/app` is dropped, and the link then leads to `/app`.
  const from = typeof state?.from === 'string' && state.from.startsWith('/app') ? state.from : null;
  return {
    to: from ?? '/app',
    'aria-expanded': true,
    onClick: (event: MouseEvent) => {
      const opensElsewhere = event.ctrlKey || event.metaKey || event.shiftKey || event.altKey;
      // Going back is right only if the entry before is known to be `from`. Otherwise, and for
      // clicks with a modifier key, which browsers may open in another tab or window, the link's
      // own target applies.
      if (!from || isFirstEntry() || opensElsewhere) return;
      // Without this, the link would add a new entry for `to` besides the step back.
      event.preventDefault();
      void navigate(-1);
    },
  };
}
