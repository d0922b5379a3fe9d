/*
 * Shows the recorder in a modal, with one step for each phase that the shared recorder state goes
 * through. The outer component stays mounted while the modal is closed, so it can still react to a
 * link or a meeting left open. `Content` begins anew with each phase or meeting, and within the
 * last phase it switches between the summary and the transcript.
 */
import { Mic, X } from 'lucide-react';
import { useCallback, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { inEnglish } from '#shared/words.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import { recorderController } from '../recorder/controller.ts';
import { RecorderAnnounceStep } from '../recorder/steps/announce-step.tsx';
import { RecorderLiveStep } from '../recorder/steps/live-step.tsx';
import { RecordingPill } from '../recorder/steps/recording-pill.tsx';
import { RecorderSetupStep } from '../recorder/steps/setup-step.tsx';
import { MeetingResult } from '../result/meeting-result.tsx';
import { MeetingSavedStep } from '../result/saved-step.tsx';
import { useRecorderState } from '../state.ts';
import { TranscriptOpener } from '../transcript/opener.ts';
import { TranscriptScreen } from '../transcript/transcript-screen.tsx';
import style from './dialog.module.css';
import { useAskedMeeting, useLeftMeeting, useWaitingSound } from './opening.ts';

/** The recorder of meetings in a room. It may be closed while a recording goes on: then a pill stands for it. */
export function MeetingRecorderDialog() {
  // These run out here and not in `Content`, because they have work to do while the phase is still
  // `closed`.
  useAskedMeeting();
  useLeftMeeting();
  useWaitingSound();
  // A minimized recorder keeps its phase: the modal goes away, and the recording does not depend
  // on it.
  const { phase, minimized, meetingId } = useRecorderState();
  const titleId = useId();
  return (
    <>
      <Modal
        open={phase !== 'closed' && !minimized}
        onDismiss={recorderController.close}
        labelledBy={titleId}
        className={style.dialog}
      >
        {/* Each step begins at its top, and whoever goes by keyboard with it. */}
        <Content key={`${phase} ${meetingId}`} titleId={titleId} />
      </Modal>
      <RecordingPill />
    </>
  );
}

/**
 * Its key holds the phase and the meeting, so a new step starts with no transcript open and no
 * remembered place.
 */
function Content({ titleId }: { titleId: string }) {
  const { phase, meetingId, meeting } = useRecorderState();
  const heading = useRef<HTMLHeadingElement>(null);
  const body = useRef<HTMLDivElement>(null);
  // The place in the summary to return to: how far it was scrolled and what had the focus. It is
  // null until a transcript is first opened, which keeps the layout effect from acting on mount.
  const left = useRef<{ top: number; link: Element | null } | null>(null);
  /** The transcript is open, at a line or at its top. */
  const [reading, setReading] = useState<{ at: number | null } | null>(null);
  useEffect(() => heading.current?.focus({ preventScroll: true }), []);
  // Measures before the state changes, since hiding the summary would lose both the scroll
  // position and the focus.
  const open = useCallback((at: number | null) => {
    left.current = { top: body.current?.scrollTop ?? 0, link: document.activeElement };
    setReading({ at });
  }, []);
  const isReading = reading !== null;
  // Runs before the browser paints, so no jump is seen. Opened from a summary scrolled to 640, the
  // transcript starts at 0, and going back scrolls to 640 again.
  useLayoutEffect(() => {
    if (!left.current) return;
    const { top, link } = left.current;
    body.current?.scrollTo({ top: isReading ? 0 : top });
    // What was pressed is out of sight now, or back again.
    const next = isReading ? heading.current : link;
    // The remembered element may be null or not an HTML element; then the focus is left where it
    // is.
    if (next instanceof HTMLElement) next.focus({ preventScroll: true });
  }, [isReading]);
  const title = () => {
    if (isReading) return translate('Transcript');
    return phase === 'done' ? translate('Meeting summary') : translate('Record with Sibbo');
  };
  // The summary is hidden, not unmounted, while the transcript is read, so the pressed link still
  // exists to take the focus back. `reading` is tested as an object because its `at` may be null,
  // for the top, or 0.
  return (
    <div className={style.sheet}>
      <header className={style.head}>
        <Mic />
        <h2 id={titleId} ref={heading} tabIndex={-1}>
          {title()}
        </h2>
        <IconButton
          label={phase === 'recording' ? translate('Hide (Sibbo keeps recording)') : inEnglish('Close')}
          icon={<X />}
          onClick={recorderController.close}
        />
      </header>
      <div ref={body} className={style.body}>
        {phase === 'setup' && <RecorderSetupStep />}
        {phase === 'announce' && <RecorderAnnounceStep />}
        {phase === 'recording' && <RecorderLiveStep />}
        {phase === 'ending' && <MeetingSavedStep meeting={meeting} sending />}
        {phase === 'done' && meetingId && (
          <>
            <div hidden={isReading}>
              <TranscriptOpener value={open}>
                <MeetingResult key={meetingId} meetingId={meetingId} />
              </TranscriptOpener>
            </div>
            {reading && (
              <TranscriptScreen
                key={reading.at}
                meetingId={meetingId}
                at={reading.at}
                onBack={() => setReading(null)}
              />
            )}
          </>
        )}
      </div>
    </div>
  );
}
