/*
 * Draws the badge of a Recess category, and the heading that sets a badge beside the category's
 * title and blurb. The category's id picks the colour.
 */
import type { LucideIcon } from 'lucide-react';
import type { CSSProperties } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import type { RecessCategory } from './catalogue.ts';
import style from './recess-icon.module.css';

/**
 * `tone` ends up in the name of a CSS variable, `--games-` and then the id, so a new category
 * needs such a variable too.
 */
type RecessIconProps = { Icon: LucideIcon; tone: RecessCategory['id']; size?: 'sm' | 'md' };

/** A round badge in the tone of its category. */
export const RecessIcon = ({ Icon, tone, size = 'md' }: RecessIconProps) => (
  <span
    aria-hidden
    className={classes(style.icon, size === 'sm' && style.small)}
    style={{ '--tone': `var(--games-${tone})` } as CSSProperties}
  >
    <Icon />
  </span>
);

type RecessCategoryHeadProps = { category: Omit<RecessCategory, 'kinds'>; headingId: string };

/**
 * The caller makes `headingId`, so that an element around the header can name itself after the
 * `h3`.
 */
export const RecessCategoryHead = ({ category, headingId }: RecessCategoryHeadProps) => (
  <header className={style.head}>
    <RecessIcon Icon={category.Icon} tone={category.id} />
    <div>
      <h3 id={headingId}>{translate(category.title)}</h3>
      <p>{translate(category.blurb)}</p>
    </div>
  </header>
);
