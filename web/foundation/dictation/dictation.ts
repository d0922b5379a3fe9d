/**
 * Speaking into one text. Recording ends with the button that began it. What was said by then is written down wherever its
 * speaker goes meanwhile, and comes to the text that it was spoken into. A recording that could not be written down waits in
 * the page until it is; nothing of it stays on the device.
 */
import { TRANSCRIBE_LIMITS } from '#shared/vocabulary/dictation.ts';
import { QIMO_VOICE_LIMITS } from '#shared/vocabulary/qimo-asks.ts';
import { ApiError, shownMember } from '../api.ts';
import { newClientKey } from '../client-key.ts';
import { askBeforeLeaving } from '../device/ask-before-leaving.ts';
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
  /** `said`: the same words before they were polished. */
  onText: (spoken: string, said: string) => void;
  /** Takes the words once nothing shows the dictation any more. */
  onLateText?: ((spoken: string) => void) | undefined;
  polish?: ((spoken: string) => Promise<Polished>) | undefined;
  toast: ReturnType<typeof useToast>;
};

export type Dictation = {
  state: Readable<DictationState>;
  /** The last words were sample words. */
  isSample: Readable<boolean>;
  /** What was said before and is not written down yet. `start` does that first. */
  unwritten: Readable<Sound | null>;
  /** Seconds. */
  most: number;
  start: () => Promise<void>;
  stop: () => void;
  /** `speaker` tells how it is at that moment. Returns what ends it. */
  showIn: (speaker: () => Speaker) => () => void;
};

const IDLE = { is: 'idle' } as const;
const LEAST_SECONDS = 0.6;
/** Too long, or nothing that can be read: no second try changes that. */
const HOPELESS: readonly number[] = [413, 415, 422];

