/*
 * Stores small files through `keepFile`, asks for them with `fileAnswer`, and compares the data
 * folder before and after what fails. The tests share one server, organization and folder, so
 * files of earlier tests are still there and the checks are for a difference or a single id.
 * Uploads that break off come through real HTTP servers, while expiry runs on a clock that the
 * tests move.
 */
import { once } from 'node:events';
import { readdirSync, writeFileSync } from 'node:fs';
import { request as httpRequest } from 'node:http';
import { connect, constants, createServer as createHttp2Server } from 'node:http2';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { serve } from '@hono/node-server';
import { expect, test, vi } from 'vitest';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { moveClock } from './clock.ts';
import { all, insert, run, sql, write } from './database.ts';
import { fileAnswer, files, keepFile, removeFile, removeLeftFiles, type StoredFile } from './files.ts';
import { jobs } from './jobs.ts';
import { rememberBody, uploadOf } from './requests/bodies.ts';
import { settings } from './settings.ts';
import { openTestServer } from './testing.ts';

const organizationId = openTestServer().organization();

async function* text(...parts: string[]) {
  for (const part of parts) yield Buffer.from(part);
}
/**
 * `hold` hands back the file itself, so this resolves to the stored record, which `ask` needs.
 */
const keep = (content: AsyncIterable<Uint8Array>, name = 'a.txt') =>
  keepFile(content, { organizationId, name }, (file) => file);
const ask = (file: StoredFile, headers: Record<string, string> = {}) =>
  fileAnswer(new Request('http://test/', { headers }), file);

/** Everything that lies in the data folder. */
const onDisk = () =>
  readdirSync(settings.data, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ name }) => name);

// The header counts its last byte in, `askedRange` does not: `bytes=8-99` gives start 8 and end
// min(10, 100) = 10, answered as 8-9. `bytes=-3` starts at 10 - 3 = 7. `bytes=10-` is empty, hence
// 416, while a reversed or double range counts as none and gets the whole file.
test.each<[string | null, number, string, string | null]>([
  [null, 200, '0123456789', null],
  ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
  ['bytes=7-', 206, '789', 'bytes 7-9/10'],
  ['bytes=8-99', 206, '89', 'bytes 8-9/10'],
  ['bytes=-3', 206, '789', 'bytes 7-9/10'],
  ['bytes=-99', 206, '0123456789', 'bytes 0-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=4-2', 200, '0123456789', null],
  ['bytes=0-1,4-5', 200, '0123456789', null],
])('asked for %s it answers %i', async (range, status, content, answered) => {
  const file = await keep(text('01234', '56789'));
  const answer = await ask(file, range ? { range } : {});
  expect([answer.status, await answer.text()]).toEqual([status, content]);
  expect(answer.headers.get('content-range')).toBe(answered);
});

test('the rest of another file is no answer to who has its beginning', async () => {
  // The etag is the file's quoted id. Another one in `if-range` drops the range, so nobody joins
  // halves of two files.
  const answer = await ask(await keep(text('new file')), { range: 'bytes=4-', 'if-range': '"the old one"' });
  expect(await answer.text()).toBe('new file');
});

// The long name shows the limit: its stem is cut to 195 characters, which makes 200 with `.jpeg`.
// A blank name becomes `file`, and half a surrogate pair the replacement character.
test.each([
  ['../../etc/passwd', '..-..-etc-passwd'],
  ['C:\\temp\\"a".html', 'C:-temp-"a".html'],
  ['a\r\nset-cookie: b=c.txt', 'aset-cookie: b=c.txt'],
  ['invoice\u202Efdp.exe', 'invoicefdp.exe'],
  [`${'long '.repeat(80)}.jpeg`, `${'long '.repeat(39)}.jpeg`],
  ['half \uD83D.txt', 'half \uFFFD.txt'],
  ['  ', 'file'],
  ['Müller’s “(plan)”.pdf', 'Müller’s “(plan)”.pdf'],
])('a file given as %j is only ever saved, under a harmless name', async (given, name) => {
  const file = await keep(text('<script>'), given);
  expect(onDisk()).toContain(file.id);
  const { headers } = await ask(file);
  const disposition = headers.get('content-disposition') ?? '';
  // The pattern has no apostrophe, bracket or asterisk: `encodeURIComponent` leaves those alone,
  // so `encodedName` has to encode them.
  expect(disposition).toMatch(/^attachment; filename\*=UTF-8''[\w.%!~-]+$/);
  expect(decodeURIComponent(disposition.split("''")[1] ?? '')).toBe(name);
  expect(headers.get('content-type')).toBe('application/octet-stream');
  expect(headers.get('x-content-type-options')).toBe('nosniff');
  expect(headers.get('content-security-policy')).toMatch(/^sandbox;/);
});

