/*
 * Drives the making of copies end to end through the API of a test server: playable films with
 * posters, PDFs of documents, and pictures that can be shown. A test uploads as one member, polls
 * where the copy is made in the background, and then reads back what was kept. Making runs from
 * beforeAll to afterAll, and its stop function lies in a shared variable so that a test can
 * interrupt it and start it anew. Tests that need ffmpeg or LibreOffice are skipped where the
 * program is missing.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { resolve } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { pathOf } from '#server/core/files.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { FileInfo, PdfCopy, PlayInfo } from '#shared/records/files.ts';
import { startMaking } from './making.ts';
import { hasProgram } from './programs.ts';

const server = openTestServer();
const ann = server.join(server.organization(), 'Ann');
/**
 * Awaited at the top, because `runIf` takes its condition while the tests are collected, before
 * `beforeAll` runs.
 */
const [hasFfmpeg, hasOffice] = await Promise.all([hasProgram('ffmpeg'), hasProgram('soffice')]);

let stop: () => void;
beforeAll(() => {
  stop = startMaking();
});
// Reads `stop` only at the end, so it ends the making that the first test started anew; passing
// `stop` itself would hand over undefined.
afterAll(() => stop());

async function upload(name: string, body: string | Uint8Array<ArrayBuffer>): Promise<FileInfo> {
  const headers = { authorization: `Bearer ${ann.token}`, 'x-ketto-request': '1', 'x-file-name': name };
  const answer = await server.fetch('/api/v1/files', { method: 'POST', headers, body });
  return answer.json() as Promise<FileInfo>;
}
const read = (path: string) =>
  server.fetch(`/api/v1${path}`, { headers: { authorization: `Bearer ${ann.token}` } });
const bytesOf = async (answer: Response) => new Uint8Array(await answer.arrayBuffer());

/** A short film in any format. */
const film = (...how: string[]) =>
  new Uint8Array(
    execFileSync('ffmpeg', [
      ...'-v error -f lavfi -i testsrc=size=64x48:rate=10 -t 1'.split(' '),
      ...how,
      'pipe:1',
    ]),
  );

/**
 * Shorter than the 90 seconds of a test, so that a wait that fails is reported as such.
 */
const PATIENCE = { timeout: 60_000, interval: 200 };
/**
 * `waitUntil` asks again for as long as it gets undefined. Every other state ends the wait, also a
 * failure or a body without `play`.
 */
const playOf = (id: string) =>
  vi.waitUntil(async () => {
    const { body } = await ann.ask<PlayInfo>('GET', `/files/${id}/play`);
    return body.play?.status === 'pending' ? undefined : body;
  }, PATIENCE);

test.runIf(hasFfmpeg)(
  'films that browsers cannot play get a copy that they can',
  async () => {
    // H.265 is not among the pictures that count as playable, so this film needs a copy although
    // it is an MP4 inside. The fragments let ffmpeg write to a pipe, where it cannot go back to
    // fill in the index.
    const phone = '-c:v libx265 -x265-params log-level=none -f mp4 -movflags frag_keyframe+empty_moov';
    const films = await Promise.all([
      upload('tape.webm', film('-f', 'webm')),
      upload('phone.mov', film(...phone.split(' '))),
      upload('film.mp4', film(...'-pix_fmt yuv420p -f mp4 -movflags frag_keyframe+empty_moov'.split(' '))),
    ]);
    // While its copy is pending, a film is offered as it is only when it is an mp4 or mov. The
    // third has H.264 inside and needs no copy, so it is ready at once.
    expect(films.map(({ playable, play }) => [playable, play?.status])).toEqual([
      [undefined, 'pending'],
      ['video', 'pending'],
      ['video', 'ready'],
    ]);
    // What was not done when the server stopped goes on when it starts again.
    stop();
    stop = startMaking();
    const plays = await Promise.all(films.map(({ id }) => playOf(id)));
    expect(plays.map((info) => info?.play?.converted)).toEqual([true, true, false]);
    const copy = await read(`/files/${films[0]?.id}?view=1&c=1`);
    expect(copy.headers.get('content-type')).toBe('video/mp4');
    expect(new TextDecoder('latin1').decode(await bytesOf(copy))).toContain('avc1');
    expect((await read(`/files/${films[0]?.id}?poster=1`)).status).toBe(200);
  },
  90_000,
);

