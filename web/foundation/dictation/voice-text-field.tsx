/*
 * Puts a microphone button under a text box and adds what was said to the end of the text. The
 * button keeps one dictation and draws itself from that dictation's stores: a running clock with a
 * stop button while recording, otherwise the button that starts it. Spoken words come back through
 * `onText`; the field joins them to its current value and hands the result to `onChange`, so the
 * parent stays the owner of the text. Where the browser cannot record, no button appears.
 */
import { Mic } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { useStore, useStorePart } from '../store.ts';
import { Badge } from '../ui/badge.tsx';
import { Button } from '../ui/button.tsx';
import { TextArea } from '../ui/fields.tsx';
import { translate } from '../words.ts';
import style from './dictation.module.css';
import { createDictation } from './dictation.ts';
import { canRecord } from './record-sound.ts';
import { clockText } from './recordings.ts';
import { useDictationRecorder } from './use-dictation-recorder.ts';
import { withSpoken } from './written-text.ts';

type MicButtonProps = {
  onText: (spoken: string) => void;
  label?: string;
  /** Hears when recording begins and ends. */
  onRecording?: ((isRecording: boolean) => void) | undefined;
};

/** Lets people say what they want of Halvo Qimo. */
export function MicButton(props: MicButtonProps) {
  return canRecord() ? <Microphone {...props} /> : null;
}

function Microphone({ onText, label = translate('Talk instead of typing'), onRecording }: MicButtonProps) {
  // The initializer runs for the first drawing only. Called straight in the body, it would make a
  // new dictation with each drawing, and the running one would be lost.
  const [dictation] = useState(() => createDictation('/ketto-ai/voice'));
  const { state, most, isSample, unwritten, start, stop } = dictation;
  useDictationRecorder(dictation, { onText });
  const is = useStorePart(state, (now) => now.is);
  // Whole seconds are enough for the clock: 7.25, 7.5 and 7.75 all give 7, so this value changes
  // once a second at most.
  const seconds = useStorePart(state, (now) => (now.is === 'recording' ? Math.floor(now.seconds) : 0));
  const isRecording = is === 'recording';
  const tell = useEffectEvent((now: boolean) => onRecording?.(now));
  // The cleanup tells `false` when recording ends and also when the button is taken away in the
  // middle of it, so a listener is not left believing that somebody still speaks. As `tell` is an
  // effect event, a new `onRecording` function does not run this again.
  useEffect(() => {
    if (!isRecording) return undefined;
    tell(true);
    return () => tell(false);
  }, [isRecording]);
  const hasSample = useStore(isSample);
  const isUnwritten = useStorePart(unwritten, (sound) => sound !== null);

  if (isRecording) {
    return (
      <span role="group" aria-label={translate('Recording')} className={style.recording}>
        <i />
        <span>
          {clockText(seconds)} <small>{translate('of {max}', { max: clockText(most) })}</small>
        </span>
        <Button autoFocus size="sm" onClick={stop}>
          {translate('Stop')}
        </Button>
      </span>
    );
  }
  const isBusy = is === 'sending';
  const idleLabel = isUnwritten ? translate('Write down what you said before') : label;
  return (
    <>
      <Button variant="secondary" size="sm" busy={isBusy} icon={<Mic />} onClick={() => void start()}>
        {isBusy ? translate('Writing down what you said…') : idleLabel}
      </Button>
      {hasSample && is === 'idle' && (
        <Badge tone="warn">{translate('Sample words, not what you said')}</Badge>
      )}
    </>
  );
}

type VoiceTextFieldProps = Omit<ComponentProps<typeof TextArea>, 'value' | 'onChange'> & {
  value: string;
  onChange: (text: string) => void;
  onRecording?: (isRecording: boolean) => void;
  hint?: ReactNode;
  /** What stands beside the button that lets people talk. */
  beside?: ReactNode;
};

/** A field for longer texts that one can also say. */
export function VoiceTextField({
  value,
  onChange,
  onRecording,
  maxLength,
  beside,
  ...field
}: VoiceTextFieldProps) {
  // The joined text is cut here because `maxLength` on a box holds back typing, not a value set by
  // code. With a limit of 10, “Hello ” and “world” give “Hello worl”; without a limit, `slice(0,
  // undefined)` keeps everything.
  return (
    <div>
      <TextArea {...field} {...{ value, maxLength }} onChange={({ target }) => onChange(target.value)} />
      <div className={style.talk}>
        <MicButton
          onRecording={onRecording}
          onText={(spoken) => onChange(withSpoken(value, spoken).slice(0, maxLength))}
        />
        {beside}
      </div>
    </div>
  );
}
