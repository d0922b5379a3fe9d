/**
 * Stands in for a speech engine, for the tests: it speaks the same interface and always hears the same, or the tones of a made-up
 * meeting (`tones.ts`).
 */
import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { setTimeout } from 'node:timers/promises';

export type SpeechServer = {
  /** For `VARNO_SPEECH_URL`. */
  address: string;
  /** What came, oldest first: the recording's bytes and the words that the engine should know. */
  asked: { bytes: number; hints: string; language?: string }[];
  /** Answers this from now on; null: it fails. A function gets the sound, 16,000 samples a second. */
  hear: (what: string | null | Listener, options?: HearOptions) => void;
  stop: () => Promise<void>;
};

/** `start`, `end`: in seconds. With speakers, the engine is one that tells them apart. */
type Listener = (
  samples: Int16Array,
  rate: number,
) => { text: string; start: number; end?: number; speaker?: string }[];
type HearOptions = {
  tellsSpeakers?: boolean;
  /** Until then it tells nobody who spoke. */
  hangs?: Promise<unknown>;
  /** It is whisper.cpp, which takes every form for "json". */
  whispers?: boolean;
  /** So many times it has too much to do. */
  busy?: number;
};

/** Engines need a moment; so does this one where a test wants to look at what happens meanwhile. */
export async function startSpeechServer(waitMs = 0): Promise<SpeechServer> {
  const asked: SpeechServer['asked'] = [];
  let heard: string | null | Listener = 'the quay is here';
  let tellsSpeakers = false;
  let hangs: HearOptions['hangs'];
  let whispers = false;
  let busy = 0;
  const server = createServer((request, response) => {
    const answer = (status: number, body: object) => {
      response.writeHead(status, {
        'content-type': 'application/json',
        'retry-after': '0',
        ...(whispers && { server: 'whisper.cpp' }),
      });
      response.end(JSON.stringify(body));
    };
    const listen = async () => {
      const form = await readForm(request);
      const { sound, response, ...told } = form;
      if (busy > 0) {
        busy -= 1;
        answer(429, { error: { message: 'Too many requests.' } });
        return;
      }
      if (response === 'diarized_json' && !tellsSpeakers && !whispers) {
        answer(400, { error: { message: 'This model does not know that response_format.' } });
        return;
      }
      asked.push(told);
      await setTimeout(waitMs);
      if (response === 'diarized_json') await hangs;
      const isRight = request.url === '/v1/audio/transcriptions' && form.bytes > 0 && heard !== null;
      if (typeof heard !== 'function') {
        answer(isRight ? 200 : 400, { text: heard });
        return;
      }
      const segments = heard(sound, 16_000).map(({ speaker, ...segment }) => ({
        ...segment,
        ...(response === 'diarized_json' && { speaker }),
      }));
      answer(200, { text: segments.map(({ text }) => text).join(' '), segments });
    };
    void listen();
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    asked,
    hear: (what, options) => {
      heard = what;
      tellsSpeakers = options?.tellsSpeakers ?? false;
      hangs = options?.hangs;
      whispers = options?.whispers ?? false;
      busy = options?.busy ?? 0;
    },
    stop: async () => {
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
    },
  };
}

const HEAD_BYTES = 44;

type Form = SpeechServer['asked'][number] & { sound: Int16Array; response: string };

async function readForm(request: IncomingMessage): Promise<Form> {
  const headers = { 'content-type': request.headers['content-type'] ?? '' };
  const form = await new Response(new Uint8Array(await buffer(request)), { headers }).formData();
  const file = form.get('file');
  const told = (name: string) => {
    const value = form.get(name);
    return typeof value === 'string' ? value : '';
  };
  const bytes = file instanceof File ? new Uint8Array(await file.arrayBuffer()) : new Uint8Array();
  const isWave = new TextDecoder().decode(bytes.subarray(0, 4)) === 'RIFF';
  const sound = isWave ? bytes.slice(HEAD_BYTES) : decoded(bytes);
  return {
    bytes: bytes.length,
    hints: told('prompt'),
    ...(told('language') && { language: told('language') }),
    response: told('response_format'),
    sound: new Int16Array(sound.buffer, 0, Math.floor(sound.length / 2)),
  };
}

/** Engines take all that ffmpeg reads. */
function decoded(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const parameters = '-v error -i - -ac 1 -ar 16000 -f s16le -'.split(' ');
  const { stdout } = spawnSync('ffmpeg', parameters, { input: bytes, maxBuffer: MOST_BYTES });
  return new Uint8Array(stdout);
}
const MOST_BYTES = 1024 * 1024 * 1024;
