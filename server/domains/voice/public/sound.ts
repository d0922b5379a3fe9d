/** Long recordings, cut and joined by whoever has them written down. */
import { hasProgram } from '#server/core/files/programs.ts';
import { onLoopback, settings } from '#server/core/settings.ts';
import type { VoiceWord } from '#shared/records/voice.ts';
import { spellBySound } from '#shared/texts/whole-words.ts';
import { pcmToWav } from '#shared/vocabulary/wave-file.ts';
import { askSpeechEngine, samplesIn } from '../speech-engine.ts';

export { speakersIn, tellsSpeakersApart } from '../speech-engine.ts';
export { wordsFor } from '../words.ts';

/** In a second of sound. */
export const SAMPLE_RATE = 16_000;

/** Without an engine nobody writes anything down. */
export const hasSpeechEngine = (): boolean => settings.speech.url !== '';

/** Whether a recording comes to words: this computer alone makes do with samples. */
export const isWrittenDown = async (): Promise<boolean> =>
  (hasSpeechEngine() || onLoopback()) && (await hasProgram('ffmpeg'));

/** What a file holds, as far as it goes: it may be torn. `most`: seconds. */
export const samplesOf = (path: string, type: string, most: number): Promise<Int16Array<ArrayBuffer>> =>
  samplesIn(path, { type, most });

/** In seconds. */
export type HeardPart = { text: string; from: number; to: number };

/** What is said there. Some engines tell when, others have one text for all of it. */
export async function writeDownSamples(
  samples: Int16Array<ArrayBuffer>,
  words: readonly Pick<VoiceWord, 'text' | 'soundsLike'>[],
): Promise<HeardPart[]> {
  const answer = await askSpeechEngine(pcmToWav(samples, SAMPLE_RATE), words, true);
  const parts = answer.segments?.length ? answer.segments : [{ text: answer.text, start: 0 }];
  const length = samples.length / SAMPLE_RATE;
  return parts
    .map(({ text, start, end }, place) => ({
      text: spellBySound(text.trim(), words),
      from: start,
      to: Math.max(start, end ?? parts[place + 1]?.start ?? length),
    }))
    .filter(({ text }) => text !== '');
}
