/** Long recordings, cut and joined by whoever has them written down. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { withTemporaryFolder } from '#server/core/files.ts';
import { settings } from '#server/core/settings.ts';
import type { VoiceWord } from '#shared/records/voice.ts';
import { spellBySound } from '#shared/texts/whole-words.ts';
import { askSpeechEngine, convert, HEAD_BYTES } from '../speech-engine.ts';

export { speechIsAvailable } from '../speech-engine.ts';
export { wordsFor } from '../words.ts';

/** In a second of sound. */
export const SAMPLE_RATE = 16_000;

/** Without an engine nobody writes anything down. */
export const hasSpeechEngine = (): boolean => settings.speech.url !== '';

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
  const answer = await askSpeechEngine(new Blob([waveHead(samples.byteLength), samples]), words, true);
  const parts = answer.segments?.length ? answer.segments : [{ text: answer.text, start: 0 }];
  return parts
    .map(({ text, start }) => ({ text: spellBySound(text.trim(), words), from: start }))
    .filter(({ text }) => text !== '');
}

function waveHead(bytes: number): ArrayBuffer {
  const head = new DataView(new ArrayBuffer(HEAD_BYTES));
  const write = (at: number, text: string) => {
    for (let place = 0; place < text.length; place++) head.setUint8(at + place, text.charCodeAt(place));
  };
  write(0, 'RIFF');
  head.setUint32(4, bytes + HEAD_BYTES - 8, true);
  write(8, 'WAVEfmt ');
  head.setUint32(16, 16, true);
  head.setUint16(20, 1, true);
  head.setUint16(22, 1, true);
  head.setUint32(24, SAMPLE_RATE, true);
  head.setUint32(28, SAMPLE_RATE * 2, true);
  head.setUint16(32, 2, true);
  head.setUint16(34, 16, true);
  write(36, 'data');
  head.setUint32(40, bytes, true);
  return head.buffer;
}
