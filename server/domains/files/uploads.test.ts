/*
 * Checks uploads in pieces and temporary links from the first piece to the end of their time,
 * through the server's own routes. Ann sends, and Ben mostly looks at what a reader gets to see.
 * The tests share one server, one folder of pieces and one clock that is moved forward by hand,
 * while the jobs run beside them. What a job brings about is therefore polled for and not expected
 * at once.
 */
import { createHash, randomBytes } from 'node:crypto';
import { existsSync, readdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeConversation, say } from '#server/domains/chat/public/testing.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { FileArrival, FileInfo, LinkArrival, PublicLink, TempLink } from '#shared/records/files.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { UPLOAD_PIECE_BYTES } from '#shared/vocabulary/files.ts';

const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann');
const ben = server.join(organizationId, 'Ben');
/**
 * Without running jobs nothing would mark quiet uploads, remove old pieces or expire links when
 * the clock moves.
 */
const stopJobs = jobs.start?.();
afterAll(() => stopJobs?.());

/**
 * Three pieces, numbered 0 to 2: two full ones and a last one of 1000 bytes, since `subarray`
 * stops at the end of the content.
 */
const content = randomBytes(UPLOAD_PIECE_BYTES * 2 + 1000);
const piece = (number: number) =>
  content.subarray(number * UPLOAD_PIECE_BYTES, (number + 1) * UPLOAD_PIECE_BYTES);

type Sending = { method?: string; bytes?: Buffer; body?: ReadableStream; sha256?: string };
/**
 * The checksum is that of `bytes` unless a test gives another one. With `body` alone it is the
 * checksum of nothing, so a stream that brings bytes does not match it. `x-file-size` tells the
 * size of the whole file, not of the piece.
 */
async function send<Body>(path: string, { method = 'POST', bytes, body, sha256 }: Sending = {}, who = ann) {
  const answer = await server.fetch(`/api/v1${path}`, {
    method,
    headers: {
      authorization: `Bearer ${who.token}`,
      'x-ketto-request': '1',
      'x-file-name': encodeURIComponent('Füße.mov'),
      'x-file-size': String(content.length),
      'x-piece-sha256':
        sha256 ??
        createHash('sha256')
          .update(bytes ?? '')
          .digest('hex'),
    },
    body: body ?? (bytes ? new Uint8Array(bytes) : null),
    duplex: 'half',
  });
  const text = await answer.text();
  // A 204 has no text, and `JSON.parse` would throw on that.
  return { status: answer.status, body: (text ? JSON.parse(text) : undefined) as Body };
}
/**
 * `more` is spread last, so a test can replace the right bytes, even with `undefined` when it
 * sends a stream instead.
 */
const put = (path: string, number: number, more: Sending = {}) =>
  send(`${path}/pieces/${number}`, { method: 'PUT', bytes: piece(number), ...more });

test('a file comes piece by piece while its message is there already, whatever goes wrong on the way', async () => {
  const conversationId = makeConversation([ann, ben], { private: true });
  const damaged = await send('/file-arrivals', { bytes: piece(0), sha256: '0'.repeat(64) });
  expect(damaged.status).toBe(409);
  const { body: first } = await send<FileArrival>('/file-arrivals', { bytes: piece(0) });
  expect(first).toMatchObject({
    file: {
      name: 'Füße.mov',
      size: content.length,
      arriving: { state: 'arriving', received: UPLOAD_PIECE_BYTES },
    },
    pieces: 1,
    received: UPLOAD_PIECE_BYTES,
  });
  const { id } = first.file;
  const path = `/file-arrivals/${id}`;
  // Only the first of three pieces is here, and the message can take the file along already.
  const { body: message } = await say(ann, conversationId, 'The film', { fileIds: [id] });
  const filesSeen = async () =>
    (await ben.ask<ChatMessage>('GET', `/chat/messages/${message.id}`)).body.files;
  expect(await filesSeen()).toMatchObject([{ id, arriving: { received: UPLOAD_PIECE_BYTES } }]);
  // Ben may see that the file is on its way, but cannot fetch it before it is whole.
  expect((await ben.ask('GET', `/files/${id}`)).status).toBe(409);

  // Ben listens before the refused pieces are sent. The first news below is about piece 1, so the
  // refusals told him nothing.
  const heard = await ben.listen();
  // Piece 1 has to come before piece 2.
  expect((await put(path, 2)).status).toBe(409);
  expect((await put(path, 1, { sha256: '0'.repeat(64) })).status).toBe(409);
  // `send` computes the checksum of the shortened bytes, so it fits; what is refused here is the
  // length, one byte too few.
  expect((await put(path, 1, { bytes: piece(1).subarray(1) })).status).toBe(400);
  expect((await send(`${path}/finish`)).status).toBe(409);
  // A connection that hung sends the same piece a second time.
  const twice = await Promise.all([put(path, 1), put(path, 1)]);
  // Which of the two wins is open, hence a set. One is taken and the other refused, and the count
  // below goes up by one only.
  expect(new Set(twice.map(({ status }) => status))).toEqual(new Set([204, 409]));
  expect((await send<FileArrival>(path, { method: 'GET' })).body).toMatchObject({ pieces: 2 });
  // Ben reads the message with this file, yet the state of the upload is for Ann, who sends it.
  expect((await send(path, { method: 'GET' }, ben)).status).toBe(404);
  await put(path, 2);
  // Finishing twice at once is no error: both requests get the finished file.
  const finished = await Promise.all([send<FileInfo>(`${path}/finish`), send<FileInfo>(`${path}/finish`)]);
  expect(finished.map(({ status }) => status)).toEqual([200, 200]);
  expect(finished[0]?.body.arriving).toBeUndefined();

  // The last piece brings all the bytes, but the file is still `arriving` then. It is `ready` only
  // after the finish.
  const news = [await heard(), await heard(), await heard()];
  expect(news).toMatchObject([
    { type: 'file', fileId: id, state: 'arriving', received: 2 * UPLOAD_PIECE_BYTES, conversationId },
    { state: 'arriving', received: content.length },
    { state: 'ready', received: content.length },
  ]);
  const saved = await server.fetch(`/api/v1/files/${id}`, {
    headers: { authorization: `Bearer ${ben.token}` },
  });
  expect(Buffer.from(await saved.arrayBuffer()).equals(content)).toBe(true);
  await expect.poll(() => existsSync(join(settings.data, 'file-pieces', id))).toBe(false);
});

