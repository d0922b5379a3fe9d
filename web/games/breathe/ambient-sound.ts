/** The sound of a scene, made of noise, filters and slow tones. */
import type { BreathingScene } from './breathing.ts';

export type AmbientSound = {
  start: (scene: BreathingScene) => void;
  stop: () => void;
  /** Whether there is anything to offer: the browser has sound, and no start has failed. */
  available: () => boolean;
};

const LEVEL = 0.6;
/** How slowly it comes and goes: the time constants of an approach, in seconds. */
const COMES = 0.8;
const GOES = 0.4;
const FADE_MS = 1500;
const NOISE_SECONDS = 4;

type Playing = { master: GainNode; sources: readonly AudioScheduledSourceNode[] };

type OldWindow = { AudioContext?: typeof AudioContext; webkitAudioContext?: typeof AudioContext };
const audioContextType = () => (window as OldWindow).AudioContext ?? (window as OldWindow).webkitAudioContext;

export function createAmbientSound(): AmbientSound {
  let context: AudioContext | null = null;
  let playing: Playing | null = null;
  let fading = 0;
  let hasFailed = false;

  function stop(): void {
    if (!playing) return;
    const { master, sources } = playing;
    playing = null;
    fading += 1;
    master.gain.setTargetAtTime(0, master.context.currentTime, GOES);
    setTimeout(() => {
      fading -= 1;
      for (const source of sources) source.stop();
      master.disconnect();
      closeUnused();
    }, FADE_MS);
  }

  /** An open one keeps the device's sound awake. */
  function closeUnused(): void {
    if (playing || fading > 0) return;
    context?.close().catch(() => {});
    context = null;
  }

  function start(scene: BreathingScene): void {
    stop();
    try {
      const Context = audioContextType();
      if (!Context) throw new Error('This browser makes no sound.');
      context ??= new Context();
      context.resume().catch(() => {});
      const master = new GainNode(context, { gain: 0 });
      master.connect(context.destination);
      master.gain.setTargetAtTime(LEVEL, context.currentTime, COMES);
      const sources = (recipes[scene] ?? drone)(context, master);
      for (const source of sources) source.start();
      playing = { master, sources };
    } catch {
      hasFailed = true;
      closeUnused();
    }
  }
  return { start, stop, available: () => !hasFailed && audioContextType() !== undefined };
}

type Recipe = (context: BaseAudioContext, out: AudioNode) => AudioScheduledSourceNode[];

/** Connects one after the other and answers the first. */
function chain<First extends AudioNode>(first: First, ...others: readonly AudioNode[]): First {
  others.reduce<AudioNode>((before, next) => before.connect(next), first);
  return first;
}

const recipes: { readonly [Scene in BreathingScene]?: Recipe } = {
  // It swells.
  ocean: (context, out) => {
    const level = new GainNode(context, { gain: 0.5 });
    const swell = new OscillatorNode(context, { frequency: 0.11 });
    swell.connect(new GainNode(context, { gain: 0.45 })).connect(level.gain);
    const low = new BiquadFilterNode(context, { type: 'lowpass', frequency: 700 });
    return [chain(noise(context, brown()), low, level, out), swell];
  },
  rain: (context, out) => {
    const band = new BiquadFilterNode(context, { type: 'bandpass', frequency: 2400, Q: 0.6 });
    return [chain(noise(context, white), band, new GainNode(context, { gain: 0.35 }), out)];
  },
  // A wind that wanders up and down.
  leaves: (context, out) => {
    const band = new BiquadFilterNode(context, { type: 'bandpass', frequency: 500, Q: 0.9 });
    const wind = new OscillatorNode(context, { frequency: 0.07 });
    wind.connect(new GainNode(context, { gain: 300 })).connect(band.frequency);
    return [chain(noise(context, brown()), band, out), wind];
  },
};

const drone: Recipe = (context, out) => {
  const tones = [110, 164.8, 220.5].map((frequency) =>
    chain(new OscillatorNode(context, { frequency }), new GainNode(context, { gain: 0.035 }), out),
  );
  const low = new BiquadFilterNode(context, { type: 'lowpass', frequency: 300 });
  return [...tones, chain(noise(context, brown()), low, new GainNode(context, { gain: 0.25 }), out)];
};

const random = () => Math.random() * 2 - 1;
const white = () => random() * 0.5;
/** Deeper: each sample stays near the one before. */
function brown(): () => number {
  let value = 0;
  return () => {
    value = (value + 0.02 * random()) / 1.02;
    return 3.5 * value;
  };
}

/** A few seconds, again and again. */
function noise(context: BaseAudioContext, next: () => number): AudioBufferSourceNode {
  const { sampleRate } = context;
  const buffer = new AudioBuffer({ length: NOISE_SECONDS * sampleRate, sampleRate });
  const samples = buffer.getChannelData(0);
  for (let place = 0; place < samples.length; place += 1) samples[place] = next();
  // Tilted until its end meets its beginning, or each round would begin with a click.
  const rise = (samples.at(-1) ?? 0) - (samples[0] ?? 0);
  for (let place = 0; place < samples.length; place += 1) {
    samples[place] = (samples[place] ?? 0) - (rise * place) / samples.length;
  }
  return new AudioBufferSourceNode(context, { buffer, loop: true });
}
