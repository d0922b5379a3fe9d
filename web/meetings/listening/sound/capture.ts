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

type Open = { context: AudioContext; hasWorklet: boolean; sink: GainNode };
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
    const context = new AudioContext(isExact ? { sampleRate: LISTEN_RATE } : {});
    const hasWorklet = await loadWorklet(context);
    // Nothing of it is heard, but what leads nowhere is not worked out.
    const sink = context.createGain();
    sink.gain.value = 0;
    sink.connect(context.destination);
    return { context, hasWorklet, sink };
  }

  function tap({ context, hasWorklet, sink }: Open, { identity, track }: HeardTrack): Tap {
    const source = context.createMediaStreamSource(new MediaStream([track]));
    const resample = makeResampler16k(context.sampleRate);
    const hear = (block: Float32Array) => {
      const samples = resample(block);
      if (samples.length > 0) onSound(identity, samples);
    };
    const node = hasWorklet ? newListener(context, hear) : oldListener(context, hear);
    source.connect(node.node).connect(sink);
    return {
      trackId: track.id,
      end: () => {
        source.disconnect();
        node.end();
      },
    };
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

type Listener = { node: AudioNode; end: () => void };

function newListener(context: AudioContext, hear: (block: Float32Array) => void): Listener {
  const node = new AudioWorkletNode(context, 'sibbo-listen', {
    numberOfInputs: 1,
    numberOfOutputs: 1,
    outputChannelCount: [1],
  });
  node.port.addEventListener('message', ({ data }: MessageEvent<Float32Array>) => hear(data));
  node.port.start();
  return {
    node,
    end: () => {
      node.port.postMessage('end', []);
      node.port.close();
      node.disconnect();
    },
  };
}

/** For browsers without worklets. */
function oldListener(context: AudioContext, hear: (block: Float32Array) => void): Listener {
  // oxlint-disable-next-line typescript/no-deprecated -- they have nothing else
  const node = context.createScriptProcessor(OLD_BLOCK, 1, 1);
  const take = ({ inputBuffer }: AudioProcessingEvent) => hear(inputBuffer.getChannelData(0).slice());
  node.addEventListener('audioprocess', take);
  return {
    node,
    end: () => {
      node.removeEventListener('audioprocess', take);
      node.disconnect();
    },
  };
}