test('neither a line that hung nor a server that stopped at the very end spoils a file', async () => {
  const { id } = (await send<FileArrival>('/file-arrivals', { bytes: piece(0) })).body.file;
  const path = `/file-arrivals/${id}`;
  const arriving = join(settings.data, 'file-pieces', id);
  const rest = Promise.withResolvers<void>();
  // Sends 1000 bytes, then hangs until `rest` is resolved, and sends 1000 more. That is neither
  // the length nor the checksum of piece 1.
  const wrong = new ReadableStream({
    start: async (stream) => {
      stream.enqueue(new Uint8Array(1000));
      await rest.promise;
      stream.enqueue(new Uint8Array(1000));
      stream.close();
    },
  });
  // Not awaited, because this request has to stay open while the same piece comes a second time.
  const hanging = put(path, 1, { bytes: undefined, body: wrong });
  // The pieces lie one after the other in a single file, so the hanging bytes follow piece 0.
  // Waiting for them makes sure that the second request really meets a half-written piece.
  await expect.poll(() => statSync(arriving).size).toBe(UPLOAD_PIECE_BYTES + 1000);
  expect((await put(path, 1)).status).toBe(204);
  rest.resolve();
  // The late bytes come after the good piece was taken. They are refused, and the comparison at
  // the end shows that they overwrote nothing.
  expect((await hanging).status).toBe(409);
  await put(path, 2);

  // It lay in its place already when the server stopped, and nothing had noted that.
  renameSync(arriving, join(settings.data, 'files', id));
  // The pieces are gone from their folder, and finishing has to accept the file that lies in its
  // final place.
  expect((await send(`${path}/finish`)).status).toBe(200);
  const saved = await server.fetch(`/api/v1/files/${id}`, {
    headers: { authorization: `Bearer ${ann.token}` },
  });
  expect(Buffer.from(await saved.arrayBuffer()).equals(content)).toBe(true);
});

test('an upload that nobody goes on with is told of soon, and ends after a day', async () => {
  const conversationId = makeConversation([ann, ben], { name: 'lost' });
  const begin = async () => (await send<FileArrival>('/file-arrivals', { bytes: piece(0) })).body.file.id;
  // Both begin at the same moment; only the first goes with a message.
  const [sent, unsent] = [await begin(), await begin()];
  const { body: message } = await say(ann, conversationId, 'The film', { fileIds: [sent] });
  const state = async () =>
    (await ben.ask<ChatMessage>('GET', `/chat/messages/${message.id}`)).body.files[0]?.arriving?.state;
  expect(await state()).toBe('arriving');
  moveClock(60_000);
  // After a minute of silence readers are told `failed`, but this is not final: half a day later
  // the next piece is still taken and the state goes back to `arriving`.
  await expect.poll(state).toBe('failed');
  moveClock(DAY_MS / 2);
  await put(`/file-arrivals/${sent}`, 1);
  expect(await state()).toBe('arriving');
  moveClock(DAY_MS / 2);
  const kept = () => readdirSync(join(settings.data, 'file-pieces'));
  // The unsent upload has been silent for a day and a minute, the sent one for half a day since
  // its piece 1. So only the unsent one is removed; the other is merely `failed` again and keeps
  // its bytes. The exact list below also needs the tests before this one to have left the folder
  // empty.
  await expect.poll(kept).not.toContain(unsent);
  expect([await state(), kept()]).toEqual(['failed', [sent]]);
  moveClock(DAY_MS / 2);
  await expect.poll(kept).toEqual([]);
  const asked = await Promise.all(
    [sent, unsent].map((id) => send(`/file-arrivals/${id}`, { method: 'GET' })),
  );
  // The upload that a message carries is still known and answers that it is over; of the other
  // nothing is left.
  expect(asked.map(({ status }) => status)).toEqual([410, 404]);
});

