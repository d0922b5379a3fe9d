/*
 * Tries the routes for bug reports through a test server: sending a report, sending it again, and
 * adding a screenshot to it. The helpers post a report, upload raw bytes with a person's token,
 * and read the stored row directly, so that the tests can compare the answer with what was kept.
 * One server, its database and its folder of files serve all the tests. They therefore lean on
 * their order: one expects consecutive report numbers, and another expects its screenshot to be
 * the only file in the folder.
 */
import { randomUUID } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { get, sql } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, type TestPerson } from '#server/core/testing.ts';
import type { SentBugReport } from '#shared/records/bug-reports.ts';

const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann');
const guest = server.join(organizationId, 'Gus', 'guest');

/**
 * A fresh clientKey on each call makes each report a new one, unless a test passes its own key to
 * repeat a report.
 */
const report = (more: object = {}) => ({
  text: 'It stopped',
  screen: '/app/inbox',
  app: { platform: 'web', version: '', device: 'Firefox 140 on Linux' },
  withScreenshot: true,
  clientKey: randomUUID(),
  topic: 'other',
  ...more,
});
/**
 * Gives back the body alone, so a refusal shows up only through the missing id or number.
 */
const send = async (who: typeof ann, more?: object) =>
  (await who.ask<SentBugReport>('POST', '/bug-reports', report(more))).body;

/**
 * The content type says JPEG whatever the bytes are, so the tests show that the route judges the
 * picture by its content.
 */
const upload = ({ token }: TestPerson, id: string, picture: Uint8Array<ArrayBuffer>) =>
  server.fetch(`/api/v1/bug-reports/${id}/screenshot`, {
    method: 'PUT',
    headers: { authorization: `Bearer ${token}`, 'x-ketto-request': '1', 'content-type': 'image/jpeg' },
    body: picture,
  });

const stored = (id: string) =>
  get<{ text: string; screenshotId: string | null }>(
    sql`select text, screenshotId from bugReports where id = ${id}`,
  );
/**
 * The EXIF entry is there to be lost: the screenshot test checks that none of it survives. AVIF
 * stands for a real picture in a format that the route refuses.
 */
const picture = async (format: 'png' | 'avif') => {
  const plain = sharp({ create: { width: 30, height: 20, channels: 3, background: 'red' } });
  const bytes = await plain
    .withExif({ IFD0: { Artist: 'Somebody' } })
    .toFormat(format)
    .toBuffer();
  return new Uint8Array(bytes);
};

test('a report that is sent again after its answer was lost is one report, with its last words', async () => {
  const clientKey = randomUUID();
  const first = await send(ann, { clientKey });
  expect(await send(ann, { clientKey, text: 'It stopped, and then started' })).toEqual(first);
  expect(stored(first.id)?.text).toBe('It stopped, and then started');
  // Keys are unique per membership, so the same key from the guest makes a second report. Its
  // number is exactly one higher, which also shows that Ann's repeat used up no number.
  expect((await send(guest, { clientKey })).number).toBe(first.number + 1);
});

test('a screenshot is kept as a new JPEG, and a second one takes its place', async () => {
  const { id } = await send(ann);
  const png = await picture('png');
  expect((await upload(ann, id, png)).status).toBe(204);
  // Has to be read before the second upload, which overwrites it in the row.
  const earlier = stored(id)?.screenshotId;
  expect((await upload(ann, id, png)).status).toBe(204);
  const screenshotId = stored(id)?.screenshotId ?? '';
  const kept = () => readdirSync(join(settings.data, 'files'));
  // Polls because the route does not wait for the earlier file to be removed, so it can still be
  // in the folder for a moment after the answer.
  await expect.poll(kept).toEqual([screenshotId]);
  expect(earlier).not.toBe(screenshotId);
  const { format, width, exif } = await sharp(join(settings.data, 'files', screenshotId)).metadata();
  expect({ format, width, exif }).toEqual({ format: 'jpeg', width: 30, exif: undefined });
});

test('only the picture that somebody announced is taken from them', async () => {
  const [announced, without] = [await send(ann), await send(ann, { withScreenshot: false })];
  const png = await picture('png');
  const text = new TextEncoder().encode('<svg xmlns="http://www.w3.org/2000/svg"/>');
  // The first two fail in ownReport: one is somebody else's report, the other announced no
  // screenshot. The 60 bytes begin like a PNG but break off, and the last body is one byte over
  // the limit of 20,971,520.
  const cases: [TestPerson, string, Uint8Array<ArrayBuffer>, number][] = [
    [guest, announced.id, png, 404],
    [ann, without.id, png, 404],
    [ann, announced.id, text, 422],
    [ann, announced.id, await picture('avif'), 422],
    [ann, announced.id, png.slice(0, 60), 422],
    [ann, announced.id, new Uint8Array(20 * 1024 * 1024 + 1), 413],
  ];
  // The uploads run at once, but Promise.all keeps their order, so each status lines up with its
  // case.
  const answers = await Promise.all(cases.map(([who, id, bytes]) => upload(who, id, bytes)));
  expect(answers.map(({ status }) => status)).toEqual(cases.map(([, , , status]) => status));
  // Passes only if the row exists and holds null; a missing row would give undefined.
  expect(stored(announced.id)?.screenshotId).toBeNull();
});
