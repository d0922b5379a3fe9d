/*
 * Draws the step shown during a running recording and keeps the recorder in touch with the server.
 * A repeating query brings the meeting and its notes; an effect hands each new meeting to
 * recorderController, which is also where the Pause, Resume and End buttons go. Only the notes are
 * drawn from the query's answer: the meeting, its pauses and the warnings are drawn from the
 * shared recorder state. Small components below split off the running clock, the reason for a
 * pause, the warnings and the list of pauses.
 */
import { useQuery } from '@tanstack/react-query';
import { Pause, Play, Square } from 'lucide-react';
import { useEffect } from 'react';
import type { SibboMeeting } from '#shared/records/meetings.ts';
import { shortTimeText } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { meetingLiveQuery } from '../../queries.ts';
import { type RecorderState, useRecorderState } from '../../state.ts';
import { quietPauseLine } from '../../times.ts';
import { recorderController } from '../controller.ts';
import { useRecordedTime } from './recorded-time.ts';
import { RecorderStage } from './stage.tsx';
import style from './steps.module.css';

const EACH_MS = 5000;

export function RecorderLiveStep() {
  const state = useRecorderState();
  // A single waiting piece is not mentioned, since one is usual while sound is being sent: with
  // waiting 1 and no problem the line stays away, with 3 it says that 3 pieces wait. A problem is
  // shown whatever the count, and takes the place of the count.
  const { meetingId, meeting, paused, pausedBy, waiting, problem, background, error, busy } = state;
  // The interval stands after the spread, so it wins over one that meetingLiveQuery may bring.
  const { data: live } = useQuery({ ...meetingLiveQuery(meetingId ?? ''), refetchInterval: EACH_MS });
  // Depends on the whole answer. With the query library's usual sharing of equal data, an
  // unchanged answer stays the same object and does not run this again.
  useEffect(() => {
    if (!live) return;
    // An ended meeting is no longer checked for a pause: it goes through update and then to
    // endedBySibbo, in that order.
    if (live.meeting.state !== 'ended') recorderController.sawPaused(live.meeting);
    recorderController.update(live.meeting);
    if (live.meeting.state === 'ended') void recorderController.endedBySibbo(live.meeting);
  }, [live]);
  // Empty before the first answer and while the meeting has no notes; both cases show the hint
  // that notes will come.
  const points = live?.notes?.points ?? [];
  return (
    <div className={style.step}>
      <RecorderStage light={paused ? 'paused' : 'listening'} face={paused ? 'sleepy' : 'happy'}>
        <RecordingLine meeting={meeting} paused={paused} />
      </RecorderStage>
      {paused && (
        <Notice kind="info">
          {pauseReason(pausedBy)} {translate('Tap Resume to carry on.')}
        </Notice>
      )}
      {meeting && <Warnings meeting={meeting} />}
      {meeting && <PauseList pauses={meeting.pauses} />}
      <section className={style.notes}>
        <h3>{translate('Live notes')}</h3>
        {live?.notes?.engine.sample && (
          <p className={text.soft}>
            {translate('Sample notes, not real ones: Sibbo’s notes engine is not connected here.')}
          </p>
        )}
        {points.length > 0 ? (
          <ul>
            {points.map((point, place) => (
              // oxlint-disable-next-line react/no-array-index-key -- notes are only added
              <li key={place} dir="auto">
                {point}
              </li>
            ))}
          </ul>
        ) : (
          <p className={text.muted}>
            {translate('Sibbo writes notes every half minute or so. They show up here.')}
          </p>
        )}
      </section>
      {(waiting > 1 || problem) && (
        <p role="status" className={`${text.small} ${text.soft}`}>
          {problem ?? translate('{n} pieces waiting to send…', { n: waiting })}
        </p>
      )}
      {!background && !paused && (
        <p className={`${text.small} ${text.muted}`}>{translate('Keep this page open while recording.')}</p>
      )}
      {error && <Notice kind="error">{error}</Notice>}
      <div className={style.bar}>
        {paused ? (
          <Button size="lg" icon={<Play />} busy={busy} onClick={() => void recorderController.resume()}>
            {translate('Resume')}
          </Button>
        ) : (
          <Button
            size="lg"
            variant="secondary"
            icon={<Pause />}
            onClick={() => void recorderController.pause()}
          >
            {translate('Pause')}
          </Button>
        )}
        <Button size="lg" variant="danger" icon={<Square />} onClick={() => void recorderController.end()}>
          {translate('End')}
        </Button>
      </div>
    </div>
  );
}

