/*
 * Lists the events of one range, grouped under their days, with a button for a new one. The
 * query's answer decides between placeholder rows, an error and the list; an empty list gets a
 * sentence instead of sections. Making an event is left to the owner, who is told through
 * onNewEvent.
 */
import { ExternalLink, Plus, Video } from 'lucide-react';
import type { CalendarEvent } from '#shared/records/calendars.ts';
import type { CalendarRange } from '#shared/vocabulary/calendars.ts';
import { atNoon, shortTimeText, wholeDayText } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, buttonLook, iconButtonLook } from '#web/foundation/ui/button.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './calendar.module.css';
import { useCalendarEvents } from './queries.ts';

/**
 * The text is both heading and grouping key, and comes from the start alone, so an event past
 * midnight stands under its first day. JavaScript reads a bare date such as 2026-11-03 as midnight
 * UTC, which is still 2 November west of Greenwich; hence atNoon for whole days.
 */
const dayOf = ({ start, allDay }: CalendarEvent) => wholeDayText(allDay ? atNoon(start) : start);

/**
 * Functions, so that the words are translated when they are shown and not when the module loads.
 */
const whenTexts: Record<CalendarRange, () => string> = {
  today: () => translate('today'),
  tomorrow: () => translate('tomorrow'),
  week: () => translate('in the next 7 days'),
};

export function CalendarAgenda({ range, onNewEvent }: { range: CalendarRange; onNewEvent: () => void }) {
  const { data, error } = useCalendarEvents(range);
  // An error is shown only while there is no data: events that are already here stay in view when
  // a later request fails.
  if (!data) return error ? <ErrorNotice error={error} /> : <SkeletonRows rows={3} />;
  // Map.groupBy keeps days in the order in which they first occur, so the order of the data is the
  // order on the screen.
  return (
    <div className={style.agenda}>
      {data.length === 0 && (
        <p className={text.muted}>
          {translate('Nothing on your calendar {when}.', { when: whenTexts[range]() })}
        </p>
      )}
      {[...Map.groupBy(data, dayOf)].map(([day, events]) => (
        <section key={day} aria-label={day}>
          {range === 'week' && <h3>{day}</h3>}
          <ul>
            {events.map((event) => (
              <EventRow key={event.id} event={event} />
            ))}
          </ul>
        </section>
      ))}
      <Button variant="secondary" icon={<Plus />} onClick={onNewEvent}>
        {translate('New event')}
      </Button>
    </div>
  );
}

const elsewhere = { target: '_blank', rel: 'noreferrer' } as const;

function EventRow({ event: { title, start, end, allDay, location, meet, link } }: { event: CalendarEvent }) {
  return (
    <li className={style.event}>
      <span className={style.time}>
        {allDay ? translate('All day') : `${shortTimeText(start)} – ${shortTimeText(end)}`}
      </span>
      <span className={style.what}>
        <b dir="auto">{title}</b>
        {location && <small dir="auto">{location}</small>}
      </span>
      {meet && (
        <a href={meet} {...elsewhere} className={buttonLook({ variant: 'secondary', size: 'sm' })}>
          <Video />
          {translate('Join')}
        </a>
      )}
      {link && (
        <a
          href={link}
          {...elsewhere}
          aria-label={translate('Open {title} in Google Calendar', { title })}
          title={translate('Open in Google Calendar')}
          className={iconButtonLook('sm')}
        >
          <ExternalLink />
        </a>
      )}
    </li>
  );
}
