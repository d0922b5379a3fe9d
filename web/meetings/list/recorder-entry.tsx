/*
 * Gives the way into recording: a button that starts a meeting or goes back to one, a shortcut to
 * a summary that waits for approval, the list of meetings and a compact word on the minutes. The
 * rows come from useMeetings and are sorted out by meetingRows, while the recorder's phase decides
 * what the main button says and does. Opening goes through recorderController, after onOpen has
 * told the surroundings.
 */
import { Mic } from 'lucide-react';
import type { MeetingListRow } from '#shared/records/meetings.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { useMeetings } from '../queries.ts';
import { recorderController } from '../recorder/controller.ts';
import { meetingsBeingRecorded } from '../recorder/hold-meeting.ts';
import { useRecorderState } from '../state.ts';
import { minutesHeadline } from '../times.ts';
import style from './list.module.css';
import { isOpen, meetingLeftOpen, meetingRows } from './meeting-rows.ts';
import { MinutesBanner } from './minutes-banner.tsx';
import { YourMeetingsList } from './your-meetings.tsx';

/** `onOpen`: something opens over the place in which it stands. */
export function RecorderEntry({ onOpen }: { onOpen: () => void }) {
  const { status, rows: all } = useMeetings();
  const { phase } = useRecorderState();
  const toast = useToast();
  // This has to come before the check on available, which would otherwise hide the message and
  // leave an empty place.
  if (status?.reason === 'unavailable') {
    return (
      <p role="status" className={style.away}>
        {translate('Record with Sibbo: Halvo Account did not answer just now. Try again in a moment.')}
      </p>
    );
  }
  // A status that has not arrived yet ends here too, so nothing shows until it is known.
  if (!status?.available) return null;
  const { rows, waiting } = meetingRows(all);
  const [oldest] = waiting;
  const isRecording = phase === 'recording' || phase === 'ending';
  // A meeting left open matters only while the recorder here is closed; in other phases the button
  // goes by the phase.
  const left = phase === 'closed' ? meetingLeftOpen(all) : undefined;
  const { minutes } = status;
  const goOnWith = async (row: MeetingListRow) => {
    // A falsy answer means that the meeting did not open here, and the person is told to go on in
    // the other window.
    if (await recorderController.openMeeting(row)) return;
    toast(translate('This meeting is open in another window. Go on with it there.'));
  };
  const open = async () => {
    onOpen();
    // Asked only at the press, because which meetings are being recorded can change after
    // rendering.
    const recorded = phase === 'closed' ? await meetingsBeingRecorded() : [];
    // The row must be open as well as held by a recording; either alone is not enough to go back
    // to it.
    const elsewhere = all.find((row) => isOpen(row) && recorded.includes(row.meeting.id));
    const current = left ?? elsewhere;
    // In a phase other than 'closed' neither candidate exists, so the press leads to openSetup.
    if (current) await goOnWith(current);
    else recorderController.openSetup();
  };
  const details = () => {
    if (isRecording) return translate('Sibbo is recording');
    return minutes ? minutesHeadline(minutes) : translate('An in-person meeting: notes and a summary');
  };
  return (
    <div className={style.entry}>
      <button type="button" className={style.record} onClick={() => void open()}>
        {isRecording ? <i aria-hidden="true" /> : <Mic />}
        <span>
          <b>{isRecording || left ? translate('Back to the meeting') : translate('Record with Sibbo')}</b>
          <small>{details()}</small>
        </span>
      </button>
      {oldest && (
        <Button
          variant="secondary"
          onClick={() => {
            onOpen();
            void recorderController.openMeeting(oldest);
          }}
        >
          {waiting.length === 1
            ? translate('1 summary to approve')
            : translate('{n} summaries to approve', { n: waiting.length })}
        </Button>
      )}
      <YourMeetingsList rows={rows} onOpen={onOpen} />
      {!isRecording && minutes && <MinutesBanner m={minutes} compact />}
    </div>
  );
}
