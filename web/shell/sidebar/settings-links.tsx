/*
 * Draws the Settings navigation: a guest gets the personal pages, and everybody else the member
 * pages followed by the personal ones. The chosen list goes through a deferred value that starts
 * empty, so the first render has the heading alone and a later one brings the links.
 */
import { useDeferredValue, useId } from 'react';
import { useIsGuest } from '#web/foundation/me.tsx';
import { SidebarLink } from '#web/foundation/ui/sidebar-link.tsx';
import { translate } from '#web/foundation/words.ts';
import { memberSettings, personalSettings, type SettingsPage } from '../settings-pages.ts';
import { WhereListed } from '../where-listed.tsx';
import { useIsWithin } from './current-path.ts';
import style from './sidebar.module.css';

/**
 * Put together once, outside the component: a list spread anew in each render would be a new value
 * for `useDeferredValue` and set off another deferred render every time.
 */
const allSettings: readonly SettingsPage[] = [...memberSettings, ...personalSettings];
const NO_PAGES: readonly SettingsPage[] = [];

export function SettingsLinks() {
  const heading = useId();
  const pages = useIsGuest() ? personalSettings : allSettings;
  // Far down in the sidebar: the rest of the page comes first.
  const shown = useDeferredValue(pages, NO_PAGES);
  return (
    <nav aria-labelledby={heading}>
      <h2 id={heading} className={style.head}>
        {translate('Settings')}
      </h2>
      <ul className={style.list}>
        {shown.map((page) => (
          <WhereListed key={page.path} page={page}>
            <li>
              <SettingsLink {...page} />
            </li>
          </WhereListed>
        ))}
      </ul>
    </nav>
  );
}

function SettingsLink({ path, name, Icon }: SettingsPage) {
  // One string serves as target and as test for the current page: the path `profile` gives
  // `/app/profile` for both.
  const to = `/app/${path}`;
  return <SidebarLink to={to} isCurrent={useIsWithin(to)} name={name()} icon={<Icon />} />;
}
