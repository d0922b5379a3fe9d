import { useId } from 'react';
import { useIsGuest } from '#web/foundation/me.tsx';
import { SidebarLink } from '#web/foundation/ui/sidebar-link.tsx';
import { translate } from '#web/foundation/words.ts';
import { memberSettings, personalSettings } from '../settings-pages.ts';
import { WhereListed } from '../where-listed.tsx';
import style from './sidebar.module.css';

export function SettingsLinks() {
  const heading = useId();
  const pages = useIsGuest() ? personalSettings : [...memberSettings, ...personalSettings];
  return (
    <nav aria-labelledby={heading}>
      <h2 id={heading} className={style.head}>
        {translate('Settings')}
      </h2>
      <ul className={style.list}>
        {pages.map((page) => (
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
