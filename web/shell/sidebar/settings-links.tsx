import { useDeferredValue, useId } from 'react';
import { useIsGuest } from '#web/foundation/me.tsx';
import { SidebarLink } from '#web/foundation/ui/sidebar-link.tsx';
import { translate } from '#web/foundation/words.ts';
import { memberSettings, personalSettings, type SettingsPage } from '../settings-pages.ts';
import { WhereListed } from '../where-listed.tsx';
import style from './sidebar.module.css';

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
              <SidebarLink to={`/app/${page.path}`} name={page.name()} icon={<page.Icon />} />
            </li>
          </WhereListed>
        ))}
      </ul>
    </nav>
  );
}
