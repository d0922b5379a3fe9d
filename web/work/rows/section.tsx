import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { useLeftRow } from '#web/foundation/left-row.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { prefetchOnRest } from '#web/tickets/public/ticket-ahead.ts';
import style from './rows.module.css';

type SectionProps<Item> = {
  title: string;
  /** Of the list, where it is not the title. */
  label?: string;
  action?: ReactNode;
  items: readonly Item[];
  /** Tells a row from the others. */
  keyOf: (item: Item) => string;
  row: (item: Item) => ReactNode;
  /** In place of the rows while there are none. */
  empty?: ReactNode;
  /** Below the rows. */
  end?: ReactNode;
};

/** One panel of My work: a heading, and a row for each thing that waits. */
export function Section<Item>({ title, label, action, items, keyOf, row, empty, end }: SectionProps<Item>) {
  return (
    <section tabIndex={-1} aria-label={title} className={panel.panel}>
      <header className={classes(panel.head, style.head)}>
        <h2>{title}</h2>
        {action}
      </header>
      {items.length > 0 ? (
        <ul aria-label={label ?? title} className={classes(panel.rows, style.rows)}>
          {items.map((item) => (
            <li key={keyOf(item)}>{row(item)}</li>
          ))}
        </ul>
      ) : (
        <p className={style.empty}>{empty}</p>
      )}
      {end && <p className={style.empty}>{end}</p>}
    </section>
  );
}

/** A row that leads somewhere. Whoever comes back finds the page where they left it. */
export function RowLink({ id, to, children }: { id: string; to: string; children: ReactNode }) {
  const { leave } = useLeftRow();
  const ticketId = /^\/app\/tickets\/([^/#]+)/.exec(to)?.[1];
  return (
    <Link
      id={id}
      to={to}
      className={panel.row}
      onPointerEnter={() => ticketId && prefetchOnRest(ticketId)}
      onClick={({ currentTarget }) => leave(currentTarget)}
    >
      {children}
    </Link>
  );
}
