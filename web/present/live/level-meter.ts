export type LevelMeter = {
  /** From 0 to 1. */
  level: () => number;
  stop: () => void;
};

const WINDOW = 256;
/** Speech is far from the loudest that there could be. */
const GAIN = 3;

/** How loud a microphone is right now. */
export function createLevelMeter(track: MediaStreamTrack): LevelMeter {
  const context = new AudioContext();
  const analyser = context.createAnalyser();
  analyser.fftSize = WINDOW;
  context.createMediaStreamSource(new MediaStream([track])).connect(analyser);
  const samples = new Uint8Array(WINDOW);
  return {
    level: () => {
      analyser.getByteTimeDomainData(samples);
      const squares = samples.reduce((sum, sample) => sum + ((sample - 128) / 128) ** 2, 0);
      return Math.min(1, GAIN * Math.sqrt(squares / WINDOW));
    },
    stop: () => {
      analyser.disconnect();
      void context.close();
    },
  };
}
