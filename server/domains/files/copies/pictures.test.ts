/*
 * Uploads pictures through the server's HTTP interface and checks which of them it calls viewable
 * and what it sends to show one. The requests carry the token of one member, and the stored files
 * are reached by the ids that the uploads answer.
 */
import { writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { FileInfo } from '#shared/records/files.ts';

const server = openTestServer();
const ann = server.join(server.organization(), 'Ann');

/**
 * The status is not looked at: an answer without `viewable` fails in the comparison of the test.
 */
async function upload(name: string, body: Uint8Array<ArrayBuffer>): Promise<FileInfo> {
  const headers = { authorization: `Bearer ${ann.token}`, 'x-ketto-request': '1', 'x-file-name': name };
  const answer = await server.fetch('/api/v1/files', { method: 'POST', headers, body });
  return answer.json() as Promise<FileInfo>;
}
const read = (path: string) =>
  server.fetch(`/api/v1${path}`, { headers: { authorization: `Bearer ${ann.token}` } });
const bytesOf = async (answer: Response) => new Uint8Array(await answer.arrayBuffer());

/** 120 by 80 pixels, red above and blue below, as an iPhone writes it. */
const PHOTO =
  'AAAAHGZ0eXBoZWljAAAAAG1pZjFoZWljbWlhZgAAAT9tZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAAA5waXRtAAAAAAABAAAAImlsb2MAAAAAREAAAQABAAAAAAFjAAEAAAAAAAAAWwAAACNpaW5mAAAAAAABAAAAFWluZmUCAAAAAAEAAGh2YzEAAAAAv2lwcnAAAAChaXBjbwAAAHVodmNDAQNwAAAAAAAAAAAAHvAA/P34+AAADwMgAAEAGEABDAH//wNwAAADAJAAAAMAAAMAHroCQCEAAQAoQgEBA3AAAAMAkAAAAwAAAwAeoDyBRZbqSSmubAgAAAMACAAAAwAIQCIAAQAHRAHBcrAiQAAAABRpc3BlAAAAAAAAAHgAAABQAAAAEHBpeGkAAAAAAwgICAAAABZpcG1hAAAAAAAAAAEAAQOBAoMAAABjbWRhdAAAAFcoAa8TgKGwKkevSJht0BOzmZTYfwNCBZpV6zKwNqXmkBP5+9DB+aG5jJNrLMwuWqWhSYPRHhMpbASQrNodG44AAFMBileja46R0ZtD9Kmqchv0gMgAMaA=';

test('photos of iPhones and scans show as pictures', async () => {
  const scan = await sharp({ create: { width: 30, height: 20, channels: 3, background: 'red' } })
    .tiff()
    .toBuffer();
  // `new Uint8Array` copies each Buffer into an ArrayBuffer of its own, which the type of `body`
  // asks for. The last file is only the first 300 bytes of the photo: its upload is answered too,
  // but it cannot be shown.
  const files = await Promise.all([
    upload('photo.heic', new Uint8Array(Buffer.from(PHOTO, 'base64'))),
    upload('scan.tif', new Uint8Array(scan)),
    upload('torn.heic', new Uint8Array(Buffer.from(PHOTO, 'base64').subarray(0, 300))),
  ]);
  expect(files.map(({ viewable }) => viewable)).toEqual([true, true, false]);
  const shown = resolve(settings.data, 'shown.jpeg');
  writeFileSync(shown, await bytesOf(await read(`/files/${files[0]?.id}?view=1`)));
  // The format is read from the bytes, so this shows that the HEIC photo was turned into a JPEG,
  // with its 120 by 80 pixels neither enlarged nor turned.
  const view = await sharp(shown).metadata();
  expect([view.format, view.width, view.height]).toEqual(['jpeg', 120, 80]);
});
