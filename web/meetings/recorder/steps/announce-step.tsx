/*
 * Shows the words that a room has to hear before anything is recorded, and starts the recording
 * once the person confirms them. The hook compares the meeting's words with the usual text: where
 * they match, it plays the sound as the step appears and offers to play it again, and otherwise
 * the person is asked to read them out. Both buttons at the end hand over to the recorder
 * controller, whose progress and errors come back through the shared recorder state.
 */
import { Volume2 } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import { meetingAnnouncementSound, meetingAnnouncementText } from '#shared/vocabulary/meetings.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useRecorderState } from '../../state.ts';
import { recorderController } from '../controller.ts';
import { RecorderStage } from './stage.tsx';
import style from './steps.module.css';

/** Sibbo says the usual words itself, once of its own accord. */
function useAnnouncementSound(words: string) {
  // The sound holds the usual words only, so any other wording has to be said by the person.
  const spoken = words === meetingAnnouncementText;
  const sound = useRef<HTMLAudioElement | null>(null);
  const [playing, setPlaying] = useState(false);
  const play = useCallback(() => {
    // Made at the first play and then kept, so that playing again adds no second voice and no
    // second listener.
    if (!sound.current) {
      sound.current = new Audio(meetingAnnouncementSound);
      sound.current.addEventListener('ended', () => setPlaying(false));
    }
    // A sound that was cut off would otherwise go on from where it stopped.
    sound.current.currentTime = 0;
    setPlaying(true);
    // Some browsers play nothing before a press; the person can say it, too.
    sound.current.play().catch(() => setPlaying(false));
  }, []);
  useEffect(() => {
    if (!spoken) return undefined;
    play();
    // Without this the voice would go on after the step is gone, or after the words have changed.
    return () => {
      sound.current?.pause();
      setPlaying(false);
    };
  }, [spoken, play]);
  return { spoken, playing, play };
}

export function RecorderAnnounceStep() {
  const { meeting, error, busy } = useRecorderState();
  // Empty while no meeting is there, which keeps the start button disabled.
  const words = meeting?.announcement.text ?? '';
  const { spoken, playing, play } = useAnnouncementSound(words);
  return (
    <div className={style.step}>
      <RecorderStage />
      <section className={style.announcement}>
        <h3>
          <Volume2 />
          {spoken
            ? translate('Sibbo says this to everyone in the room')
            : translate('Say this out loud to everyone in the room')}
        </h3>
        <blockquote dir="auto">{words}</blockquote>
        {spoken && (
          <Button size="sm" variant="secondary" disabled={playing} onClick={play}>
            {translate('Play again')}
          </Button>
        )}
      </section>
      <p className={`${text.small} ${text.soft}`}>
        {translate(
          'Sibbo records nothing until you confirm you said it. You are responsible for following the recording laws where you are; some places need everyone’s agreement.',
        )}
      </p>
      {error && <Notice kind="error">{error}</Notice>}
      <div className={style.buttons}>
        <Button
          block
          size="lg"
          busy={busy}
          disabled={words === ''}
          onClick={() => void recorderController.announced()}
        >
          {spoken ? translate('Everyone heard it. Start recording') : translate('I said it. Start recording')}
        </Button>
        <Button block variant="ghost" disabled={busy} onClick={() => void recorderController.cancel()}>
          {translate('Cancel')}
        </Button>
      </div>
    </div>
  );
}
