/** Stands in for a speech engine, for the tests: it speaks the same interface and always hears the same. */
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
  /** Answers this from now on; null: it fails. */
  hear: (text: string | null) => void;
  stop: () => Promise<void>;
};

/** Engines need a moment; so does this one where a test wants to look at what happens meanwhile. */
export async function startSpeechServer(waitMs = 0): Promise<SpeechServer> {
  const asked: SpeechServer['asked'] = [];
  let heard: string | null = 'the quay is here';
  const server = createServer((request, response) => {
    const answer = (status: number, body: object) => {
      response.writeHead(status, { 'content-type': 'application/json' });
      response.end(JSON.stringify(body));
    };
    const listen = async () => {
      const form = await readForm(request);
      asked.push(form);
      await setTimeout(waitMs);
      const isRight = request.url === '/v1/audio/transcriptions' && form.bytes > 0 && heard !== null;
      answer(isRight ? 200 : 400, { text: heard });
    };
    void listen();
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    asked,
    hear: (text) => {
      heard = text;
    },
    stop: async () => {
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
    },
  };
}

async function readForm(request: IncomingMessage): Promise<SpeechServer['asked'][number]> {
  const headers = { 'content-type': request.headers['content-type'] ?? '' };
  const form = await new Response(new Uint8Array(await buffer(request)), { headers }).formData();
  const [file, hints] = [form.get('file'), form.get('prompt')];
  const isWave = file instanceof File && (await file.slice(0, 4).text()) === 'RIFF';
  return { bytes: isWave ? file.size : 0, hints: typeof hints === 'string' ? hints : '' };
}
