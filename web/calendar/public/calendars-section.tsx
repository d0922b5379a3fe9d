/*
 * Shows the panel with the person's calendars, one row for each entry in the status that the
 * server answers. What came of a connection attempt stands above the list and does not wait for
 * the status to load. Until there is data, either placeholder rows or the error take the list's
 * place.
 */
import { CalendarDays } from 'lucide-react';
import { inEnglish } from '#shared/words.ts';
import panel from '#web/foundation/look/panel.module.css';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from '../calendar.module.css';
import { useCalendarStatus } from '../queries.ts';
import { CalendarAnswer } from './calendar-answer.tsx';
import { CalendarProviderRow } from './calendar-provider-row.tsx';

/** The person's own calendars. */
export function CalendarsSection() {
  // Data wins over an error: when a later refetch fails, the rows already loaded stay and the
  // error is not shown here.
  const { data, error } = useCalendarStatus();
  return (
    <section className={panel.panel}>
      <header className={panel.head}>
        <h2 className={style.heading}>
          <CalendarDays />
          {translate('Your calendars')}
        </h2>
      </header>
      <CalendarAnswer className={style.notice} />
      <p className={style.lead}>
        {translate(
          'Connect a calendar so Sibbo can tell you what is on and find times when you are free. Sibbo only reads it. Teammates who ask Sibbo for a shared time see only when you are busy, never your events.',
        )}
      </p>
      {!data && (error ? <ErrorNotice error={error} /> : <SkeletonRows rows={2} />)}
      {data && (
        <ul className={panel.rows}>
          {data.map((calendar) => (
            <CalendarProviderRow
              key={calendar.provider}
              calendar={calendar}
              connectText={
                calendar.provider === 'google'
                  ? translate('Connect Google Calendar')
                  : translate('Connect Outlook Calendar')
              }
              hint={calendar.provider === 'google' && <CommandHint />}
            />
          ))}
        </ul>
      )}
    </section>
  );
}

/**
 * Given to the Google row alone, and that row shows its hint only once the calendar is connected,
 * beside the address.
 */
const CommandHint = () => (
  <>
    {translate('Type|on the keyboard')} <kbd>{inEnglish('/calendar')}</kbd>{' '}
    {translate('in any conversation to see your day or make an event.')}
  </>
);
