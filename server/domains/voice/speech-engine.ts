/** Writes down what a recording says, with the speech engine of the settings. */
import { openAsBlob } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { hasProgram, runProgram } from '#server/core/files/programs.ts';
import { withTemporaryFolder } from '#server/core/files.ts';
import { Refusal } from '#server/core/refusal.ts';
import { onLoopback, settings } from '#server/core/settings.ts';
import type { Transcript, VoiceWord } from '#shared/records/voice.ts';
import { spellBySound } from '#shared/texts/whole-words.ts';

type Recording = {
  /** Its media type. */
  type: string;
  /** How long the page says it is. */
  saidSeconds: number;
  /** Seconds. */
  most: number;
  /** What the engine should know; of two words for one sound the first counts. */
  words: readonly Pick<VoiceWord, 'text' | 'soundsLike'>[];
  onLength: (seconds: number) => void;
};

/** Without an engine there are sample words, which nobody but this computer's own people may get. */
export const speechIsAvailable = async (): Promise<boolean> =>
  settings.speech.url === '' ? onLoopback() : hasProgram('ffmpeg');

const SAMPLE = 'These are sample words, since talking is not set up here yet.';
const MOST_TEXT = 20_000;
/** Recorders stop a moment late. */
const LATE_SECONDS = 2;

export async function writeDown(path: string, recording: Recording): Promise<Transcript> {
  const { saidSeconds, most, words, onLength } = recording;
  if (settings.speech.url === '') {
    if (!onLoopback())
      throw new Refusal(409, 'not_available', 'Voice is not available on this Halvo Varno yet.');
    const seconds = Math.min(saidSeconds, most);
    onLength(seconds);
    return { text: SAMPLE, seconds, engine: { model: 'sample words', demo: true } };
  }
  return withTemporaryFolder(async (folder) => {
    const sound = join(folder, 'recording.wav');
    const seconds = await convert(path, recording, folder, sound);
    if (seconds > most + LATE_SECONDS) {
      throw new Refusal(413, 'too_long', 'That recording is too long. Please keep it shorter.');
    }
    onLength(seconds);
    const text = await ask(sound, words);
    return {
      text: spellBySound(text, words).slice(0, MOST_TEXT),
      seconds,
      engine: { model: settings.speech.model.slice(0, 120), demo: false },
    };
  });
}

/** What the program has to expect: left to guess, it would also follow what merely names other files. */
const FORMATS: Partial<Record<string, string>> = {
  'audio/webm': 'matroska',
  'audio/mp4': 'mov',
  'audio/m4a': 'mov',
  'audio/x-m4a': 'mov',
  'audio/aac': 'aac',
  'audio/mpeg': 'mp3',
  'audio/ogg': 'ogg',
  'audio/wav': 'wav',
};

const CONVERT_MS = 60_000;
export const HEAD_BYTES = 44;
const BYTES_PER_SECOND = 2 * 16_000;
const words = (text: string) => text.split(' ');

/** Makes what every engine takes, and answers how many seconds it lasts. */
export async function convert(
  path: string,
  { type, most }: Pick<Recording, 'type' | 'most'>,
  folder: string,
  to: string,
): Promise<number> {
  const format = FORMATS[type.split(';')[0]?.trim().toLowerCase() ?? ''];
  if (!format) throw new Refusal(415, 'unknown_format', 'Recordings of this kind cannot be read.');
  const parameters = [
    ...words(`-nostdin -v error -threads 1 -protocol_whitelist file -f ${format} -i`),
    `file:${resolve(path)}`,
    ...words(`-map 0:a:0 -t ${most + 2 * LATE_SECONDS} -ac 1 -ar 16000 -c:a pcm_s16le`),
    ...words('-map_metadata -1 -fflags +bitexact -f wav'),
    to,
  ];
  const signal = new AbortController().signal;
  try {
    await runProgram('ffmpeg', parameters, { most: CONVERT_MS, signal, folder, isAwaited: true });
  } catch (error) {
    console.warn(`A recording cannot be read. ${error}`);
    throw new Refusal(422, 'unreadable', 'That recording could not be read. Try again.');
  }
  const { size } = await stat(to);
  return Math.round(((size - HEAD_BYTES) / BYTES_PER_SECOND) * 10) / 10;
}

/** Longer than it writes down anything that is allowed, and shorter than pages wait. */
const PATIENCE_MS = 100_000;
/** Engines read no more of what prepares them. */
const MOST_HINTS = 800;

async function ask(sound: string, known: Recording['words']): Promise<string> {
  const { text } = await askSpeechEngine(await openAsBlob(sound, { type: 'audio/wav' }), known);
  return text.trim();
}

/** `start`: in seconds. */
type Heard = { text: string; segments?: { text: string; start: number }[] };

/** Engines that were asked when each sentence was said, and know nothing of that. */
const withoutTimes = new Set<string>();

export async function askSpeechEngine(
  sound: Blob,
  known: Recording['words'],
  withTimes = false,
): Promise<Heard> {
  const { url, key, model } = settings.speech;
  const engine = `${url} ${model}`;
  const asksForTimes = withTimes && !withoutTimes.has(engine);
  const form = new FormData();
  form.set('file', sound, 'recording.wav');
  form.set('model', model);
  form.set('response_format', asksForTimes ? 'verbose_json' : 'json');
  const hints = known.map(({ text }) => text).join(', ');
  if (hints) form.set('prompt', hints.slice(0, MOST_HINTS));
  try {
    const response = await fetch(`${url}/v1/audio/transcriptions`, {
      method: 'POST',
      headers: key ? { authorization: `Bearer ${key}` } : {},
      body: form,
      signal: AbortSignal.timeout(PATIENCE_MS),
    });
    if (response.status === 400 && asksForTimes) {
      withoutTimes.add(engine);
      return await askSpeechEngine(sound, known);
    }
    if (!response.ok) throw new Error(`It answered ${response.status}.`);
    const { text, segments } = (await response.json()) as { text?: unknown; segments?: unknown };
    if (typeof text !== 'string') throw new Error('It answered no text.');
    return { text, ...(Array.isArray(segments) && { segments: segments.filter(isSegment) }) };
  } catch (error) {
    if (error instanceof Refusal) throw error;
    console.error(`The speech engine failed. ${error}`);
    throw new Refusal(502, 'engine_failed', 'What you said could not be written down just now. Try again.');
  }
}

const isSegment = (value: unknown): value is { text: string; start: number } => {
  const { text, start } = (value ?? {}) as { text?: unknown; start?: unknown };
  return typeof text === 'string' && typeof start === 'number' && start >= 0;
};
