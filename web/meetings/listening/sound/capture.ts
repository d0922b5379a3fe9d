/**
 * Hears each microphone of a room on its own. Browsers hand on nothing of the others' unless an element plays them too, which calls and
 * presentations do anyway (`createSounds`).
 */
import { LISTEN_RATE } from '#shared/vocabulary/listening.ts';
import type { Voice } from '#web/calls/public/media-room.ts';
import { makeResampler16k } from './resampler.ts';

type HeardTrack = Pick<Voice, 'identity' | 'track'>;

/** With its ending, so that whatever serves it knows that it is a script. */
const WORKLET = '/sibbo/listen-worklet.js';
const OLD_BLOCK = 4096;
/** Nobody hears what it plays, so it needs no loudspeaker, and wakes up seldom: that is half of what listening costs. */
const UNHEARD = { sinkId: { type: 'none' }, latencyHint: 0.04 };

type Hear = (block: Float32Array) => void;
/** Returns what ends it. */
type Listen = (source: AudioNode, hear: Hear) => () => void;
type Open = { context: AudioContext; listen: Listen };
type Tap = { trackId: string; end: () => void };

/** `onSound`: what somebody says, 16,000 samples a second. */
export function createListenCapture({
  onSound,
}: {
  onSound: (identity: string, samples: Int16Array) => void;
}) {
  const taps = new Map<string, Tap>();
  let opening: Promise<Open> | null = null;
  /** Some browsers hear microphones only at their own rate. */
  let isExact = true;

  async function open(): Promise<Open> {
    const context = new AudioContext({ ...UNHEARD, ...(isExact && { sampleRate: LISTEN_RATE }) });
    const hasWorklet = await loadWorklet(context);
    // Nothing of it is heard, but what leads nowhere is not worked out.
    const sink = context.createGain();
    sink.gain.value = 0;
    sink.connect(context.destination);
    const listen = hasWorklet ? newListener(context, sink) : oldListener(context, sink);
    return { context, listen };
  }

  function tap({ context, listen }: Open, { identity, track }: HeardTrack): Tap {
    const source = context.createMediaStreamSource(new MediaStream([track]));
    const resample = makeResampler16k(context.sampleRate);
    const end = listen(source, (block) => {
      const samples = resample(block);
      if (samples.length > 0) onSound(identity, samples);
    });
    return { trackId: track.id, end };
  }

  function endTap(identity: string): void {
    taps.get(identity)?.end();
    taps.delete(identity);
  }

  function stop(): void {
    for (const identity of taps.keys()) endTap(identity);
    const before = opening;
    opening = null;
    void before?.then(({ context }) => context.close()).catch(() => {});
  }

  return {
    /** Hears these from now on. Answers who is not there any more. */
    sync: async (tracks: readonly HeardTrack[]): Promise<string[]> => {
      opening ??= open();
      const mine = opening;
      const opened = await mine;
      if (opening !== mine) return [];
      const live = new Map(
        tracks.filter(({ track }) => track.readyState === 'live').map((one) => [one.identity, one]),
      );
      const gone = [...taps.keys()].filter((identity) => !live.has(identity));
      for (const [identity, { trackId }] of taps)
        if (live.get(identity)?.track.id !== trackId) endTap(identity);
      for (const [identity, one] of live) {
        if (taps.has(identity)) continue;
        try {
          taps.set(identity, tap(opened, one));
        } catch {
          // With the next look it tries the browser's own rate.
          if (isExact) {
            isExact = false;
            stop();
            break;
          }
        }
      }
      if (opened.context.state === 'suspended') void opened.context.resume().catch(() => {});
      return gone;
    },
    stop,
  };
}

/** Whether the browser has worklets. */
async function loadWorklet({ audioWorklet }: AudioContext): Promise<boolean> {
  try {
    await audioWorklet.addModule(WORKLET);
    return true;
  } catch {
    return false;
  }
}

/** One node hears so many people: each further one costs as much as their voices. */
const PEOPLE_EACH = 8;
/** The number of its input, and what came there. */
type Heard = [input: number, block: Float32Array];

function newListener(context: AudioContext, sink: AudioNode): Listen {
  let node: AudioWorkletNode | undefined;
  /** Those of the current node, by their inputs. None is taken twice, or its last words would be somebody else's. */
  let hearers: (Hear | null)[] = [];

  function open(): AudioWorkletNode {
    const opened = new AudioWorkletNode(context, 'sibbo-listen', {
      numberOfInputs: PEOPLE_EACH,
      numberOfOutputs: 1,
      outputChannelCount: [1],
    });
    const its: typeof hearers = [];
    opened.port.addEventListener('message', ({ data }: MessageEvent<Heard[]>) => {
      for (const [input, block] of data) its[input]?.(block);
    });
    opened.port.start();
    opened.connect(sink);
    hearers = its;
    return opened;
  }

  return (source, hear) => {
    const own = node && hearers.length < PEOPLE_EACH ? node : open();
    node = own;
    const its = hearers;
    const input = its.push(hear) - 1;
    source.connect(own, 0, input);
    return () => {
      source.disconnect();
      its[input] = null;
      if (its.some((one) => one !== null)) return;
      own.port.postMessage('end', []);
      own.port.close();
      own.disconnect();
      if (node === own) node = undefined;
    };
  };
}

/** For browsers without worklets. */
function oldListener(context: AudioContext, sink: AudioNode): Listen {
  return (source, hear) => {
    // oxlint-disable-next-line typescript/no-deprecated -- they have nothing else
    const node = context.createScriptProcessor(OLD_BLOCK, 1, 1);
    const take = ({ inputBuffer }: AudioProcessingEvent) => hear(inputBuffer.getChannelData(0).slice());
    node.addEventListener('audioprocess', take);
    source.connect(node).connect(sink);
    return () => {
      source.disconnect();
      node.removeEventListener('audioprocess', take);
      node.disconnect();
    };
  };
}