test('a file that waits for its turn is not lost', async () => {
  const conversationId = makeConversation([ann, ben], { name: 'slow' });
  const begin = async () => (await send<FileArrival>('/file-arrivals', { bytes: piece(0) })).body.file.id;
  const [coming, waiting] = [await begin(), await begin()];
  const { body: message } = await say(ann, conversationId, 'Films', { fileIds: [coming, waiting] });
  const states = async () =>
    (await ben.ask<ChatMessage>('GET', `/chat/messages/${message.id}`)).body.files.map(
      ({ arriving }) => arriving?.state,
    );
  // After 40 seconds `coming` gets a piece; after 80 `waiting` has been silent for longer than a
  // minute, but its sender for only 40 seconds. Both stay `arriving`, so the silence of the sender
  // counts and not that of one file.
  moveClock(40_000);
  await put(`/file-arrivals/${coming}`, 1);
  moveClock(40_000);
  // Gives the jobs time to run. Nothing is meant to change, so there is nothing to poll for, and
  // without the pause the next line would hold even if a job were about to mark the file.
  await sleep(100);
  expect(await states()).toEqual(['arriving', 'arriving']);
  moveClock(20_000);
  // Now the last piece is 60 seconds old, and both files fail together. One more piece for
  // `coming` brings both back.
  await expect.poll(states).toEqual(['failed', 'failed']);
  await put(`/file-arrivals/${coming}`, 2);
  expect(await states()).toEqual(['arriving', 'arriving']);
});

test('anybody with a temporary link can download the file until its time is over', async () => {
  const conversationId = makeConversation([ann, ben], { name: 'links' });
  const { id } = (await send<LinkArrival>('/temp-links', { bytes: piece(0) })).body.link;
  await put(`/temp-links/${id}`, 1);
  await put(`/temp-links/${id}`, 2);
  const finish = (minutes: number) => ann.ask<TempLink>('POST', `/temp-links/${id}/finish`, { minutes });
  await finish(1440);
  // No message has the link yet, so its time can still be changed: 30 minutes replace the day.
  const { body: link } = await finish(30);
  // `needLinks` takes only links that the sender made, and this one is Ann's.
  expect((await say(ben, conversationId, '', { linkIds: [id] })).status).toBe(422);
  const { body: message } = await say(ann, conversationId, '', { linkIds: [id] });
  const seen = async () => (await ben.ask<ChatMessage>('GET', `/chat/messages/${message.id}`)).body;
  expect(await seen()).toMatchObject({
    text: 'Füße.mov',
    linkNote: true,
    links: [{ id, state: 'ready', downloads: 0, canDelete: false }],
  });

  // A colleague forwards it, and takes that back.
  const again = { conversationId, clientKey: 'forwarded-once' };
  const { body: forward } = await ben.ask<ChatMessage>('POST', `/chat/messages/${message.id}/forward`, again);
  expect(forward.links).toMatchObject([{ id, state: 'ready' }]);
  // The link's `messageId` is still that of Ann's message, so `expireLinksOf` finds nothing for
  // the forward and the download below goes on working.
  expect((await ben.ask('DELETE', `/chat/messages/${forward.id}`)).status).toBe(204);

  const page = async () => (await (await server.fetch(`/api${link.url}`)).json()) as PublicLink;
  const download = () => server.fetch(`${link.url}/download`);
  expect((await (await download()).arrayBuffer()).byteLength).toBe(content.length);
  expect(await page()).toMatchObject({ name: 'Füße.mov', state: 'ready', downloads: 1 });
  expect((await server.fetch('/api/link/no-such-key')).status).toBe(404);

  // Parts are no way around the number of downloads.
  const part = (range: string) => server.fetch(`${link.url}/download`, { headers: { range } });
  // Everything but the first byte, so the answer does not start at 0 and counts as a part. With a
  // size of S, the S - 1 bytes divided by S round up to 1, which the whole download before has
  // already counted.
  const most = 'bytes=1-';
  expect((await part(most)).status).toBe(206);
  expect((await page()).downloads).toBe(1);
  // Together with the one above these are 100 parts of S - 1 bytes, half of them asked for from
  // the end. 100 * (S - 1) / S rounds up to 100, which is still allowed but uses up the link. One
  // part more gives 101 and is sent to the page instead.
  for (let time = 1; time < 100; time += 1) await part(time % 2 ? most : `bytes=-${content.length - 1}`);
  expect(await page()).toMatchObject({ downloads: 100, state: 'expired' });
  expect((await part(most)).status).toBe(303);
  // Brings the count below the limit again, so that `expired` further down can only come from the
  // time.
  write(() => run(sql`update tempLinks set downloads = 1`));

  moveClock(30 * 60_000);
  expect((await page()).state).toBe('expired');
  expect((await download()).headers.get('location')).toMatch(new RegExp(`${link.url}$`));
  // The job that `renewLinks` scheduled deletes the file. The row of the link stays because a
  // message carries it, and so the message can go on showing it as `expired`.
  await expect.poll(() => existsSync(join(settings.data, 'files', id))).toBe(false);
  expect((await seen()).links[0]?.state).toBe('expired');
});
