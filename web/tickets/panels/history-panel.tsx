/*
 * Shows the latest events of a ticket as sentences, each with its age.
 */
import type { TicketEvent } from '#shared/records/ticket-events.ts';
import { Ago } from '#web/foundation/ago.tsx';
import { translate } from '#web/foundation/words.ts';
import { historySentence } from './history-sentence.ts';
import style from './panels.module.css';

const MOST_SHOWN = 20;

/** Why the ticket is where it is, the latest first. */
export function HistoryPanel({ events }: { events: readonly TicketEvent[] }) {
  // Expects the events oldest first: with 25 of them, it shows the 25th down to the 6th. Both
  // slice and toReversed give new arrays, so the caller's list keeps its order.
  return (
    <section className={style.panel} aria-labelledby="history">
      <h2 id="history">{translate('History')}</h2>
      <ul className={style.history}>
        {events
          .slice(-MOST_SHOWN)
          .toReversed()
          .map((event) => (
            <li key={event.id}>
              {historySentence(event)} <Ago time={event.at} />
            </li>
          ))}
      </ul>
    </section>
  );
}
