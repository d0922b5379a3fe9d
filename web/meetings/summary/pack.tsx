import { useQuery } from '@tanstack/react-query';
import { useId } from 'react';
import { translate } from '#web/foundation/words.ts';
import { meetingPackQuery } from '../queries.ts';
import { BoardRow, hasBoardRow } from './board-row.tsx';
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
  const { data: pack } = useQuery({ ...meetingPackQuery(meetingId), enabled: !sample });
  if (!pack || pack.summary.sample) return null;
  const hasBoard = hasBoardRow(pack);
  if (!hasBoard && !pack.meetingTasks) return null;
  return (
    <section aria-labelledby={id} className={style.ready}>
      <h3 id={id} className={style.title}>
        {translate('Ready from this meeting')}
      </h3>
      {hasBoard && <BoardRow meetingId={meetingId} pack={pack} />}
      {pack.meetingTasks && <MeetingTaskDrafts meetingId={meetingId} meetingTasks={pack.meetingTasks} />}
    </section>
  );
}
