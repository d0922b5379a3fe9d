/*
 * Shows the day, the start and the length of a meeting, with a line about minutes used below where
 * there is one.
 */
import { useQuery } from '@tanstack/react-query';
import type { SibboMeeting } from '#shared/records/meetings.ts';
import { shortTimeText, wholeDayText } from '#web/foundation/format.ts';
import { translate } from '#web/foundation/words.ts';
import { meetingsStatusQuery } from '../queries.ts';
import { minutesUsedLine, recordedSeconds, startOfMeeting } from '../times.ts';
import style from './summary.module.css';

/** When the meeting was, how long it took, and what it took of the month's minutes. */
export function MeetingMeta({ meeting }: { meeting: SibboMeeting }) {
  // Fetched again on each mount, even if the cached status still counts as fresh.
  const { data: status } = useQuery({ ...meetingsStatusQuery, refetchOnMount: 'always' });
  const start = startOfMeeting(meeting);
  // Twenty seconds would round to 0, so 1 is the least shown.
  const minutes = Math.max(1, Math.round(recordedSeconds(meeting) / 60));
  const { billedMinutes: n } = meeting;
  // The status line comes first; until it is there, the meeting's own billed minutes stand in, and
  // null shows no line.
  const used = status?.minutes
    ? minutesUsedLine(status.minutes)
    : n !== null && (n === 1 ? translate('1 Sibbo minute') : translate('{n} Sibbo minutes', { n }));
  return (
    <div className={style.meta}>
      <p>
        <b>{wholeDayText(start)}</b> <time dateTime={start}>{shortTimeText(start)}</time>
        {' · '}
        {translate('{n} min', { n: minutes })}
      </p>
      {used && <p>{used}</p>}
    </div>
  );
}
