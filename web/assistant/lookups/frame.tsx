/**
 * What the cards of all look-ups are made of:
 *
 *     <LookupFrame title={translate('Tasks')} tag={inEnglish('Halvo CRM')}>
 *       <Figures>…</Figures>
 *       <LookupRows rows={tasks} none={translate('No tasks.')}>
 *         {({ id, title, client }) => <LookupRow key={id} title={title} detail={client?.name} />}
 *       </LookupRows>
 *       <LookupChips>…</LookupChips>
 *       <LockLine>…</LockLine>
 *     </LookupFrame>
 */
import { LockKeyhole } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { Link } from 'react-router';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './lookups.module.css';

type LookupFrameProps = {
  title: string;
  /** Where it comes from. */
  tag?: string | undefined;
  children: ReactNode;
};

export function LookupFrame({ title, tag, children }: LookupFrameProps) {
  const titleId = useId();
  return (
    <section aria-labelledby={titleId} className={style.card}>
      <header>
        <h3 id={titleId} dir="auto">
          {title}
        </h3>
        {tag && <Badge>{tag}</Badge>}
      </header>
      {children}
    </section>
  );
}

export const lookupRowsShown = 5;

type LookupRowsProps<Row> = {
  rows: readonly Row[];
  /** Where there is no row. */
  none?: string;
  /** So many at first; the others show when somebody wants them. */
  shown?: number;
  /** Draws a row, which needs a `key`. */
  children: (row: Row) => ReactNode;
};

export function LookupRows<Row>({
  rows,
  none,
  shown = lookupRowsShown,
  children: draw,
}: LookupRowsProps<Row>) {
  const [showsAll, setShowsAll] = useState(false);
  if (rows.length === 0) return none && <p className={text.muted}>{none}</p>;
  return (
    <>
      <ul className={style.rows} data-all={showsAll || undefined}>
        {(showsAll ? rows : rows.slice(0, shown)).map(draw)}
      </ul>
      {rows.length > shown && (
        <button
          type="button"
          className={text.link}
          aria-expanded={showsAll}
          onClick={() => setShowsAll(!showsAll)}
        >
          {showsAll ? translate('Show fewer') : translate('Show all {n}', { n: rows.length })}
        </button>
      )}
    </>
  );
}

type LookupRowProps = {
  title: ReactNode;
  /** The muted line under it; what is missing of its parts is left out. */
  detail?: ReactNode | readonly (string | null | undefined | false)[];
  /** The whole row leads there. */
  to?: string;
  onLeave?: () => void;
  /** At the end of the row: a badge, an amount, a chip. */
  children?: ReactNode;
};

export function LookupRow({ title, detail, to, onLeave, children }: LookupRowProps) {
  const line = Array.isArray(detail) ? detail.filter(Boolean).join(' · ') : (detail as ReactNode);
  const words = (
    <>
      <b dir="auto">{title}</b>
      {line && <small dir="auto">{line}</small>}
    </>
  );
  return (
    <li>
      {to === undefined ? (
        <div>{words}</div>
      ) : (
        <Link to={to} onClick={onLeave}>
          {words}
        </Link>
      )}
      {children}
    </li>
  );
}

/** The figures that matter most, in one line: an `li` each, with `data-bad` for bad news. */
export const Figures = ({ children }: { children: ReactNode }) => (
  <ul className={style.figures}>{children}</ul>
);

export const LookupChips = ({ label, children }: { label?: string; children: ReactNode }) => (
  <div role="group" aria-label={label} className={style.chips}>
    {children}
  </div>
);

type LookupChipProps = {
  /** One of several is chosen. */
  pressed?: boolean | undefined;
  disabled?: boolean;
  onClick: () => void;
  children: ReactNode;
};

export const LookupChip = ({ pressed, children, ...button }: LookupChipProps) => (
  <Button {...button} size="sm" variant="secondary" aria-pressed={pressed}>
    <span dir="auto">{children}</span>
  </Button>
);

/** Who else sees what stands here. */
export const LockLine = ({ children }: { children: ReactNode }) => (
  <p className={style.lock}>
    <LockKeyhole />
    {children}
  </p>
);
