/*
 * Draws a small button in place of the hidden recorder dialog, and a press brings the dialog back.
 * It reads the same shared recorder state as the dialog's steps, so both agree on phase, pause and
 * time.
 */
import { Pause } from 'lucide-react';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { useRecorderState } from '../../state.ts';
import { recorderController } from '../controller.ts';
import { useRecordedTime } from './recorded-time.ts';
import style from './steps.module.css';

/** Stands for a recording whose dialog is hidden. */
export function RecordingPill() {
  const { phase, minimized } = useRecorderState();
  return minimized && (phase === 'recording' || phase === 'ending') ? <Pill /> : null;
}

/**
 * Kept apart from RecordingPill so that the clock's timer runs only while the pill is on the
 * screen.
 */
function Pill() {
  const { phase, meeting, paused } = useRecorderState();
  const time = useRecordedTime(meeting);
  const words = () => {
    if (phase === 'ending') return translate('Saving your meeting…');
    return paused ? translate('Sibbo paused') : translate('Recording with Sibbo');
  };
  return (
    <button type="button" className={style.pill} onClick={() => recorderController.minimize(false)}>
      {paused ? <Pause /> : <i aria-hidden="true" />}
      <span className={text.clip}>{words()}</span>
      {phase === 'recording' && <b>{time}</b>}
    </button>
  );
}
