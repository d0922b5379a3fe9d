import type { ComponentProps, ReactNode } from 'react';
import { Link, NavLink } from 'react-router';
import { classes } from '../look/classes.ts';
import text from '../look/text.module.css';
import style from './sidebar-link.module.css';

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
