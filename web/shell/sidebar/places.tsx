import type { ReactNode } from 'react';
import { useLocation } from 'react-router';
import { placeIcons } from '#web/foundation/place-icons.ts';
import { SidebarLink } from '#web/foundation/ui/sidebar-link.tsx';
import { useWayToInbox } from '#web/tickets/public/way-to-inbox.ts';
import style from './sidebar.module.css';

type SidebarPlace = {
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
export function PlaceLinks({ places, children }: { places: (SidebarPlace | false)[]; children?: ReactNode }) {
  const { pathname } = useLocation();
  const wayToInbox = useWayToInbox();
  return (
    <ul className={style.list}>
      {places
        .filter((place) => place !== false)
        .map(({ to, icon, name, end = false, around, count }) => {
          const Icon = placeIcons[icon];
          const isAround = around !== undefined && pathname.startsWith(around);
          return (
            <li key={to}>
              <SidebarLink
                {...{ to, name, end, isAround }}
                {...(to === '/app/inbox' && isAround && wayToInbox)}
                icon={<Icon />}
              >
                {count}
              </SidebarLink>
            </li>
          );
        })}
      {children}
    </ul>
  );
}