export function createDictation(path: SpeechPath): Dictation {
  const most = path === '/voice/transcribe' ? TRANSCRIBE_LIMITS.seconds : QIMO_VOICE_LIMITS.seconds;
  const state = createStore<DictationState>(IDLE);
  const isSample = createStore(false);
  const id = newClientKey();
  const unwritten = createStore<Sound | null>(null);
  /** Those that show it now, the latest last. */
  let speakers: readonly (() => Speaker)[] = [];
  let latest: (() => Speaker) | undefined;
  let recording: Recording | undefined;
  /** The recording ended because nothing showed it any more. */
  let wasLeft = false;
  /** Whose words they are: those said in one organization are not written down, or polished, in another. */
  let whose = shownMember.get();
  const isElsewhere = () => whose !== shownMember.get();
  const tell: Speaker['toast'] = (...toast) => latest?.().toast(...toast);
  const isAtStake = () => unwritten.get() !== null || !['idle', 'starting'].includes(state.get().is);
  for (const store of [state, unwritten]) store.subscribe(() => askBeforeLeaving(state, isAtStake(), whose));

  async function start(): Promise<void> {
    if (state.get() !== IDLE) return;
    const earlier = unwritten.get();
    if (earlier) await writeDown(earlier);
    else await record();
  }

  async function record(): Promise<void> {
    whose = shownMember.get();
    state.set({ is: 'starting' });
    wasLeft = false;
    const mimeType = pickRecordingType();
    let begun: Recording;
    try {
      begun = await recordSound({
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
    recording = begun;
    if (speakers.length > 0) state.set({ is: 'recording', seconds: 0 });
    else begun.cancel();
    const sound = await begun.sound;
    recording = undefined;
    const problem = sound && problemWith(sound);
    if (sound && !problem && !wasLeft) {
      await writeDown(sound);
      return;
    }
    state.set(IDLE);
    if (problem && !wasLeft) tell(problem, 'error');
    if (sound && !problem) {
      const why = translate('You left while you were talking. It is not written down yet.');
      keep(sound, why, translate('Write it down'));
    }
  }

  async function writeDown(sound: Sound): Promise<void> {
    if (isElsewhere()) {
      state.set(IDLE);
      const why = translate('You said this in another organization. Go back there to have it written down.');
      keep(sound, why, translate('Try again'));
      return;
    }
    state.set({ is: 'sending' });
    try {
      const seconds = Math.min(most, Math.max(0.5, roundedSeconds(sound)));
      const { text, engine } = await transcribeRecording(path, sound.bytes, seconds);
      isSample.set(engine.demo);
      if (text === '')
        tell(translate('No words were heard. Try again a little closer to the microphone.'), 'error');
      else await deliver(text);
      unwritten.set(null);
      if (engine.demo) {
        tell(translate('Sample words were added: talking is not set up yet, so this is not what you said.'));
      }
    } catch (error) {
      tellFailure(error, sound);
    } finally {
      state.set(IDLE);
    }
  }

  async function deliver(said: string): Promise<void> {
    const polish = isElsewhere() ? undefined : latest?.().polish;
    let polished: Polished = { text: said };
    if (polish) {
      state.set({ is: 'polishing' });
      polished = await unlessPageEnds(polish(said), polished);
    }
    const speaker = latest?.();
    if (speakers.length > 0) speaker?.onText(polished.text, said);
    else speaker?.onLateText?.(polished.text);
    polished.afterwards?.();
  }

  function tellFailure(error: unknown, sound: Sound): void {
    if (!(error instanceof ApiError) || !HOPELESS.includes(error.status)) {
      keep(sound, errorText(error), translate('Try again'));
      return;
    }
    unwritten.set(null);
    const isLong = error.status === 413;
    tell(isLong ? translate('That recording is too long. Please keep it shorter.') : error.message, 'error');
  }

  function keep(sound: Sound, why: string, label: string): void {
    unwritten.set(sound);
    const onClick = () => {
      // It may be under way by now, or done.
      if (unwritten.get() === sound) void start();
    };
    // For a moment wherever the speaker is, and where they spoke until it is done.
    tell(why, 'error', { label, onClick }, id);
  }

  /** The microphone goes off. What was said waits where a text can take it later. */
  function leave(): void {
    if (speakers.length > 0 || !recording) return;
    wasLeft = true;
    if (latest?.().onLateText) recording.finish();
    else recording.cancel();
  }

  return {
    state,
    isSample,
    unwritten,
    most,
    start,
    stop: () => {
      recording?.finish();
      // From here on it is written down wherever its speaker goes.
      recording = undefined;
    },
    showIn: (speaker) => {
      speakers = [...speakers, speaker];
      latest = speaker;
      return () => {
        speakers = speakers.filter((other) => other !== speaker);
        latest = speakers.at(-1) ?? speaker;
        // Another box may show the same text at once, such as a larger one.
        setTimeout(leave);
      };
    },
  };
}

/** A page that goes away waits for nothing: then it is `otherwise`, at once. */
async function unlessPageEnds<Result>(work: Promise<Result>, otherwise: Result): Promise<Result> {
  const over = new AbortController();
  const ending = new Promise<Result>((resolve) => {
    addEventListener('pagehide', () => resolve(otherwise), { signal: over.signal });
  });
  try {
    return await Promise.race([work, ending]);
  } finally {
    over.abort();
  }
}

const roundedSeconds = ({ seconds }: Sound) => Math.round(seconds * 10) / 10;

function problemWith(sound: Sound): string | undefined {
  if (sound.bytes.size === 0 || roundedSeconds(sound) < LEAST_SECONDS) {
    return translate('That was too short to hear anything. Hold on a moment longer.');
  }
  if (TRANSCRIBABLE_TYPES.includes(sound.bytes.type)) return undefined;
  return translate('This browser records sound in a format we cannot read yet. Please type instead.');
}

const dictations = new WeakMap<object, Dictation>();

/** The one dictation into a text, whichever box shows that. `place` stands for the text, as its store does. */
export function dictationInto(place: object): Dictation {
  const dictation = dictations.get(place) ?? createDictation('/voice/transcribe');
  dictations.set(place, dictation);
  return dictation;
}
