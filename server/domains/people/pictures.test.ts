/*
 * Runs the picture and nickname routes against a test server, acting as members of a fresh
 * organization. The first test follows one picture from upload through the event and the lists of
 * a colleague and a guest to the served bytes and its removal. Its steps build on each other: the
 * version from the upload is what the later list and address are checked with.
 */
import { writeFileSync } from 'node:fs';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { PictureVersion } from '#shared/records/people.ts';

const server = openTestServer();

test('a picture is written anew, and known to those who know the person', async () => {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const gus = server.join(organizationId, 'Gus', 'guest');
  // Neither square nor free of EXIF, so that the check at the end can tell a cropped and rewritten
  // picture from the uploaded one.
  const photo = await sharp({ create: { width: 400, height: 300, channels: 3, background: 'teal' } })
    .withExif({ IFD0: { Artist: 'Somebody' } })
    .jpeg()
    .toBuffer();
  const put = (token: string, body: Uint8Array<ArrayBuffer>) =>
    server.fetch('/api/v1/me/picture', {
      method: 'PUT',
      headers: { authorization: `Bearer ${token}`, 'x-ketto-request': '1', 'content-type': 'image/jpeg' },
      body,
    });
  // Listening starts before the upload, or the event could pass unheard. Gus is told although he
  // shares no conversation with Ann yet.
  const told = await gus.listen();
  const { v } = (await (await put(ann.token, new Uint8Array(photo))).json()) as PictureVersion;
  expect((await told()).type).toBe('pictures');
  expect((await put(ann.token, new Uint8Array([1, 2, 3]))).status).toBe(422);

  const known = async (who: typeof ann) =>
    (await who.ask<{ data: PictureVersion[] }>('GET', '/pictures')).body.data;
  // Still the version of the first upload, so the refused one has replaced nothing.
  expect(await known(ben)).toEqual([{ membershipId: ann.membershipId, v }]);
  expect(await known(gus)).toEqual([]);
  makeConversation([ann, gus], { name: 'with-gus' });
  expect(await known(gus)).toHaveLength(1);

  const shown = await server.fetch(`/api/v1/pictures/${ann.membershipId}?v=${v}`, {
    headers: { authorization: `Bearer ${gus.token}` },
  });
  const file = `${settings.data}/shown.jpg`;
  writeFileSync(file, await shown.bytes());
  const { width, height, exif } = await sharp(file).metadata();
  expect([width, height, exif]).toEqual([256, 256, undefined]);
  await ann.ask('DELETE', '/me/picture');
  expect(await known(ben)).toEqual([]);
});

test('people set their own nickname, those in charge everybody’s', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'admin');
  const ben = server.join(organizationId, 'Ben');
  expect((await ben.ask('PUT', '/me/nickname', { nickname: ' Big  Ben ' })).body).toEqual({
    nickname: 'Big Ben',
  });
  expect((await ben.ask('PUT', `/team/${ann.membershipId}/nickname`, { nickname: 'Boss' })).status).toBe(403);
  const refused = await ann.ask('PUT', `/team/${ben.membershipId}/nickname`, { nickname: 'ben@work' });
  expect(refused).toMatchObject({
    status: 422,
    body: { error: { message: 'A nickname cannot be an email address.' } },
  });
  // An empty nickname takes away the one that Ben set, which then reads as null.
  await ann.ask('PUT', `/team/${ben.membershipId}/nickname`, { nickname: '' });
  expect((await ben.ask('GET', '/me/nickname')).body).toEqual({ nickname: null });
});
