/** Everything that one can play, as the dialog and the Recess page lay it out. */
import type { LucideIcon } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import type { RecessCategory } from './catalogue.ts';
import { RecessCategoryHead, RecessIcon } from './recess-icon.tsx';
import style from './tiles.module.css';

/**
 * `kinds` is left out because the caller turns them into tiles and hands those over as `children`.
 */
type CategoryTilesProps = { category: Omit<RecessCategory, 'kinds'>; children: ReactNode };

export function CategoryTiles({ category, children }: CategoryTilesProps) {
  // Several categories can stand on one page, and each needs an id of its own for its section to
  // be labelled by the right heading.
  const headingId = useId();
  return (
    <section aria-labelledby={headingId} className={style.category}>
      <RecessCategoryHead category={category} headingId={headingId} />
      <div className={style.tiles}>{children}</div>
    </section>
  );
}

/**
 * A button's own `name` is the one it has in a form. It is taken out here because `name` means the
 * visible title.
 */
type TileProps = Omit<ComponentProps<'button'>, 'name'> & {
  Icon: LucideIcon;
  tone: RecessCategory['id'];
  name: string;
  /** A second line. */
  about: string;
};

/**
 * `type` comes after the spread, so no caller can turn a tile into a submit button. Handlers,
 * `disabled` and `className` pass through.
 */
export const Tile = ({ Icon, tone, name, about, ...button }: TileProps) => (
  <button {...button} type="button">
    <RecessIcon Icon={Icon} tone={tone} size="sm" />
    <span>
      <b>{name}</b>
      <small>{about}</small>
    </span>
  </button>
);
