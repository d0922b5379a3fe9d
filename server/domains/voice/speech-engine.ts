/** Writes down what a recording says, with the speech engine of the settings. */

import { once } from 'node:events';
import { openAsBlob } from 'node:fs';
import { stat } from 'node:fs/promises';
import http from 'node:http';
import https from 'node:https';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { json } from 'node:stream/consumers';
import { setTimeout } from 'node:timers/promises';
import { hasProgram, runProgram } from '#server/core/files/programs.ts';
import { withTemporaryFolder } from '#server/core/files.ts';
import { Refusal } from '#server/core/refusal.ts';
import { apiAddress, onLoopback, settings } from '#server/core/settings.ts';
import type { Transcript, VoiceWord } from '#shared/records/voice.ts';
import { spellBySound } from '#shared/texts/whole-words.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { pcmToWav } from '#shared/vocabulary/wave-file.ts';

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
const HEAD_BYTES = 44;
const BYTES_PER_SECOND = 2 * 16_000;
const words = (text: string) => text.split(' ');

type Wanted = Pick<Recording, 'type' | 'most'>;

/** Has ffmpeg make what every engine takes. */
async function read(
  path: string,
  { type, most }: Wanted,
  to: readonly string[],
  more: { folder: string; take?: (bytes: Uint8Array) => void },
): Promise<void> {
  const format = FORMATS[type.split(';')[0]?.trim().toLowerCase() ?? ''];
  if (!format) throw new Refusal(415, 'unknown_format', 'Recordings of this kind cannot be read.');
  const parameters = [
    ...words(`-nostdin -v error -threads 1 -protocol_whitelist file -f ${format} -i`),
    `file:${resolve(path)}`,
    ...words(`-map 0:a:0 -t ${most + 2 * LATE_SECONDS} -ac 1 -ar 16000 -c:a pcm_s16le`),
    ...to,
  ];
  const signal = new AbortController().signal;
  try {
    await runProgram('ffmpeg', parameters, { most: CONVERT_MS, signal, isAwaited: true, ...more });
  } catch (error) {
    console.warn(`A recording cannot be read. ${error}`);
    throw new Refusal(422, 'unreadable', 'That recording could not be read. Try again.');
  }
}

/** Answers how many seconds it lasts. */
async function convert(path: string, wanted: Wanted, folder: string, to: string): Promise<number> {
  await read(path, wanted, [...words('-map_metadata -1 -fflags +bitexact -f wav'), to], { folder });
  const { size } = await stat(to);
  return Math.round(((size - HEAD_BYTES) / BYTES_PER_SECOND) * 10) / 10;
}

/** All samples of a recording. Nothing of it is written anywhere, so a full disk does not make it unreadable. */
export async function samplesIn(path: string, wanted: Wanted): Promise<Int16Array<ArrayBuffer>> {
  const parts: Uint8Array[] = [];
  await read(path, wanted, words('-f s16le -'), { folder: tmpdir(), take: (bytes) => parts.push(bytes) });
  const bytes = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of parts) {
    bytes.set(part, at);
    at += part.length;
  }
  return new Int16Array(bytes.buffer, 0, Math.floor(bytes.length / 2));
}

/** Longer than it writes down anything that is allowed, and shorter than pages wait. */
const PATIENCE_MS = 100_000;
/** Engines read no more of what prepares them. */
const MOST_HINTS = 800;

async function ask(sound: string, known: Recording['words']): Promise<string> {
  const { text } = await askSpeechEngine(await openAsBlob(sound, { type: 'audio/wav' }), known);
  return text.trim();
}

/** `start`, `end`: in seconds. `speaker`: a name that holds within this answer alone. */
type HeardSegment = { text: string; start: number; end?: number; speaker?: string };
type Heard = { text: string; segments?: HeardSegment[] };

/** All but the first tell when each sentence was said; the last one tells speakers apart, and takes no hints. */
type Form = 'json' | 'verbose_json' | 'diarized_json';
/** What engines were asked for and do not know. */
const unknownForms = new Set<string>();
const nameOf = (form: Form) => `${settings.speech.url} ${settings.speech.model} ${form}`;

const failed = () =>
  new Refusal(502, 'engine_failed', 'What you said could not be written down just now. Try again.');

export async function askSpeechEngine(
  sound: Blob,
  known: Recording['words'],
  withTimes = false,
): Promise<Heard> {
  const forms: readonly Form[] = withTimes ? ['verbose_json', 'diarized_json', 'json'] : ['json'];
  const refused: Form[] = [];
  for (const form of forms) {
    if (unknownForms.has(nameOf(form))) continue;
    // Each only where the one before is unknown.
    const heard = await askFor(form, sound, known);
    if (!heard) {
      refused.push(form);
      continue;
    }
    for (const one of refused) unknownForms.add(nameOf(one));
    return heard;
  }
  throw failed();
}

