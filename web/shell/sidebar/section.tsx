import { ChevronDown } from 'lucide-react';
import { Children, type CSSProperties, type ReactNode } from 'react';
import { partsOf } from '#shared/parts-of.ts';
import text from '#web/foundation/look/text.module.css';
import style from './sidebar.module.css';

export type Folding = { isFolded: boolean; onToggle: () => void };

type SectionProps = {
  title: string;
  /** Sections without it are always open. */
  folding?: Folding;
  tools?: ReactNode;
  /** List items. */
  children: ReactNode;
};

/** Of longer lists the browser spares the stretches that are out of sight: each letter typed anywhere is drawn sooner. */
const STRETCH = 10;

/** Conversations under a heading. */
export function Section({ title, folding, tools, children }: SectionProps) {
  const rows = Children.toArray(children);
  const stretches = partsOf(rows, STRETCH);
  return (
    <>
      <div className={style.head}>
        <h2 className={text.clip} title={title}>
          {folding ? (
            <button type="button" aria-expanded={!folding.isFolded} onClick={folding.onToggle}>
              <ChevronDown />
              <span dir="auto" className={text.clip}>
                {title}
              </span>
            </button>
          ) : (
            title
          )}
        </h2>
        {tools}
      </div>
      {stretches.length > 1 ? (
        stretches.map((some, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- a place in the list is all that a stretch is
          <ul key={place} className={style.stretch} style={{ '--rows': some.length } as CSSProperties}>
            {some}
          </ul>
        ))
      ) : (
        <ul className={style.list}>{rows}</ul>
      )}
    </>
  );
}
