/*
 * Frames one settings panel with its heading, optional lead and content; `tabIndex` -1 lets code
 * move focus to it while keeping it out of the Tab order.
 */
import type { ReactNode } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';

/** One subject of the page. */
export function Section({ title, lead, children }: { title: string; lead?: string; children?: ReactNode }) {
  return (
    <section tabIndex={-1} aria-label={title} className={classes(panel.panel, panel.form)}>
      <h2>{title}</h2>
      {lead && <p>{lead}</p>}
      {children}
    </section>
  );
}
