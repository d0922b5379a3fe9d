/*
 * Draws the lists and the long text of the summary, both for reading and for editing. A reading
 * list is a counted heading and a folding list, tied together by one generated id so that the list
 * is named by its heading. Whether something is unfolded is kept in the component itself and
 * starts out closed. The editor keeps no state: it passes each change up as a new array and shows
 * what comes back.
 */
import { Plus, X } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { MEETING_LIMITS as limits } from '#shared/vocabulary/meetings.ts';
import { formatNumber } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './summary.module.css';

export const CountedTitle = ({ id, n, children }: { id?: string; n: number; children: ReactNode }) => (
  <h3 id={id} className={style.title}>
    {children} <span>· {formatNumber(n)}</span>
  </h3>
);

type FoldListProps = {
  /** What the list is called by its heading. */
  labelledBy?: string;
  /** So many show at first, or one more where that is all. */
  keep?: number;
  /**
   * An array, not just any node: the fold needs its length and a slice of it.
   */
  children: readonly ReactNode[];
};

/** A long list shows its first entries, and the others when somebody asks for them. */
export function FoldList({ labelledBy, keep = 5, children }: FoldListProps) {
  const [isOpen, setOpen] = useState(false);
  // Folding has to hide at least two entries, or the button would take the place of the one it
  // hides. With `keep` at 5, six entries show in full, while seven show five and the button.
  const isLong = children.length > keep + 1;
  return (
    <>
      <ul aria-labelledby={labelledBy} className={style.list}>
        {isLong && !isOpen ? children.slice(0, keep) : children}
      </ul>
      {isLong && (
        <button
          type="button"
          aria-expanded={isOpen}
          className={classes(text.link, text.small, style.more)}
          onClick={() => setOpen(!isOpen)}
        >
          {isOpen ? translate('Show fewer') : translate('Show all {n}', { n: formatNumber(children.length) })}
        </button>
      )}
    </>
  );
}

type SummaryListProps = {
  title: string;
  items: readonly string[];
  /** What stands behind a point. */
  extra?: (item: string, place: number) => ReactNode;
};

export function SummaryList({ title, items, extra }: SummaryListProps) {
  const id = useId();
  // An empty list gets no section, not even a heading with a zero. The return stands below `useId`
  // because hooks must run in the same order on every render.
  if (items.length === 0) return null;
  return (
    <section>
      <CountedTitle id={id} n={items.length}>
        {title}
      </CountedTitle>
      <FoldList labelledBy={id}>
        {items.map((item, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- the same point may stand there twice
          <li key={place}>
            <span dir="auto">{item}</span>
            {extra?.(item, place)}
          </li>
        ))}
      </FoldList>
    </section>
  );
}

const LONG_OVERVIEW = 280;

export function FoldedOverview({ children }: { children: string }) {
  const [isOpen, setOpen] = useState(false);
  // A text of 280 UTF-16 units shows whole, and one of 281 starts out cut. The cut is only a
  // class: the full text is in the page either way.
  const isLong = children.length > LONG_OVERVIEW;
  return (
    <div>
      <p dir="auto" className={classes(style.overview, isLong && !isOpen && style.cut)}>
        {children}
      </p>
      {isLong && (
        <button
          type="button"
          aria-expanded={isOpen}
          className={classes(text.link, text.small, style.more)}
          onClick={() => setOpen(!isOpen)}
        >
          {isOpen ? translate('Less') : translate('More')}
        </button>
      )}
    </div>
  );
}

type SummaryListEditorProps = {
  legend: string;
  items: readonly string[];
  onChange: (items: string[]) => void;
  /** `n`: which one, counted from 1. */
  nameOf: (n: number) => string;
  removeNameOf: (n: number) => string;
  add: string;
};

/**
 * Changes are made on copies (`with`, `toSpliced`, spread), so the given `items` stays untouched.
 * Rows are keyed by place: removing the second of three leaves two rows, and the second then shows
 * what the third held. Adding appends an empty string, which is how the new last row gets the
 * focus. Empty entries are passed on as they are, so whoever saves has to drop them.
 */
export function SummaryListEditor({
  legend,
  items,
  onChange,
  nameOf,
  removeNameOf,
  add,
}: SummaryListEditorProps) {
  return (
    <fieldset className={style.editor}>
      <legend>{legend}</legend>
      <div>
        {items.map((item, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- points have nothing but their places
          <div key={place} className={style.editedRow}>
            <TextField
              label={nameOf(place + 1)}
              maxLength={limits.item}
              value={item}
              // Whoever adds one wants to write it.
              autoFocus={item === '' && place === items.length - 1}
              onChange={({ target }) => onChange(items.with(place, target.value))}
            />
            <IconButton
              label={removeNameOf(place + 1)}
              icon={<X />}
              onClick={() => onChange(items.toSpliced(place, 1))}
            />
          </div>
        ))}
      </div>
      <Button
        size="sm"
        variant="secondary"
        icon={<Plus />}
        disabled={items.length >= limits.items}
        onClick={() => onChange([...items, ''])}
      >
        {add}
      </Button>
    </fieldset>
  );
}
