import type { ReactNode, Ref } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import { withDots } from '#web/foundation/words.ts';
import style from './team-page.module.css';

type PersonRowProps = {
  ref?: Ref<HTMLLIElement>;
  avatar: ReactNode;
  name: string;
  badges?: ReactNode;
  facts: readonly string[];
  /** What else stands below the name. */
  more?: ReactNode;
  /** Its buttons need the whole width of a phone. */
  hasSeveral?: boolean;
  /** What can be done about them. */
  children: ReactNode;
};

/** Somebody in one of the page's lists. */
export const PersonRow = ({
  ref,
  avatar,
  name,
  badges,
  facts,
  more,
  hasSeveral,
  children,
}: PersonRowProps) => (
  <li ref={ref}>
    {avatar}
    <div className={style.body}>
      <div className={style.who}>
        <b dir="auto">{name}</b> {badges}
        <small>{withDots(facts)}</small>
        {more}
      </div>
      <div className={classes(style.actions, hasSeveral && style.several)}>{children}</div>
    </div>
  </li>
);
