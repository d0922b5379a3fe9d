import type { ComponentProps, MouseEvent, ReactNode } from 'react';
import { Link, NavLink } from 'react-router';
import { askNavigate } from '../host.ts';
import { classes } from '../look/classes.ts';
import text from '../look/text.module.css';
import style from './sidebar-link.module.css';

type SidebarLinkProps = Omit<ComponentProps<typeof NavLink>, 'children' | 'className' | 'style' | 'to'> & {
  to: string;
  icon: ReactNode;
  name: string;
  className?: string;
  /** The page belongs to this place, though its path does not begin with it. */
  isAround?: boolean;
  /** Where there may be hundreds of links: whoever knows this spares each of them following the router. */
  isCurrent?: boolean;
  /** What stands behind the name. */
  children?: ReactNode;
};

export function SidebarLink({
  icon,
  name,
  className,
  isAround = false,
  isCurrent,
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
  if (isCurrent !== undefined) {
    const { to, ...attributes } = link;
    return (
      <a
        {...attributes}
        href={to}
        className={look}
        aria-current={isCurrent ? 'page' : undefined}
        onClick={(event) => openHere(event, to)}
      >
        {content}
      </a>
    );
  }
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

/** Unless the person wants it in another window. */
function openHere(event: MouseEvent, path: string): void {
  if (event.metaKey || event.ctrlKey || event.shiftKey || event.altKey) return;
  event.preventDefault();
  askNavigate(path);
}

export function Count({ label, children }: { label: string; children: ReactNode }) {
  return (
    <span role="img" aria-label={label} className={style.count}>
      {children}
    </span>
  );
}
