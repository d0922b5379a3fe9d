/**
 * Speaking into one text. Recording ends with the button that began it. What was said by then is written down wherever its
 * speaker goes meanwhile, and comes to the text that it was spoken into.
 */
import { TRANSCRIBE_LIMITS } from '#shared/vocabulary/dictation.ts';
import { QIMO_VOICE_LIMITS } from '#shared/vocabulary/qimo-asks.ts';
import { ApiError, wasRefused } from '../api.ts';
import { createStore, type Readable } from '../store.ts';
import { errorText } from '../ui/errors.ts';
import type { useToast } from '../ui/toasts.tsx';
import { translate } from '../words.ts';
import { type SpeechPath, transcribeRecording } from './queries.ts';
import { type Recording, recordSound, type Sound } from './record-sound.ts';
import { microphoneErrorText, pickRecordingType, TRANSCRIBABLE_TYPES } from './recordings.ts';

export type DictationState =
  | { is: 'idle' }
  /** The browser asks for the microphone. */
  | { is: 'starting' }
  | { is: 'recording'; seconds: number }
  | { is: 'sending' }
  | { is: 'polishing' };

/** Polished words, or those that were said; `afterwards` tells why after they are in their place. */
export type Polished = { text: string; afterwards?: () => void };

/** The button, or whatever else shows the dictation. */
export type Speaker = {
  onText: (spoken: string) => void;
  /** Takes the words once nothing shows the dictation any more. */
  onLateText?: ((spoken: string) => void) | undefined;
  /** Answers nothing where the words stay as they are. */
  polish?: (spoken: string) => Promise<Polished> | undefined;
  toast: ReturnType<typeof useToast>;
};

export type Dictation = {
  state: Readable<DictationState>;
  /** The last words were sample words. */
  isSample: Readable<boolean>;
  /** Seconds. */
  most: number;
  start: () => Promise<void>;
  stop: () => void;
  /** Returns what ends it. */
  showIn: (speaker: Speaker) => () => void;
};

const IDLE = { is: 'idle' } as const;
const LEAST_SECONDS = 0.6;
/** For how long a recording that could not be sent can be sent again. */
const AGAIN_MS = 60_000;

export function createDictation(path: SpeechPath): Dictation {
  const most = path === '/voice/transcribe' ? TRANSCRIBE_LIMITS.seconds : QIMO_VOICE_LIMITS.seconds;
  const state = createStore<DictationState>(IDLE);
  const isSample = createStore(false);
  /** Those that show it now, the latest last. */
  let speakers: readonly Speaker[] = [];
  let latest: Speaker | undefined;
  let recording: Recording | undefined;
  const tell: Speaker['toast'] = (...toast) => latest?.toast(...toast);

  async function start(): Promise<void> {
    if (state.get() !== IDLE) return;
    state.set({ is: 'starting' });
    const mimeType = pickRecordingType();
    try {
      recording = await recordSound({
        audio: true,
        recorder: mimeType ? { mimeType } : {},
        mostSeconds: most,
        onTime: (seconds) => recording && state.set({ is: 'recording', seconds }),
      });
    } catch (error) {
      state.set(IDLE);
      tell(microphoneErrorText(error), 'error');
      return;
    }
    if (speakers.length > 0) state.set({ is: 'recording', seconds: 0 });
    else recording.cancel();
    const sound = await recording.sound;
    recording = undefined;
    const problem = sound && problemWith(sound);
    if (problem) tell(problem, 'error');
    if (sound && !problem) await writeDown(sound);
    else state.set(IDLE);
  }

  async function writeDown(sound: Sound): Promise<void> {
    state.set({ is: 'sending' });
    try {
      const seconds = Math.min(most, Math.max(0.5, roundedSeconds(sound)));
      const { text, engine } = await transcribeRecording(path, sound.bytes, seconds);
      isSample.set(engine.demo);
      if (text === '')
        tell(translate('No words were heard. Try again a little closer to the microphone.'), 'error');
      else await deliver(text);
      if (engine.demo) {
        tell(translate('Sample words were added: talking is not set up yet, so this is not what you said.'));
      }
    } catch (error) {
      tellFailure(error, sound);
    } finally {
      state.set(IDLE);
    }
  }

  async function writeDownLater(sound: Sound): Promise<void> {
    await untilIdle(state);
    await writeDown(sound);
  }

  async function deliver(spoken: string): Promise<void> {
    let polished: Polished = { text: spoken };
    const polishing = latest?.polish?.(spoken);
    if (polishing) {
      state.set({ is: 'polishing' });
      polished = await polishing;
    }
    if (speakers.length > 0) latest?.onText(polished.text);
    else latest?.onLateText?.(polished.text);
    polished.afterwards?.();
  }

  function tellFailure(error: unknown, sound: Sound): void {
    if (error instanceof ApiError && error.status === 413) {
      tell(translate('That recording is too long. Please keep it shorter.'), 'error');
    } else if (wasRefused(error)) tell(error.message, 'error');
    else {
      const again = {
        label: translate('Try again'),
        onClick: () => void writeDownLater(sound),
        until: Date.now() + AGAIN_MS,
      };
      tell(errorText(error), 'error', again);
    }
  }

  return {
    state,
    isSample,
    most,
    start,
    stop: () => recording?.finish(),
    showIn: (speaker) => {
      speakers = [...speakers, speaker];
      latest = speaker;
      return () => {
        speakers = speakers.filter((other) => other !== speaker);
        latest = speakers.at(-1) ?? speaker;
        if (speakers.length === 0) recording?.cancel();
      };
    },
  };
}

const roundedSeconds = ({ seconds }: Sound) => Math.round(seconds * 10) / 10;

function problemWith(sound: Sound): string | undefined {
  if (sound.bytes.size === 0 || roundedSeconds(sound) < LEAST_SECONDS) {
    return translate('That was too short to hear anything. Hold on a moment longer.');
  }
  if (TRANSCRIBABLE_TYPES.includes(sound.bytes.type)) return undefined;
  return translate('This browser records sound in a format we cannot read yet. Please type instead.');
}

/** Somebody may be speaking again by then. */
function untilIdle(state: Readable<DictationState>): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (state.get().is !== 'idle') return;
      stop();
      resolve();
    };
    const stop = state.subscribe(look);
    look();
  });
}

const dictations = new WeakMap<object, Dictation>();

/** The one dictation into a text, whichever box shows that. `place` stands for the text, as its store does. */
export function dictationInto(place: object): Dictation {
  const dictation = dictations.get(place) ?? createDictation('/voice/transcribe');
  dictations.set(place, dictation);
  return dictation;
}
