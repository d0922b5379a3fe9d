/**
 * Stands in for a speech engine, for the tests: it speaks the same interface and always hears the same, or the tones of a made-up
 * meeting (`tones.ts`).
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { setTimeout } from 'node:timers/promises';

export type SpeechServer = {
  /** For `VARNO_SPEECH_URL`. */
  address: string;
  /** What came, oldest first: the recording's bytes and the words that the engine should know. */
  asked: { bytes: number; hints: string }[];
  /** Answers this from now on; null: it fails. A function gets the sound, 16,000 samples a second. */
  hear: (what: string | null | Listener) => void;
  stop: () => Promise<void>;
};

/** `start`: in seconds. */
type Listener = (samples: Int16Array, rate: number) => { text: string; start: number }[];

/** Engines need a moment; so does this one where a test wants to look at what happens meanwhile. */
export async function startSpeechServer(waitMs = 0): Promise<SpeechServer> {
  const asked: SpeechServer['asked'] = [];
  let heard: string | null | Listener = 'the quay is here';
  const server = createServer((request, response) => {
    const answer = (status: number, body: object) => {
      response.writeHead(status, { 'content-type': 'application/json' });
      response.end(JSON.stringify(body));
    };
    const listen = async () => {
      const form = await readForm(request);
      const { sound, ...told } = form;
      asked.push(told);
      await setTimeout(waitMs);
      const isRight = request.url === '/v1/audio/transcriptions' && form.bytes > 0 && heard !== null;
      if (typeof heard !== 'function') {
        answer(isRight ? 200 : 400, { text: heard });
        return;
      }
      const segments = heard(new Int16Array(sound.slice(HEAD_BYTES)), 16_000);
      answer(200, { text: segments.map(({ text }) => text).join(' '), segments });
    };
    void listen();
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    asked,
    hear: (what) => {
      heard = what;
    },
    stop: async () => {
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
    },
  };
}

const HEAD_BYTES = 44;

async function readForm(
  request: IncomingMessage,
): Promise<SpeechServer['asked'][number] & { sound: ArrayBuffer }> {
  const headers = { 'content-type': request.headers['content-type'] ?? '' };
  const form = await new Response(new Uint8Array(await buffer(request)), { headers }).formData();
  const [file, hints] = [form.get('file'), form.get('prompt')];
  const isWave = file instanceof File && (await file.slice(0, 4).text()) === 'RIFF';
  return {
    bytes: isWave ? file.size : 0,
    hints: typeof hints === 'string' ? hints : '',
    sound: isWave ? await file.arrayBuffer() : new ArrayBuffer(),
  };
}
