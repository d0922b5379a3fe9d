/*
 * Follows one request for names through consent, access to the files, the making of small pictures
 * and the cleaning of names. The engine here is the demo one, so the names come from the task's
 * `sample` and can be foretold.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { openTestServer } from '#server/core/testing.ts';
import type { FileInfo, NameSuggestions } from '#shared/records/files.ts';

const server = openTestServer();
const organizationId = server.organization();
const [ann, ben] = [server.join(organizationId, 'Ann', 'owner'), server.join(organizationId, 'Ben')];
await ann.ask('PATCH', '/ketto-ai', { enabled: true });

async function upload(name: string, content: Uint8Array<ArrayBuffer>): Promise<string> {
  const answer = await server.fetch('/api/v1/files', {
    method: 'POST',
    headers: { authorization: `Bearer ${ann.token}`, 'x-ketto-request': '1', 'x-file-name': name },
    body: content,
  });
  return ((await answer.json()) as FileInfo).id;
}

test('photos get names from what they are sent with, once the person has allowed it', async () => {
  const red = { width: 1200, height: 900, channels: 3, background: 'red' } as const;
  const photo = new Uint8Array(await sharp({ create: red }).jpeg().toBuffer());
  const noise = { type: 'gaussian', mean: 128, sigma: 90 } as const;
  // So full of detail that it has to become smaller than others.
  const gravel = new Uint8Array(
    await sharp({ create: { ...red, noise } })
      .jpeg()
      .toBuffer(),
  );
  const files = [await upload('IMG_1.jpg', gravel), await upload('IMG_2.jpg', photo)] as const;
  const letter = await upload('letter.pdf', new Uint8Array([1, 2, 3]));
  // The second photo is asked for first, to show that the answer keeps the order of the request
  // and not that of the uploads.
  const ask = (who: typeof ann, more = {}) =>
    who.ask<NameSuggestions>('POST', '/files/name-suggestions', {
      fileIds: [files[1], files[0], letter],
      context: { where: 'email', subject: 'Re: Tap 3/4" drips' },
      ...more,
    });
  await ann.ask('PUT', '/ketto-ai/consent', { agree: false });
  expect((await ask(ann)).status).toBe(403);
  // Ben agrees too, so that his 422 at the end comes from Ann's files and not from a missing
  // consent, which gives 403.
  for (const who of [ann, ben]) {
    await who.ask('PUT', '/ketto-ai/consent', { agree: true });
  }
  const { body } = await ask(ann);
  const day = new Date().toISOString().slice(0, 10);
  // "Re: " is cut off, and the slash and the quote become spaces that are then drawn together:
  // `Tap 3/4" drips` turns into "Tap 3 4 drips". The letter is missing, as it came without a
  // picture.
  expect(body).toEqual({
    suggestions: [
      { fileId: files[1], name: `Tap 3 4 drips ${day}.jpg` },
      { fileId: files[0], name: `Tap 3 4 drips ${day} (2).jpg` },
    ],
    sample: true,
  });
  // A picture that is sent along is passed on as it is, so even these bytes, which are no JPEG,
  // bring the letter in as the third.
  const pictures = [{ fileId: letter, data: Buffer.from('a picture').toString('base64') }];
  expect((await ask(ann, { pictures })).body.suggestions).toHaveLength(3);
  // What he cannot read goes nowhere.
  expect((await ask(ben)).status).toBe(422);
});
