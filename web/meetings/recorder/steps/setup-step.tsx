/*
 * Draws the step before a recording: where the summary should go, how many minutes are left, and
 * what this device can do. The chosen place lives in the recorder state, so it is still there when
 * recorderController.start runs. The minutes come from a status query, and a refusal for lack of
 * minutes comes back through the recorder state as `noMinutes`.
 */
import { useQuery } from '@tanstack/react-query';
import { AudioLines, Smartphone } from 'lucide-react';
import { useEffect } from 'react';
import { SummaryPlacePicker } from '#web/assistant/public/summary-place-picker.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { MinutesBanner, noMinutesText } from '../../list/minutes-banner.tsx';
import { meetingsStatusQuery } from '../../queries.ts';
import { useRecorderState } from '../../state.ts';
import { canRecordSound, hasNativeRecorder, recorderController } from '../controller.ts';
import { RecorderStage } from './stage.tsx';
import style from './steps.module.css';

export function RecorderSetupStep() {
  const { place, error, busy, noMinutes } = useRecorderState();
  // `isPending` holds the button back until the first answer or error. If the status cannot be
  // loaded, `minutes` stays undefined and does not block the button by itself.
  const { data: status, isPending, refetch } = useQuery(meetingsStatusQuery);
  const minutes = status?.minutes;
  const canRecord = canRecordSound();
  // A refusal shows that the status held here may be out of date, so it is fetched again and the
  // banner can show the new numbers. Without any minutes to show, a plain notice takes the
  // banner's place.
  useEffect(() => {
    if (noMinutes) void refetch();
  }, [noMinutes, refetch]);
  return (
    <div className={style.step}>
      <RecorderStage face="idea">
        <p>
          {translate(
            'Sibbo writes notes while you meet, then a summary for you to check. Nothing is posted until you approve it.',
          )}
        </p>
      </RecorderStage>
      {minutes && <MinutesBanner m={minutes} refused={noMinutes} />}
      {!minutes && noMinutes && <Notice kind="info">{noMinutesText(null)}</Notice>}
      <SummaryPlacePicker
        value={place}
        onChange={recorderController.setPlace}
        hint={translate('Optional. You can change it before posting.')}
      />
      <ul className={style.facts}>
        <li>
          <Smartphone />
          {hasNativeRecorder()
            ? translate('Keeps recording with the screen locked.')
            : translate(
                'In a browser, Sibbo records only while this page stays open. Keep it in front and the screen on; the phone app keeps recording with the screen locked.',
              )}
        </li>
        <li>
          <AudioLines />
          {translate(
            'Pause any time with the button, or say “Sibbo, pause”. Only you can resume, with a tap.',
          )}
        </li>
      </ul>
      {!canRecord && <Notice kind="error">{translate('This device cannot record sound here.')}</Notice>}
      {error && <Notice kind="error">{error}</Notice>}
      <Button
        block
        size="lg"
        busy={busy}
        disabled={!canRecord || isPending || noMinutes || minutes?.over === true}
        onClick={() => void recorderController.start()}
      >
        {translate('Next: the announcement')}
      </Button>
    </div>
  );
}
