/*
 * Shows the board row and the tasks prepared from a meeting, or nothing at all if there are none.
 * The status is asked first, and the pack is fetched only once the status says that the agent is
 * on and the summary is no sample.
 */
import { useQuery } from '@tanstack/react-query';
import { useId } from 'react';
import { useSibboStatus } from '#web/assistant/public/press-card.ts';
import { translate } from '#web/foundation/words.ts';
import { meetingPackQuery } from '../queries.ts';
import { BoardRow, hasBoardRow } from './board-row.tsx';
import { CrmTasks } from './crm-tasks.tsx';
import style from './summary.module.css';
import { MeetingTaskDrafts } from './task-drafts.tsx';

type MeetingPackProps = {
  meetingId: string;
  /** It was made without an AI engine. */
  sample: boolean;
};

/** What Sibbo prepared from the meeting. Without it the summary is whole all the same. */
export function MeetingPack({ meetingId, sample }: MeetingPackProps) {
  const id = useId();
  const { data: status } = useSibboStatus();
  const isWanted = !sample && status?.agent === true;
  const { data: pack } = useQuery({ ...meetingPackQuery(meetingId), enabled: isWanted });
  // `isWanted` is checked again because a disabled query still returns what is in the cache.
  if (!isWanted || !pack || pack.summary.sample) return null;
  const hasBoard = hasBoardRow(pack);
  // Avoids a heading with nothing below it. `meetingTasks` take precedence: the CRM tasks show
  // only where those are missing.
  if (!hasBoard && !pack.meetingTasks && pack.tasks.length === 0) return null;
  return (
    <section aria-labelledby={id} className={style.ready}>
      <h3 id={id} className={style.title}>
        {translate('Ready from this meeting')}
      </h3>
      {hasBoard && <BoardRow meetingId={meetingId} pack={pack} />}
      {pack.meetingTasks && <MeetingTaskDrafts meetingId={meetingId} meetingTasks={pack.meetingTasks} />}
      {!pack.meetingTasks && pack.tasks.length > 0 && <CrmTasks meetingId={meetingId} pack={pack} />}
    </section>
  );
}
