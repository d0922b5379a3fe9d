import type { ComponentProps, ReactNode } from 'react';
import { Link, NavLink, useLocation } from 'react-router';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { placeIcons } from '../place-icons.ts';
import style from './sidebar.module.css';

type SidebarLinkProps = Omit<ComponentProps<typeof NavLink>, 'children' | 'className' | 'style'> & {
  icon: ReactNode;
  name: string;
  className?: string;
  /** The page belongs to this place, though its path does not begin with it. */
  isAround?: boolean;
  /** What stands behind the name. */
  children?: ReactNode;
};

export function SidebarLink({
  icon,
  name,
  className,
  isAround = false,
  end,
  children,
  ...link
}: SidebarLinkProps) {
  const look = classes(style.row, className);
  const content = (
    <>
      {icon}
      <span dir="auto" className={text.clip} title={name}>
        {name}
      </span>
      {children}
    </>
  );
  return isAround ? (
    <Link {...link} className={look} aria-current="true">
      {content}
    </Link>
  ) : (
    <NavLink {...link} end={end} className={look}>
      {content}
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
  /** The beginning of another path that belongs to it. */
  around?: string;
  count?: ReactNode;
};

/** Places of the app, each where it is shown to this person. */
export function PlaceLinks({ places, children }: { places: (Place | false)[]; children?: ReactNode }) {
  const { pathname } = useLocation();
  return (
    <ul className={style.list}>
      {places
        .filter((place) => place !== false)
        .map(({ to, icon, name, end = false, around, count }) => {
          const Icon = placeIcons[icon];
          const isAround = around !== undefined && pathname.startsWith(around);
          return (
            <li key={to}>
              <SidebarLink {...{ to, name, end, isAround }} icon={<Icon />}>
                {count}
              </SidebarLink>
            </li>
          );
        })}
      {children}
    </ul>
  );
}
