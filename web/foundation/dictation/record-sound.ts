/** Takes down what the microphone hears. */

export type Sound = { bytes: Blob; seconds: number };

export type Recording = {
  finish: () => void;
  cancel: () => void;
  /** Comes when the recording ends; null when it was cancelled. */
  sound: Promise<Sound | null>;
};

type Wanted = {
  /** What the browser is to make of the sound before it is recorded. */
  audio: MediaTrackConstraints | true;
  recorder: MediaRecorderOptions;
  /** Then it finishes by itself. */
  mostSeconds: number;
  /** Four times a second. */
  onTime: (seconds: number) => void;
};

/** Browsers give the microphone to safe addresses only. */
export const canRecord = (): boolean => 'MediaRecorder' in globalThis && 'mediaDevices' in navigator;

/** A media type without what it adds about the coding. */
export const baseMediaType = (type: string): string => (type.split(';')[0] ?? '').trim().toLowerCase();

/** What ends each of those that run. */
const running = new Set<() => void>();

/** What people say next is for somebody else, as in a call. What they said by then is kept. */
export function finishRecordings(): void {
  for (const end of running) end();
}

/** Asks for the microphone and begins. */
export async function recordSound({ audio, recorder, mostSeconds, onTime }: Wanted): Promise<Recording> {
  const microphone = await navigator.mediaDevices.getUserMedia({ audio });
  const stopListening = () => {
    for (const track of microphone.getTracks()) track.stop();
  };
  try {
    const machine = new MediaRecorder(microphone, recorder);
    const pieces: Blob[] = [];
    machine.addEventListener('dataavailable', ({ data }) => data.size > 0 && pieces.push(data));
    const ended = new Promise((resolve) => machine.addEventListener('stop', resolve));
    machine.start(1000);
    const began = performance.now();
    const elapsed = () => (performance.now() - began) / 1000;
    let isCancelled = false;
    let seconds = 0;
    const end = () => {
      if (machine.state === 'inactive') return;
      seconds = elapsed();
      machine.stop();
    };
    running.add(end);
    const timer = setInterval(() => {
      onTime(Math.min(elapsed(), mostSeconds));
      if (elapsed() >= mostSeconds) end();
    }, 250);
    const sound = async () => {
      await ended;
      running.delete(end);
      clearInterval(timer);
      stopListening();
      const type = baseMediaType(machine.mimeType || (recorder.mimeType ?? ''));
      // It also ends when the microphone is unplugged.
      return isCancelled ? null : { bytes: new Blob(pieces, { type }), seconds: seconds || elapsed() };
    };
    return {
      finish: end,
      cancel: () => {
        isCancelled = true;
        end();
      },
      sound: sound(),
    };
  } catch (error) {
    stopListening();
    throw error;
  }
}
