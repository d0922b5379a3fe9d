/*
 * Fills the time between the end of a meeting and its summary. With `sending` true it follows the
 * last upload through the recorder state and offers a way out if that fails; with `sending` false
 * it only says that the summary is being written. MeetingResult uses the second form.
 */
import { CircleCheck, Pause } from 'lucide-react';
import type { SibboMeeting } from '#shared/records/meetings.ts';
import { DressedSibbo } from '#web/assistant/public/dressed-sibbo.tsx';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { recorderController } from '../recorder/controller.ts';
import { useRecorderState } from '../state.ts';
import { quietPauseLine, recordedSeconds, recordedWords } from '../times.ts';
import style from './result.module.css';

/**
 * Without a meeting the recorded length and the pauses are left out, and the rest still shows.
 */
type SavedStepProps = {
  meeting: SibboMeeting | null;
  /** The last pieces of sound are on their way. */
  sending: boolean;
};

/** Between the end of a meeting and its summary. */
export function MeetingSavedStep({ meeting, sending }: SavedStepProps) {
  // This state belongs to the recorder, not to the `meeting` given here, which may be another one.
  // Everything below therefore uses these values only together with `sending`.
  const { waiting, problem, error, busy } = useRecorderState();
  // A pause without an end has no length to tell, so only finished ones are listed.
  const pauses = meeting?.pauses.filter(({ to }) => to !== null) ?? [];
  return (
    <div className={style.saved}>
      <DressedSibbo light="thinking" face="thinking" size={84} />
      <h3>
        <CircleCheck />
        {translate('Meeting saved')}
      </h3>
      {meeting && <p>{recordedWords(recordedSeconds(meeting))}</p>}
      <p role="status" className={text.soft}>
        {sending
          ? translate('Sending the last few seconds…')
          : translate(
              'Sibbo is writing your summary. It takes about a minute. You can close this; Halvo Varno tells you when it is ready.',
            )}
      </p>
      {pauses.length > 0 && (
        <ul aria-label={translate('Paused')} className={text.small}>
          {pauses.map((pause) => (
            <li key={pause.from}>
              <Pause />
              {quietPauseLine(pause)}
            </li>
          ))}
        </ul>
      )}
      {sending && (waiting > 1 || problem) && (
        <p role="status" className={text.small}>
          {problem ?? translate('{n} pieces waiting to send…', { n: waiting })}
        </p>
      )}
      {sending && error && <Notice kind="error">{error}</Notice>}
      {sending && error && !busy && (
        <>
          <Button block onClick={() => void recorderController.end()}>
            {translate('Try again')}
          </Button>
          <Button block variant="danger" onClick={() => void recorderController.end({ force: true })}>
            {translate('End without the rest')}
          </Button>
        </>
      )}
      <Button
        size="lg"
        block
        variant="secondary"
        disabled={sending && busy}
        onClick={recorderController.close}
      >
        {translate('Close')}
      </Button>
    </div>
  );
}
