/** Long recordings, cut and joined by whoever has them written down. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { withTemporaryFolder } from '#server/core/files.ts';
import { onLoopback, settings } from '#server/core/settings.ts';
import type { VoiceWord } from '#shared/records/voice.ts';
import { spellBySound } from '#shared/texts/whole-words.ts';
import { askSpeechEngine, convert, HEAD_BYTES } from '../speech-engine.ts';
import { waveFile } from './wave.ts';

export { speechIsAvailable } from '../speech-engine.ts';
export { wordsFor } from '../words.ts';

/** In a second of sound. */
export const SAMPLE_RATE = 16_000;

/** Without an engine nobody writes anything down. */
export const hasSpeechEngine = (): boolean => settings.speech.url !== '';

/** Whether a recording comes to words: this computer alone makes do with samples. */
export const isWrittenDown = (): boolean => hasSpeechEngine() || onLoopback();

/** What a file holds, as far as it goes: it may be torn. `most`: seconds. */
export const samplesOf = (path: string, type: string, most: number): Promise<Int16Array> =>
  withTemporaryFolder(async (folder) => {
    const sound = join(folder, 'sound.wav');
    await convert(path, { type, most }, folder, sound);
    const bytes = new Uint8Array(await readFile(sound)).slice(HEAD_BYTES);
    return new Int16Array(bytes.buffer, 0, Math.floor(bytes.byteLength / 2));
  });

/** `from`: in seconds. */
export type HeardPart = { text: string; from: number };

/** What is said there. Some engines tell when, others have one text for all of it. */
export async function writeDownSamples(
  samples: Int16Array<ArrayBuffer>,
  words: readonly Pick<VoiceWord, 'text' | 'soundsLike'>[],
): Promise<HeardPart[]> {
  const answer = await askSpeechEngine(waveFile(samples, SAMPLE_RATE), words, true);
  const parts = answer.segments?.length ? answer.segments : [{ text: answer.text, start: 0 }];
  return parts
    .map(({ text, start }) => ({ text: spellBySound(text.trim(), words), from: start }))
    .filter(({ text }) => text !== '');
}
