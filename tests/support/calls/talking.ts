import type { Page } from '@playwright/test';
import { toneFrequency } from '#server/outside/speech/tones.ts';

declare global {
  interface Window {
    /** Into the page's own microphone. */
    playTones: (frequencies: readonly number[], seconds: number) => Promise<void>;
  }
}

/** Gives the page a microphone of its own, which hears what `talk` says and nothing else. Before the page is opened. */
export const giveMicrophone = (page: Page): Promise<unknown> =>
  page.addInitScript(() => {
    const context = new AudioContext();
    const microphone = context.createMediaStreamDestination();
    // Real ones always hum a little. From one that is all silent browsers send nothing.
    const hum = new OscillatorNode(context, { frequency: 100 });
    hum.connect(new GainNode(context, { gain: 0.0005 })).connect(microphone);
    hum.start();
    navigator.mediaDevices.getUserMedia = async () => {
      await context.resume();
      return microphone.stream.clone();
    };
    window.playTones = async (frequencies, seconds) => {
      await context.resume();
      const begin = context.currentTime + 0.05;
      frequencies.forEach((frequency, second) => {
        const tone = new OscillatorNode(context, { frequency });
        const volume = new GainNode(context, { gain: 0 });
        const from = begin + second;
        volume.gain.setValueAtTime(0, from);
        volume.gain.linearRampToValueAtTime(0.4, from + 0.03);
        volume.gain.setValueAtTime(0.4, from + seconds - 0.03);
        volume.gain.linearRampToValueAtTime(0, from + seconds);
        tone.connect(volume).connect(microphone);
        tone.start(from);
        tone.stop(from + seconds);
      });
      await new Promise((resolve) => setTimeout(resolve, frequencies.length * 1000));
    };
  });

/** Says these tones, one a second. `seconds`: how long each of them sounds. */
export const talk = (page: Page, first: number, count = 1, seconds = 0.75): Promise<void> => {
  const frequencies = Array.from({ length: count }, (_, place) => toneFrequency(first + place));
  return page.evaluate(([tones, seconds]) => window.playTones(tones, seconds), [
    frequencies,
    seconds,
  ] as const);
};