/**
 * Holds the one-second timer by itself, so that each tick draws this line again and not the whole
 * step with its notes.
 */
function RecordingLine({ meeting, paused }: { meeting: SibboMeeting | null; paused: boolean }) {
  const time = useRecordedTime(meeting);
  return (
    <p className={style.line}>
      <i data-on={!paused} aria-hidden="true" />
      <span role="status">{paused ? translate('Paused') : translate('Recording')}</span>
      <b>{time}</b>
    </p>
  );
}

/**
 * Expects to be asked only while paused. Null is still possible then, as the state keeps `paused`
 * and `pausedBy` apart, and it gets the same words as the button.
 */
function pauseReason(pausedBy: RecorderState['pausedBy']): string {
  switch (pausedBy) {
    case 'voice':
      return translate('Paused: Sibbo heard “Sibbo, pause”.');
    case 'device':
      return translate('Paused: the phone stopped the microphone (a call, or another app).');
    case 'restart':
      return translate('Paused while the app was closed. Nothing was recorded meanwhile.');
    case 'button':
    case null:
      return translate('Paused. Nothing is being recorded or sent.');
  }
  // Every known cause has returned by now, so the type here is `never`. A cause added to
  // RecorderState without a case above fails the type check at this line.
  return pausedBy;
}

/**
 * The 80 and 100 notices exclude each other, while the sample line and the automatic end are
 * checked on their own, so up to three texts can stand together.
 */
function Warnings({ meeting: { startCheck, autoEnd } }: { meeting: SibboMeeting }) {
  // The empty text is never seen, because the notice that uses the time needs `autoEnd` too. An
  // `autoEnd` without a warning shows nothing.
  const time = autoEnd ? shortTimeText(autoEnd.at) : '';
  return (
    <>
      {startCheck?.warning === '80' && (
        <Notice kind="warn">
          {translate(
            'You had used 80% of your Sibbo minutes when this meeting started. This meeting always finishes.',
          )}
        </Notice>
      )}
      {startCheck?.warning === '100' && (
        <Notice kind="warn">
          {translate(
            'You had used all of your own Sibbo minutes when this meeting started. This meeting always finishes.',
          )}
        </Notice>
      )}
      {startCheck?.allowance === 'sample' && (
        <p className={`${text.small} ${text.muted}`}>
          {translate(
            'Sample minutes: this Sibbo is not connected to Halvo Account, so nothing here is billed.',
          )}
        </p>
      )}
      {autoEnd?.warning && (
        <Notice kind="warn">
          {autoEnd.reason === 'silence'
            ? translate(
                'Sibbo has heard nothing for a while. It ends this meeting at {time} unless something more is said.',
                { time },
              )
            : translate('Meetings end after 4 hours: this one ends at {time}.', { time })}
        </Notice>
      )}
    </>
  );
}

/**
 * Gives false for no pauses, so no empty list with a label is left for screen readers. A pause
 * that is still open is listed too. The start serves as the key, so two pauses of one meeting must
 * not share it.
 */
const PauseList = ({ pauses }: Pick<SibboMeeting, 'pauses'>) =>
  pauses.length > 0 && (
    <ul aria-label={translate('Paused')} className={style.pauses}>
      {pauses.map((pause) => (
        <li key={pause.from}>
          <Pause />
          {quietPauseLine(pause)}
        </li>
      ))}
    </ul>
  );