test('what does not arrive whole leaves nothing', async () => {
  const before = onDisk();
  const failed: unknown[] = [];
  const server = serve({
    port: 0,
    fetch: async (request, { incoming }) => {
      rememberBody(request, incoming);
      await keep(uploadOf(request, 100)).catch((error) => failed.push(error));
      return new Response();
    },
  });
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const upload = (length: number) => {
    const sending = httpRequest({ port, method: 'PUT', headers: { 'content-length': length } });
    // Destroying the request can raise an error on this side too, which would be uncaught without
    // a listener.
    sending.on('error', () => {});
    return sending;
  };
  const torn = upload(20);
  torn.write('0123456789', () => torn.destroy());
  await expect.poll(() => failed.length).toBe(1);
  upload(101).end('x'.repeat(101));
  await expect.poll(() => failed.length).toBe(2);
  server.close();

  // `hold` throws after the row is inserted and before the file is moved: the transaction takes
  // back the row, and `withTemporaryFile` removes the content.
  const refuse = () => {
    throw new Error('No record, no file.');
  };
  await expect(keepFile(text('abc'), { organizationId, name: 'a.txt' }, refuse)).rejects.toThrow('No record');
  expect(onDisk()).toEqual(before);
  // Comparing rows with files works only while nothing but kept files lies in the data folder.
  expect(all(sql`select id from files`)).toHaveLength(before.length);
});

test('what fails at once leaves nothing either', async () => {
  const before = onDisk();
  async function* failing(): AsyncGenerator<Uint8Array> {
    // Yields nothing, so the failure can come while the file is still being opened.
    // `withTemporaryFile` waits for its `close` before removing it; otherwise it could appear
    // afterwards. That depends on timing, hence the many rounds.
    yield* [];
    throw new Error('Broken');
  }
  for (let time = 0; time < 100; time += 1) {
    // Those at the same time would wait for each other.
    await expect(keep(failing())).rejects.toThrow('Broken');
  }
  expect(onDisk()).toEqual(before);
});

test('over HTTP/2 neither', async () => {
  const before = onDisk();
  let refusal: unknown;
  const server = serve({
    port: 0,
    createServer: createHttp2Server,
    fetch: async (request, { incoming }) => {
      rememberBody(request, incoming);
      // The body is read only once the stream is closed, so `uploadOf` meets an upload that is
      // already torn.
      await once(incoming, 'close');
      await keep(uploadOf(request, 100)).catch((error) => {
        refusal = error;
      });
      return new Response();
    },
  });
  await once(server, 'listening');
  const connection = connect(`http://localhost:${(server.address() as AddressInfo).port}`);
  const torn = connection.request({ ':method': 'PUT', 'content-length': 20 });
  torn.write('0123456789', () => torn.close(constants.NGHTTP2_CANCEL));
  await expect.poll(() => refusal).toMatchObject({ code: 'incomplete' });
  expect(onDisk()).toEqual(before);
  connection.destroy();
  server.close();
});

test('a file goes with its record, and stays when that does', async () => {
  const [stays, removed] = await Promise.all([keep(text('a')), keep(text('b'))]);
  expect(() =>
    write(() => {
      removeFile(stays.id);
      throw new Error('Something else failed.');
    }),
  ).toThrow('Something else');
  write(() => removeFile(removed.id));
  // `removeContent` does not wait for the disk, so the file may outlast the write for a moment.
  await expect.poll(onDisk).not.toContain(removed.id);

  expect((await ask(stays)).status).toBe(200);
  await expect(ask(removed)).rejects.toMatchObject({ status: 404 });
});

test('what an older database does not know stays for a week, and for good when the newest is put back', async () => {
  const told = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const stop = jobs.start?.();
  const [known, unknown] = await Promise.all([keep(text('a')), keep(text('b'))]);
  // Deletes only the rows, as `removeFile` would take the contents along.
  write(() => run(sql`delete from files where id in (${known.id}, ${unknown.id})`));
  await removeLeftFiles();
  expect(told).toHaveBeenCalledOnce();
  moveClock(6 * DAY_MS);
  // The job from the first round still waits, so this one returns early. Scheduling anew would put
  // the removal off to day 13.
  await removeLeftFiles();
  write(() => insert('files', known));
  expect(onDisk()).toEqual(expect.arrayContaining([known.id, unknown.id]));

  // On day 7 the job asks the database again and spares the file whose row came back.
  moveClock(DAY_MS);
  await expect.poll(onDisk).not.toContain(unknown.id);
  expect(onDisk()).toContain(known.id);
  stop?.();
  told.mockRestore();
});

test('a start removes what was arriving when the server stopped', async () => {
  // Needs the folder that earlier uploads made, as writing a file makes none.
  writeFileSync(join(settings.data, 'arriving-files', 'half'), 'ha');
  files.start?.()();
  expect(onDisk()).not.toContain('half');
});
