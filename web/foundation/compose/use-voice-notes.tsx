import { AudioLines, Check, Trash2 } from 'lucide-react';
import { type MouseEvent, type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { minutesText } from '../countdown.tsx';
import { useAskBeforeLeaving } from '../device/ask-before-leaving.ts';
import { useIsDictating } from '../dictation/use-dictation-recorder.ts';
import { createStore, type Store, useStore } from '../store.ts';
import { IconButton } from '../ui/button.tsx';
import { translate } from '../words.ts';
import style from './compose-box.module.css';
import { keepFocusProps } from './keep-focus.ts';
import {
  canRecordVoiceNotes,
  microphoneErrorText,
  type NoteRecording,
  startRecording,
} from './voice-notes.ts';

export type VoiceNotes = {
  /** Starts one. Absent where the browser records nothing. */
  button: ReactNode;
  /** Stands in place of the text box's tools while somebody speaks. */
  bar: ReactNode;
  /** Stands under the box. */
  error: ReactNode;
  /** The browser asks for the microphone. */
  isStarting: boolean;
};

type State = { seconds: number | null; isStarting: boolean; error: string };
const IDLE: State = { seconds: null, isStarting: false, error: '' };

const recordings = new WeakMap<object, Store<boolean>>();
function isRecordingAt(place: object): Store<boolean> {
  const isRecording = recordings.get(place) ?? createStore(false);
  recordings.set(place, isRecording);
  return isRecording;
}

/** Somebody dictates or records a voice note there: what is sent now would go without it. */
export function useIsSpeaking(place: object): boolean {
  const isRecording = useStore(isRecordingAt(place));
  return useIsDictating(place) || isRecording;
}

type VoiceNoteOptions = {
  /** As `WrittenText` names it. */
  place: object;
  /** Takes the finished recording, also when the box has gone: what somebody said until they left is kept. */
  onNote: (note: File) => void;
};

/** Lets people speak where they write. */
export function useVoiceNotes(
  box: RefObject<HTMLTextAreaElement | null>,
  { place, onNote }: VoiceNoteOptions,
): VoiceNotes {
  const [isPossible] = useState(canRecordVoiceNotes);
  // A voice note would take the place of that.
  const isDictating = useIsDictating(place);
  const [{ seconds, isStarting, error }, setState] = useState(IDLE);
  const recording = useRef<NoteRecording | null>(null);
  const hasLeft = useRef(false);
  useEffect(() => {
    hasLeft.current = false;
    return () => {
      hasLeft.current = true;
      recording.current?.finish();
    };
  }, []);
  useAskBeforeLeaving(seconds !== null);

  const done = useRef<HTMLButtonElement>(null);
  const goOnByKeys = useGoOnByKeys(seconds !== null, done, box);

  async function start() {
    isRecordingAt(place).set(true);
    setState({ ...IDLE, isStarting: true });
    try {
      const begun = await startRecording((now) => setState({ ...IDLE, seconds: now }));
      recording.current = begun;
      if (hasLeft.current) begun.cancel();
      else setState({ ...IDLE, seconds: 0 });
      const note = await begun.file;
      setState(IDLE);
      if (note) onNote(note);
    } catch (failure) {
      setState({ ...IDLE, error: microphoneErrorText(failure) });
    } finally {
      isRecordingAt(place).set(false);
    }
  }
  return {
    button: isPossible && (
      <IconButton
        {...keepFocusProps}
        size="sm"
        label={translate('Record a voice note')}
        icon={<AudioLines />}
        disabled={isStarting || isDictating}
        onClick={(press) => {
          goOnByKeys(press);
          void start();
        }}
      />
    ),
    bar: seconds !== null && (
      <div className={style.tools}>
        <IconButton
          size="sm"
          label={translate('Delete the recording')}
          icon={<Trash2 />}
          onClick={(press) => {
            goOnByKeys(press);
            recording.current?.cancel();
          }}
        />
        <i className={style.recording} />
        <time>{minutesText(seconds)}</time>
        <span role="status">{translate('Recording a voice note')}</span>
        <IconButton
          ref={done}
          size="sm"
          label={translate('Done: attach the voice note')}
          title={translate('Done|button')}
          icon={<Check />}
          className={style.done}
          onClick={(press) => {
            goOnByKeys(press);
            recording.current?.finish();
          }}
        />
      </div>
    ),
    error: error && (
      <p role="alert" className={style.error}>
        {error}
      </p>
    ),
    isStarting,
  };
}

/**
 * The buttons make way for each other. Whoever pressed one by keyboard finds the focus where they go on. Returns what
 * hears of each press.
 */
function useGoOnByKeys(
  isRecording: boolean,
  done: RefObject<HTMLElement | null>,
  box: RefObject<HTMLElement | null>,
): (press: MouseEvent) => void {
  const isByKeys = useRef(false);
  useEffect(() => {
    const next = isRecording ? done.current : box.current;
    if (isByKeys.current) next?.focus({ preventScroll: true });
  }, [isRecording, done, box]);
  return ({ detail }) => {
    isByKeys.current = detail === 0;
  };
}
