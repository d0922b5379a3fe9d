import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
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

/** Conversations under a heading. */
export function Section({ title, folding, tools, children }: SectionProps) {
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
      <ul className={style.list}>{children}</ul>
    </>
  );
}
