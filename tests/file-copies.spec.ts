/** What the server makes of files with programs of others, and what strangers' files do not get out of that. */
import { execFileSync } from 'node:child_process';
import { createServer } from 'node:http';
import { join } from 'node:path';
import sharp from 'sharp';
import type { FileInfo, PdfCopy, PlayInfo } from '#shared/records/files.ts';
import { listenAnywhere } from './support/ports.ts';
import { needProgram } from './support/programs.ts';
import { type Colleague, expect, test } from './support/test.ts';

// These programs take their time to start, the more so on a busy machine.
const PATIENCE = { timeout: 200_000 };
test.describe.configure({ timeout: 240_000 });

async function upload({ api }: Colleague, name: string, data: string | Uint8Array): Promise<FileInfo> {
  const headers = { 'x-file-name': name };
  return (await api.post('/api/v1/files', { data: Buffer.from(data), headers })).json();
}

/** A short film in any format. */
const film = (how: string) =>
  execFileSync('ffmpeg', `-v error -f lavfi -i testsrc=size=64x48:rate=10 -t 1 ${how} pipe:1`.split(' '));
const STREAMED = '-f mp4 -movflags frag_keyframe+empty_moov';

const playOf = async ({ api }: Colleague, { id }: FileInfo): Promise<PlayInfo> =>
  (await api.get(`/api/v1/files/${id}/play`)).json();

test('films that browsers cannot play get a copy that they can', async ({ team }) => {
  needProgram('ffmpeg');
  const ann = await team.join('Ann');
  const [tape, phone, plain] = [
    await upload(ann, 'tape.webm', film('-f webm')),
    await upload(ann, 'phone.mov', film(`-c:v libx265 -x265-params log-level=none ${STREAMED}`)),
    await upload(ann, 'film.mp4', film(`-pix_fmt yuv420p ${STREAMED}`)),
  ];
  expect([tape, phone, plain].map(({ playable, play }) => [playable, play?.status])).toEqual([
    [undefined, 'pending'],
    ['video', 'pending'],
    ['video', 'ready'],
  ]);
  for (const file of [tape, phone]) {
    await expect
      .poll(() => playOf(ann, file), PATIENCE)
      .toMatchObject({ play: { status: 'ready', converted: true } });
    const copy = await ann.api.get(`/api/v1/files/${file.id}?view=1&c=1`);
    expect(copy.headers()['content-type']).toBe('video/mp4');
    expect((await copy.body()).includes('avc1')).toBe(true);
    expect((await ann.api.get(`/api/v1/files/${file.id}?poster=1`)).status()).toBe(200);
  }
  expect(await playOf(ann, plain)).toMatchObject({ play: { converted: false } });
});

test('a list that calls itself a film does not get at other files', async ({ team, server }) => {
  needProgram('ffmpeg');
  const ann = await team.join('Ann');
  const secret = await upload(ann, 'secret.mp4', film(STREAMED));
  const list = `ffconcat version 1.0\nfile '${join(server.data, 'files', secret.id)}'\n`;
  const fake = await upload(ann, 'film.wmv', list);
  expect(await playOf(ann, fake)).toEqual({ available: false });
  expect((await ann.api.get(`/api/v1/files/${fake.id}?view=1&c=1`)).status()).toBe(404);
});

test('a document becomes pages, without what it names on the computer and in its network', async ({
  team,
}, testInfo) => {
  needProgram('soffice');
  const ann = await team.join('Ann');
  const asked: string[] = [];
  const network = createServer((request, answer) => {
    asked.push(request.url ?? '');
    answer.end();
  });
  const port = await listenAnywhere(network);
  const secret = testInfo.outputPath('secret.png');
  await sharp({ create: { width: 50, height: 50, channels: 3, background: 'red' } }).toFile(secret);
  const pictures = `<img src="file://${secret}"><img src="http://127.0.0.1:${port}/here">`;
  const letter = await upload(ann, 'letter.doc', `<html><body><p>Dear Ann</p>${pictures}</body></html>`);
  const address = `/api/v1/presentations/file/${letter.id}`;
  expect((await ann.api.get(address)).status()).toBe(404);
  const prepare = async () => {
    const data = { fileId: letter.id };
    return ((await (await ann.api.post('/api/v1/presentations/prepare', { data })).json()) as PdfCopy).status;
  };
  await expect.poll(prepare, PATIENCE).toBe('ready');
  const pdf = (await (await ann.api.get(address)).body()).toString('latin1');
  expect(pdf).toMatch(/^%PDF/);
  expect([pdf.includes('/Subtype/Image'), asked]).toEqual([false, []]);
  network.close();
});
