/*
 * Shows the tickets of an answer as links into the app, a few at first and the rest on request.
 * Whether the list is open is the card's only state, and it works on tickets already at hand, so
 * opening it loads nothing. A priority gets a badge unless it is normal.
 */
import { useState } from 'react';
import { Link } from 'react-router';
import type { AnswerCard } from '#shared/records/sibbo.ts';
import { PRIORITY_LABELS } from '#shared/vocabulary/tickets.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './answer.module.css';

type TicketsCardProps = {
  /**
   * `more` only adds a closing note. It is independent of the button, whose number counts just the
   * tickets in this list.
   */
  data: AnswerCard<'tickets.search'>['data'];
  /** The person goes to another screen. */
  onLeave: () => void;
};

/**
 * Sets both the cut and whether there is a button: five tickets show without one, six show five
 * and "Show all 6".
 */
const lookupRowsShown = 5;

/** The tickets that an answer speaks of. */
export function TicketsCard({ data: { tickets, more }, onLeave }: TicketsCardProps) {
  const [showsAll, setShowsAll] = useState(false);
  // A list shorter than the limit comes out of `slice` whole, so it needs no case of its own.
  const shown = showsAll ? tickets : tickets.slice(0, lookupRowsShown);
  return (
    <section className={style.found}>
      <h3>{translate('Tickets')}</h3>
      {tickets.length === 0 && <p className={text.muted}>{translate('No tickets.')}</p>}
      <ul data-all={showsAll || undefined}>
        {shown.map(({ id, number, subject, customer, priority }) => (
          <li key={id}>
            <Link to={`/app/tickets/${id}`} onClick={onLeave}>
              <b dir="auto">
                #{number} {subject}
              </b>
              <small dir="auto">{customer}</small>
            </Link>
            {priority !== 'normal' && (
              <Badge tone={priority === 'urgent' ? 'bad' : priority === 'high' ? 'warn' : undefined}>
                {translate(PRIORITY_LABELS[priority])}
              </Badge>
            )}
          </li>
        ))}
      </ul>
      {tickets.length > lookupRowsShown && (
        <button
          type="button"
          className={text.link}
          aria-expanded={showsAll}
          onClick={() => setShowsAll(!showsAll)}
        >
          {showsAll ? translate('Show fewer') : translate('Show all {n}', { n: tickets.length })}
        </button>
      )}
      {more && <p className={text.muted}>{translate('+ more')}</p>}
    </section>
  );
}
