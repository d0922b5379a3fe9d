import { Mic, RotateCw, Square } from 'lucide-react';
import { keepFocusProps } from '../compose/keep-focus.ts';
import { classes } from '../look/classes.ts';
import { askQimoConsent } from '../qimo-consent.ts';
import { useStorePart } from '../store.ts';
import { IconButton } from '../ui/button.tsx';
import { Spinner } from '../ui/loading.tsx';
import { useToast } from '../ui/toasts.tsx';
import { translate } from '../words.ts';
import style from './dictation.module.css';
import { type DictationState, dictationInto, type Polished } from './dictation.ts';
import { polishText } from './polish-text.ts';
import { type PolishAs, useDictationOn, usePolishSettings } from './queries.ts';
import { canRecord } from './record-sound.ts';
import { clockText } from './recordings.ts';
import { useDictationRecorder, useIsDictating } from './use-dictation-recorder.ts';
import { type HeardText, lastPolishOf, putSpoken, type WrittenText } from './written-text.ts';

type DictateButtonProps = {
  text: WrittenText;
  /** Where the words go: where one writes, or behind everything. */
  where?: 'caret' | 'end';
  /** Hears what was written, so that a word of it can be put right. */
  heard?: HeardText;
  /** People may have their words polished at once: as a chat message or as an e-mail. */
  polishAs?: PolishAs;
  /** The microphone is about to be in use. */
  isWaiting?: boolean;
};

/** Talking instead of typing. Nothing where the team has not switched Voice on, or the browser cannot record. */
export function DictateButton(props: DictateButtonProps) {
  const isOn = useDictationOn();
  // Whoever is speaking finishes, also when the page has to ask anew whether they may.
  const isSpeaking = useIsDictating(props.text.place);
  return (isOn || isSpeaking) && canRecord() ? <Dictate {...props} /> : null;
}

/** At so many seconds before its end it asks to come to one. */
const ENDING_SECONDS = 15;
/** For how long the words that found no room can be had. */
const REST_MS = 60_000;

function Dictate({ text, where = 'caret', heard, polishAs, isWaiting = false }: DictateButtonProps) {
  const toast = useToast();
  const dictation = dictationInto(text.place);
  const { state, unwritten, most, start, stop } = dictation;
  const is = useStorePart(state, (now) => now.is);
  const seconds = useStorePart(state, secondsIn);
  const isUnwritten = useStorePart(unwritten, (sound) => sound !== null);
  const polish = usePolishing(polishAs);
  useDictationRecorder(dictation, {
    onText: (spoken, said) => {
      heard?.set(spoken);
      const box = text.box.current;
      const put = box && putSpoken(box, spoken, where, said);
      if (!put) {
        text.addLate?.(spoken);
        return;
      }
      const canUndo = spoken !== said && (box.maxLength < 0 || put.asSaid.length <= box.maxLength);
      if (canUndo) lastPolishOf(text.place).set({ before: put.asSaid, after: box.value });
      if (put.rest) tellRest(put.rest);
    },
    onLateText: text.addLate,
    polish,
  });
  function tellRest(rest: string) {
    const copy = {
      label: translate('Copy the rest'),
      // Where nothing can be copied, it can be read.
      onClick: () => void navigator.clipboard.writeText(rest).catch(() => toast(rest, 'error')),
      until: Date.now() + REST_MS,
    };
    toast(translate('The box is full: only the words that fit were added.'), 'error', copy);
  }

  if (is === 'recording') {
    const label = translate('Stop and write down what you said');
    return (
      <IconButton
        {...keepFocusProps}
        size="sm"
        label={label}
        title={translate('Stop. It stops by itself after {time}.', { time: clockText(most) })}
        className={classes(style.talking, most - seconds <= ENDING_SECONDS && style.ending)}
        icon={
          <>
            <Square fill="currentColor" />
            <b>{clockText(seconds)}</b>
            <span>{` / ${clockText(most)}`}</span>
          </>
        }
        onClick={stop}
      />
    );
  }
  if (is === 'polishing' || is === 'sending') {
    const isPolishing = is === 'polishing';
    return (
      <IconButton
        {...keepFocusProps}
        size="sm"
        label={isPolishing ? translate('Polishing what you said') : translate('Writing down what you said')}
        title={isPolishing ? translate('Polishing what you said…') : translate('Writing down what you said…')}
        disabled
        aria-busy
        className={classes(style.busy, isPolishing && style.polishing)}
        icon={
          <>
            <Spinner />
            {isPolishing && translate('Polishing…')}
          </>
        }
      />
    );
  }
  return (
    <IconButton
      {...keepFocusProps}
      size="sm"
      label={isUnwritten ? translate('Write down what you said before') : translate('Talk instead of typing')}
      icon={isUnwritten ? <RotateCw /> : <Mic />}
      className={isUnwritten ? style.unwritten : undefined}
      disabled={isWaiting}
      onClick={() => void start()}
    />
  );
}

const secondsIn = (state: DictationState) => (state.is === 'recording' ? Math.floor(state.seconds) : 0);

/** Polishes what is dictated, for people who want that. When it fails, their words are in as they said them. */
function usePolishing(as: PolishAs | undefined): ((spoken: string) => Promise<Polished>) | undefined {
  const settings = usePolishSettings().data;
  const toast = useToast();
  if (!as || !settings?.available || !settings.autoPolish) return undefined;
  return async (spoken) => {
    try {
      return { text: await polishText(spoken, { as, tone: settings.tone }) };
    } catch (error) {
      const afterwards = () => {
        if (askQimoConsent(error)) return;
        toast(translate('Could not polish it just now: your words are in as you said them.'), 'error');
      };
      return { text: spoken, afterwards };
    }
  };
}