test.runIf(hasFfmpeg)(
  'a list that calls itself a film does not get at other files',
  async () => {
    const secret = await upload('secret.mp4', film('-f', 'mp4', '-movflags', 'frag_keyframe+empty_moov'));
    // The name says film, but the first bytes match no known format, so no copy is asked for and
    // ffmpeg never follows the path.
    const list = await upload('film.wmv', `ffconcat version 1.0\nfile '${resolve(pathOf(secret.id))}'\n`);
    expect(await playOf(list.id)).toEqual({ available: false });
    expect((await read(`/files/${list.id}?view=1&c=1`)).status).toBe(404);
  },
  90_000,
);

test.runIf(hasOffice)(
  'a document becomes pages, without what it names on this computer and in its network',
  async () => {
    const asked: string[] = [];
    const network = createServer((request, answer) => {
      asked.push(request.url ?? '');
      answer.end();
    }).listen(0, '127.0.0.1');
    // Before the server listens, `address()` is null and there is no port to read.
    await once(network, 'listening');
    const { port } = network.address() as AddressInfo;
    const secret = resolve(settings.data, 'secret.png');
    await sharp({ create: { width: 50, height: 50, channels: 3, background: 'red' } }).toFile(secret);
    const { id } = await upload(
      'letter.doc',
      `<html><body><p>Dear Ann</p><img src="file://${secret}"><img src="http://127.0.0.1:${port}/here"></body></html>`,
    );
    // Uploading alone makes no PDF; the first request to prepare it does.
    expect((await read(`/presentations/file/${id}`)).status).toBe(404);
    await vi.waitUntil(async () => {
      const { body } = await ann.ask<PdfCopy>('POST', '/presentations/prepare', { fileId: id });
      return body.status === 'ready';
    }, PATIENCE);
    const pdf = new TextDecoder('latin1').decode(await bytesOf(await read(`/presentations/file/${id}`)));
    expect(pdf).toMatch(/^%PDF/);
    // The dictionary of an embedded picture stands uncompressed in a PDF, so this search would
    // find one.
    expect([pdf.includes('/Subtype/Image'), asked]).toEqual([false, []]);
    network.close();
  },
  90_000,
);

/** 120 by 80 pixels, red above and blue below, as an iPhone writes it. */
const PHOTO =
  'AAAAHGZ0eXBoZWljAAAAAG1pZjFoZWljbWlhZgAAAT9tZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAAA5waXRtAAAAAAABAAAAImlsb2MAAAAAREAAAQABAAAAAAFjAAEAAAAAAAAAWwAAACNpaW5mAAAAAAABAAAAFWluZmUCAAAAAAEAAGh2YzEAAAAAv2lwcnAAAAChaXBjbwAAAHVodmNDAQNwAAAAAAAAAAAAHvAA/P34+AAADwMgAAEAGEABDAH//wNwAAADAJAAAAMAAAMAHroCQCEAAQAoQgEBA3AAAAMAkAAAAwAAAwAeoDyBRZbqSSmubAgAAAMACAAAAwAIQCIAAQAHRAHBcrAiQAAAABRpc3BlAAAAAAAAAHgAAABQAAAAEHBpeGkAAAAAAwgICAAAABZpcG1hAAAAAAAAAAEAAQOBAoMAAABjbWRhdAAAAFcoAa8TgKGwKkevSJht0BOzmZTYfwNCBZpV6zKwNqXmkBP5+9DB+aG5jJNrLMwuWqWhSYPRHhMpbASQrNodG44AAFMBileja46R0ZtD9Kmqchv0gMgAMaA=';

test('photos of iPhones and scans show as pictures', async () => {
  const scan = await sharp({ create: { width: 30, height: 20, channels: 3, background: 'red' } })
    .tiff()
    .toBuffer();
  // The last one keeps 300 bytes of the photo: a name ending in heic is not enough to be viewable.
  const files = await Promise.all([
    upload('photo.heic', new Uint8Array(Buffer.from(PHOTO, 'base64'))),
    upload('scan.tif', new Uint8Array(scan)),
    upload('torn.heic', new Uint8Array(Buffer.from(PHOTO, 'base64').subarray(0, 300))),
  ]);
  expect(files.map(({ viewable }) => viewable)).toEqual([true, true, false]);
  const shown = resolve(settings.data, 'shown.jpeg');
  writeFileSync(shown, await bytesOf(await read(`/files/${files[0]?.id}?view=1`)));
  const view = await sharp(shown).metadata();
  expect([view.format, view.width, view.height]).toEqual(['jpeg', 120, 80]);
});