/**
 * Addresses where whisper.cpp answers. It takes all for English unless it is told to listen for the language, which others refuse; and it
 * answers `diarized_json` without telling speakers apart.
 */
const whispering = new Set<string>();
const LONGEST_REST_MS = 10_000;

/** Null where the engine says that it does not know this form, or cannot read the sound. */
async function askFor(form: Form, sound: Blob, known: Recording['words']): Promise<Heard | null> {
  const { url, key } = settings.speech;
  const signal = AbortSignal.timeout(PATIENCE_MS);
  const post = () =>
    fetch(apiAddress(url, 'audio/transcriptions'), {
      method: 'POST',
      headers: key ? { authorization: `Bearer ${key}` } : {},
      body: formWith(form, sound, known),
      signal,
    });
  try {
    let response = await post();
    if (response.status === 429) {
      const rest = Number(response.headers.get('retry-after') ?? 2) * 1000;
      await setTimeout(rest <= LONGEST_REST_MS ? rest : LONGEST_REST_MS, undefined, { signal });
      response = await post();
    }
    if (!whispering.has(url) && response.headers.get('server') === 'whisper.cpp') {
      whispering.add(url);
      if (form !== 'diarized_json') response = await post();
    }
    if (form === 'diarized_json' && whispering.has(url)) return null;
    if (form !== 'json' && isUnknown(response.status)) return null;
    if (!response.ok) throw new Error(`It answered ${response.status}.`);
    return heardIn(await response.json());
  } catch (error) {
    console.error(`The speech engine failed. ${error}`);
    throw failed();
  }
}

const isUnknown = (status: number): boolean => status === 400 || status === 422;

function formWith(response: Form, sound: Blob, known: Recording['words']): FormData {
  const form = new FormData();
  form.set('file', sound, `recording.${sound.type.split('/')[1]}`);
  form.set('model', settings.speech.model);
  form.set('response_format', response);
  if (whispering.has(settings.speech.url)) form.set('language', 'auto');
  const hints = known.map(({ text }) => text).join(', ');
  if (response === 'diarized_json') form.set('chunking_strategy', 'auto');
  else if (hints) form.set('prompt', hints.slice(0, MOST_HINTS));
  return form;
}

function heardIn(answer: unknown): Heard {
  const { text, segments } = (answer ?? {}) as { text?: unknown; segments?: unknown };
  if (typeof text !== 'string') throw new Error('It answered no text.');
  return { text, ...(Array.isArray(segments) && { segments: segments.filter(isSegment).map(asSegment) }) };
}

const isSegment = (value: unknown): value is HeardSegment => {
  const { text, start } = (value ?? {}) as Partial<Record<keyof HeardSegment, unknown>>;
  return typeof text === 'string' && typeof start === 'number' && start >= 0;
};

/** What is not as it should be is left out. */
function asSegment({ text, start, end, speaker }: HeardSegment): HeardSegment {
  const isEnd = typeof end === 'number' && end > start;
  return { text, start, ...(isEnd && { end }), ...(typeof speaker === 'string' && speaker && { speaker }) };
}

/** Engines tell speakers apart within one answer alone. Whether this one does, a second of silence shows. */
export async function tellsSpeakersApart(): Promise<boolean> {
  if (settings.speech.url === '' || unknownForms.has(nameOf('diarized_json'))) return false;
  const knows = await askFor('diarized_json', pcmToWav(new Int16Array(16_000), 16_000), []);
  if (!knows) unknownForms.add(nameOf('diarized_json'));
  return knows !== null;
}

/** A whole meeting takes engines many minutes, and `fetch` waits no longer than five. */
const WHOLE_PATIENCE_MS = HOUR_MS;

/** Who speaks when in a long recording. */
export async function speakersIn(sound: Blob): Promise<HeardSegment[]> {
  const { url, key } = settings.speech;
  const form = new Response(formWith('diarized_json', sound, []));
  const type = form.headers.get('content-type') ?? '';
  const body = Buffer.from(await form.arrayBuffer());
  const request = (url.startsWith('https:') ? https : http).request(apiAddress(url, 'audio/transcriptions'), {
    method: 'POST',
    headers: {
      'content-type': type,
      'content-length': body.length,
      ...(key && { authorization: `Bearer ${key}` }),
    },
    signal: AbortSignal.timeout(WHOLE_PATIENCE_MS),
  });
  // A line that breaks after the answer has begun ends the answer, too. Without anybody who hears of it, it would end the server.
  request.on('error', () => {});
  request.end(body);
  const [response] = (await once(request, 'response')) as [http.IncomingMessage];
  if (response.statusCode !== 200) {
    response.resume();
    throw new Error(`The speech engine answered ${response.statusCode}.`);
  }
  return heardIn(await json(response)).segments ?? [];
}
