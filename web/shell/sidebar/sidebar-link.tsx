import type { ComponentProps, ReactNode } from 'react';
import { NavLink } from 'react-router';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { placeIcons } from '../place-icons.ts';
import style from './sidebar.module.css';

type SidebarLinkProps = Omit<ComponentProps<typeof NavLink>, 'children' | 'className'> & {
  icon: ReactNode;
  name: string;
  className?: string;
  /** What stands behind the name. */
  children?: ReactNode;
};

export function SidebarLink({ icon, name, className, children, ...link }: SidebarLinkProps) {
  return (
    <NavLink {...link} className={classes(style.row, className)}>
      {icon}
      <span dir="auto" className={text.clip} title={name}>
        {name}
      </span>
      {children}
    </NavLink>
  );
}

export function Count({ label, children }: { label: string; children: ReactNode }) {
  return (
    <span role="img" aria-label={label} className={style.count}>
      {children}
    </span>
  );
}

export type Place = {
  to: string;
  icon: keyof typeof placeIcons;
  name: string;
  /** Current on its own path only, not on those below it. */
  end?: boolean;
  count?: ReactNode;
};

/** Places of the app, each where it is shown to this person. */
export function PlaceLinks({ places, children }: { places: (Place | false)[]; children?: ReactNode }) {
  return (
    <ul className={style.list}>
      {places
        .filter((place) => place !== false)
        .map(({ to, icon, name, end = false, count }) => {
          const Icon = placeIcons[icon];
          return (
            <li key={to}>
              <SidebarLink {...{ to, name, end }} icon={<Icon />}>
                {count}
              </SidebarLink>
            </li>
          );
        })}
      {children}
    </ul>
  );
}
