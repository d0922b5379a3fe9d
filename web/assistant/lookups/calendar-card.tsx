/*
 * Shows the events that a look-up found, grouped by day, with a section for each day and a row for
 * each event. Days and times both go through one clock for the zone that came with the data, so
 * they agree with each other wherever the device is. An empty list gets a sentence instead, and a
 * last line tells how many more there are.
 */
import type { CalendarSource } from '#shared/vocabulary/sibbo.ts';
import { inEnglish } from '#shared/words.ts';
import { clockIn } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import type { CardProps } from './card-props.ts';
import { LookupFrame, LookupRow, LookupRows } from './frame.tsx';

/**
 * Leaves out other, which has no brand name and gets a translated word on its badge. A new source
 * does not compile until it is named here.
 */
const CALENDARS: Record<Exclude<CalendarSource, 'other'>, string> = {
  crm: inEnglish('Halvo CRM'),
  google: inEnglish('Google'),
  outlook: inEnglish('Outlook'),
  icloud: inEnglish('iCloud'),
};

/** What the person has on, by the clocks of their organization. */
export function CalendarCard({ card }: CardProps<'calendar.events'>) {
  const { timeZone, events, more } = card.data;
  const clock = clockIn(timeZone);
  // A Map keeps the days in the order in which they first occur, so the events have to come sorted
  // by start. A group has at least one event, so its first can name the day.
  const days = Map.groupBy(events, ({ start }) => clock.day(start));
  return (
    <LookupFrame title={translate('Your calendar')}>
      {events.length === 0 && <p className={text.muted}>{translate('Nothing is booked in those days.')}</p>}
      {[...days].map(([day, onDay]) => (
        <section key={day}>
          <h4>{clock.wholeDay(onDay[0]?.start ?? '')}</h4>
          <LookupRows rows={onDay} shown={Infinity}>
            {({ start, allDay, title, where, from, client }) => (
              <LookupRow
                key={`${start} ${title}`}
                title={[title, client?.name].filter(Boolean).join(' · ')}
                detail={[allDay ? translate('All day') : clock.time24(start), where]}
              >
                <Badge>{from === 'other' ? translate('Calendar') : CALENDARS[from]}</Badge>
              </LookupRow>
            )}
          </LookupRows>
        </section>
      ))}
      {more > 0 && <p className={text.muted}>{translate('+ {n} more', { n: more })}</p>}
    </LookupFrame>
  );
}
