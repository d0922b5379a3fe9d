/*
 * Runs the presenting routes of a call over HTTP and checks who gets the presented file, whose
 * presentation stands and when it ends. Before each test Ann starts a new call in a new
 * organization, and Ben and the guest Gus join it. The helpers read that shared `call` when they
 * run, so they work only after the hook has set it. Files are put in place with addFile directly,
 * because uploading is not what is tested.
 */
import sharp from 'sharp';
import { beforeEach, expect, test } from 'vitest';
import { withTemporaryFile } from '#server/core/files.ts';
import { openTestServer } from '#server/core/testing.ts';
import { type Asking, makeConversation } from '#server/domains/chat/public/testing.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import type { Call, PresentAnswer } from '#shared/records/calls.ts';

const server = openTestServer();

let ann: Asking;
let ben: Asking;
let gus: Asking;
let call: Call;
// The order matters: the people must exist before the conversation, and `call` must be set before
// the joins, which build their path from its id. Ann needs no join, since starting a call also
// joins it.
beforeEach(async () => {
  const organizationId = server.organization();
  [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  gus = server.join(organizationId, 'Gus', 'guest');
  const channel = makeConversation([ann, ben, gus]);
  call = (await ann.ask<Call>('POST', '/calls', { conversationId: channel })).body;
  await join(ben);
  await join(gus);
});

const join = async ({ ask }: Asking, body?: object) =>
  (await ask<Call>('POST', `/calls/${call.id}/join`, body)).body;
const present = async ({ ask }: Asking, body: object) =>
  await ask<PresentAnswer>('POST', `/calls/${call.id}/present`, body);
/**
 * Asked as Ben, so it shows what the others see of Ann's presentation.
 */
const presenting = async () => (await ben.ask<Call>('GET', `/calls/${call.id}`)).body.presenting;
const upload = async ({ organizationId, membershipId }: Asking, name: string, content: Uint8Array) =>
  (await addFile([content], { organizationId, name, uploadedById: membershipId })).id;
/**
 * Uses the plain fetch of the server, because the answer is the bytes of a file and a test also
 * reads its headers.
 */
const fetchFile = ({ token }: Asking, fileId: string) =>
  server.fetch(`/api/v1/calls/${call.id}/file?file=${fileId}`, {
    headers: { authorization: `Bearer ${token}` },
  });

test('everyone in the call gets the file that is presented, and nothing else', async () => {
  const plan = await upload(ann, 'plan.pdf', Buffer.from('%PDF-1.7'));
  const other = await upload(ann, 'other.pdf', Buffer.from('%PDF-1.7'));
  expect(
    (await present(ben, { kind: 'file', fileId: plan })).status,
    'nobody shows what they cannot read',
  ).toBe(404);
  const { body } = await present(ann, { kind: 'file', fileId: plan, page: 0 });
  expect(body).toMatchObject({
    status: 'ready',
    presenting: { by: ann.membershipId, fileId: plan, page: 0 },
  });

  expect(await (await fetchFile(gus, plan)).text()).toBe('%PDF-1.7');
  expect((await fetchFile(ben, other)).status).toBe(404);
  // Gus was let in only by the call, so once he has left the refusal is 403, before the file is
  // even compared. Ben is still in it below and gets 404 instead, because nothing is presented any
  // more.
  await gus.ask('POST', `/calls/${call.id}/leave`, { hangUp: true });
  expect((await fetchFile(gus, plan)).status).toBe(403);
  await present(ann, { kind: null });
  expect((await fetchFile(ben, plan)).status).toBe(404);
});

test('a page that is turned too late takes nobody’s place', async () => {
  const fileId = await upload(ann, 'plan.pdf', Buffer.from('%PDF-1.7'));
  await present(ann, { kind: 'file', fileId, page: 0 });
  await present(ann, { kind: 'file', fileId, page: 2 });
  expect(await presenting()).toMatchObject({ kind: 'file', page: 2 });
  await present(ben, { kind: 'screen' });
  await present(ann, { kind: 'file', fileId, page: 3 });
  // Page 3 above counts as turning by default, since it is above 0. Page 0 would count as a new
  // presentation and take Ben's place, so a page turned back to the start has to say `turns:
  // true`.
  const late = await present(ann, { kind: 'file', fileId, page: 0, turns: true });
  expect(late.body.presenting).toMatchObject({ kind: 'screen', by: ben.membershipId });
});

test('what one presents ends with the page that has it, and not with its connection', async () => {
  const fileId = await upload(ann, 'plan.pdf', Buffer.from('%PDF-1.7'));
  await present(ann, { kind: 'file', fileId });
  // Ann comes back with the key that she got when she started the call, so her presentation goes
  // on, and she gets a key again.
  const { deviceKey } = await join(ann, { deviceKey: call.deviceKey });
  expect(await presenting()).toMatchObject({ fileId });
  // The answer was lost, and the page asks again.
  await join(ann, { deviceKey: call.deviceKey });
  expect([typeof deviceKey, await presenting()]).toEqual(['string', expect.objectContaining({ fileId })]);
  // Without a key she comes as another page, and what the earlier one presented ends.
  await join(ann);
  expect(await presenting()).toBeNull();
});

test('a picture has the same pixels for everyone, and no more than a phone can take', async () => {
  // 6000 × 4000 is 24 million pixels, more than is handed out, so the picture has to be made
  // smaller.
  const photo = sharp({ create: { width: 6000, height: 4000, channels: 3, background: 'red' } });
  const fileId = await upload(ann, 'roof.jpg', await photo.jpeg().toBuffer());
  expect((await present(ann, { kind: 'file', fileId })).body.status).toBe('ready');
  const shown = await fetchFile(ben, fileId);
  const { width, height } = await withTemporaryFile([await shown.bytes()], (path) => sharp(path).metadata());
  expect(shown.headers.get('content-type')).toBe('image/jpeg');
  // The target is about 16 million pixels, here roughly 4899 × 3266. The bounds leave room for
  // rounding the sides.
  expect(width * height).toBeGreaterThan(15_900_000);
  expect(width * height).toBeLessThan(16_100_000);

  // The name says PNG but the content is text, so preparing it fails and nothing is presented.
  const torn = await upload(ann, 'torn.png', Buffer.from('no picture'));
  expect(await present(ann, { kind: 'file', fileId: torn })).toMatchObject({
    status: 422,
    body: { error: { message: 'This picture could not be opened.' } },
  });
});
