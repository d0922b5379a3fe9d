/*
 * Lists a person's meetings, each as a button that opens it in the recorder. YourMeetingsList
 * decides how many rows to show and wires up the opening, while MeetingRow only draws one row and
 * reports the press. The one piece of state is whether the list has been unfolded.
 */
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import type { MeetingListRow } from '#shared/records/meetings.ts';
import { shortDateTime } from '#web/foundation/format.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { ClientNames } from '../public/client-names.tsx';
import { recorderController } from '../recorder/controller.ts';
import { meetingRowState, recordedSeconds, recordedWords, startOfMeeting } from '../times.ts';
import style from './list.module.css';

/**
 * Exactly 5 meetings show without a button; with 6, the first 5 show and "Show all" brings the
 * last.
 */
const SHOWN_FIRST = 5;

type YourMeetingsListProps = { rows: readonly MeetingListRow[]; onOpen: () => void };

export function YourMeetingsList({ rows, onOpen }: YourMeetingsListProps) {
  // Nothing sets this back, so the list stays unfolded until the component is unmounted, also when
  // new rows come in.
  const [isWhole, setWhole] = useState(false);
  if (rows.length === 0) return null;
  const hasMore = !isWhole && rows.length > SHOWN_FIRST;
  return (
    <section className={style.list}>
      <h3>{translate('Your meetings')}</h3>
      <ul>
        {(hasMore ? rows.slice(0, SHOWN_FIRST) : rows).map((row) => (
          <li key={row.meeting.id}>
            <MeetingRow
              row={row}
              onOpen={() => {
                // The surroundings hear of it first, and nobody waits here for the meeting to
                // open.
                onOpen();
                void recorderController.openMeeting(row);
              }}
            />
          </li>
        ))}
      </ul>
      {hasMore && (
        <Button size="sm" variant="ghost" onClick={() => setWhole(true)}>
          {translate('Show all')}
        </Button>
      )}
    </section>
  );
}

/**
 * The state words follow the recorded time only where meetingRowState gives some, so a row without
 * them has no stray dot.
 */
function MeetingRow({ row, onOpen }: { row: MeetingListRow; onOpen: () => void }) {
  const { meeting, clients } = row;
  const state = meetingRowState(row);
  return (
    <button type="button" onClick={onOpen}>
      <span>
        <b>{shortDateTime(startOfMeeting(meeting))}</b>
        <small>
          {recordedWords(recordedSeconds(meeting))}
          {state && ` · ${state}`}
        </small>
        <ClientNames names={clients.map(({ name }) => name)} />
      </span>
      {meeting.summaryStatus === 'draft' && <Badge tone="warn">{translate('Needs your approval')}</Badge>}
      <ChevronRight className="icon-flip" />
    </button>
  );
}
