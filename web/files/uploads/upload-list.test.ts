/*
 * Drives an upload list as a composer does: files are added, questions answered, and batches
 * handed off to messages. Whole files go to a stubbed `fetch` that answers with a record made from
 * the name, while roads for pieces and links are handed in by the tests. What is checked is the
 * state that the list shows, what reaches the server, and what a batch delivers after it has left
 * the list.
 */
import { expect, test, vi } from 'vitest';
import type { FileInfo, TempLink } from '#shared/records/files.ts';
import { askAs } from '#web/foundation/api.ts';
import type { ShrinkVideo } from '#web/foundation/host/phone-host.ts';
import { pretendPhone } from '#web/foundation/host/testing.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { cutIntoBatches } from './batches.ts';
import { createUploadList } from './upload-list.ts';
import { findFileUpload, type Road } from './upload-store.ts';

const MB = 1024 * 1024;

/** A file that only says how large it is. */
const file = (name: string, size: number, type = '') =>
  Object.defineProperty(new File(['x'], name, { type }), 'size', { value: size });

const stored = (name: string) => ({ id: `id of ${name}`, name }) as FileInfo;

/** The server keeps every file that comes whole, unless told otherwise. */
const server = vi.fn(async (name: string) => Response.json(stored(name)));
// The name is read from the header, where it is percent-encoded. The size never matters here,
// since the files hold a single byte.
vi.stubGlobal('fetch', (_: string, { headers }: { headers: Record<string, string> }) =>
  server(decodeURIComponent(headers['X-File-Name'] ?? '')),
);

/**
 * Never ends, so an item stays in the state `uploading` for as long as a test looks at it.
 */
const endless: Road = () => new Promise(() => {});
const chat = { arriving: () => endless, links: () => endless };

// The limit itself is still allowed: 100 MB goes, one byte more does not. A chat can turn a larger
// file into a link, up to 200 MB. Only e-mail shrinks pictures, and only from 1,048,576 bytes, so
// the one of 1,000,000 is sent as it is.
test.each<[string, number, string, 'email' | 'chat', object]>([
  ['scan.pdf', 100 * MB, '', 'email', { kind: 'file', state: 'uploading' }],
  ['scan.pdf', 100 * MB + 1, '', 'email', { state: 'failed', error: 'Larger than 100 MB.' }],
  ['film.mp4', 150 * MB, 'video/mp4', 'chat', { kind: 'link', state: 'uploading', minutes: 1440 }],
  ['film.mp4', 250 * MB, 'video/mp4', 'chat', { state: 'failed', error: 'Larger than 200 MB.' }],
  ['photo.png', 3 * MB, 'image/png', 'email', { state: 'preparing' }],
  ['photo.png', 1_000_000, 'image/png', 'email', { state: 'uploading' }],
  ['photo.png', 3 * MB, 'image/png', 'chat', { state: 'uploading' }],
])('%s of %i bytes (%s) in %s', (name, size, type, where, expected) => {
  const list = createUploadList(where === 'chat' ? chat : {});
  list.add([file(name, size, type)]);
  expect(list.state.get().items).toEqual([expect.objectContaining(expected)]);
});

test('a voice note that ends when the page shows another organization waits for its own', async () => {
  // The list belongs to whoever is asking when it is created, not when a file is added.
  askAs('ann at the bakery');
  const list = createUploadList();
  askAs('ann at the florist');
  // Forgets the earlier calls but keeps the answers, so that the check below counts only this
  // upload.
  server.mockClear();
  list.add([file('note.m4a', 5)]);
  await vi.waitFor(() => expect(list.state.get().items).toMatchObject([{ state: 'failed', canRetry: true }]));
  expect(server).not.toHaveBeenCalled();
  askAs('ann at the bakery');
  // Nobody retries it here: it goes on by itself once its own organization is back.
  await vi.waitFor(() => expect(list.state.get().items).toMatchObject([{ state: 'ready' }]));
  // Otherwise the later tests would go on asking as the bakery.
  askAs(undefined);
});

test('only what is large goes in pieces', () => {
  const arriving = vi.fn<(file: File) => Road>(() => endless);
  const list = createUploadList({ ...chat, arriving });
  const files = [file('9.pdf', 9 * MB), file('7.pdf', 7 * MB), file('1.mov', MB), file('0.mov', 0)];
  list.add(files);
  // The border lies between 7 and 9 MB. A video goes in pieces even with 1 MB, known by its name
  // alone as it has no type here, but not when it is empty.
  expect(arriving.mock.calls.map(([{ name }]) => name)).toEqual(['9.pdf', '1.mov']);
});

test('a piece that has arrived changes nothing that a composer shows', async () => {
  const dto = stored('film.mp4');
  const next = Promise.withResolvers<void>();
  const list = createUploadList({
    ...chat,
    arriving: () => async (tell) => {
      tell({ dto, received: MB });
      await next.promise;
      // Only the count changes. It can be read from the upload itself, while the list keeps the
      // very same state object and nothing is drawn again.
      tell({ received: 2 * MB });
      return new Promise(() => {});
    },
  });
  list.add([file('film.mp4', 9 * MB)]);
  await vi.waitFor(() => expect(list.state.get().items).toMatchObject([{ file: dto }]));
  const drawn = list.state.get();
  next.resolve();
  await vi.waitFor(() => expect(findFileUpload(dto.id)?.received).toBe(2 * MB));
  expect(list.state.get()).toBe(drawn);
});

test('a full list says how many files stayed out, until something changes', () => {
  const list = createUploadList();
  const sixty = Array.from({ length: 60 }, (_, number) => file(`${number}.txt`, 5));
  list.add(sixty.slice(0, 20));
  list.add(sixty.slice(20));
  // 20 and then 30 of the next 40 fit, which leaves 10 out.
  expect([list.state.get().items.length, list.state.get().leftOut]).toEqual([50, 10]);
  list.remove(list.state.get().items[0]?.key ?? '');
  // The free place is not filled from the files left out: they are not kept, only counted.
  expect([list.state.get().items.length, list.state.get().leftOut]).toEqual([49, 0]);
});

// Each letter stands for a file (f) or a link (l). A message takes 50 in all and five links: in
// `lllllfffl` the files still join the five links, and the sixth link opens a new message.
test.each([
  ['f'.repeat(120), [50, 50, 20]],
  ['l'.repeat(7), [5, 2]],
  [`${'l'.repeat(5)}fffl`, [8, 1]],
  [`${'f'.repeat(50)}l`, [50, 1]],
  ['', []],
])('%s fills messages with %j', (kinds, lengths) => {
  const batches = cutIntoBatches(Array.from(kinds), 50, (kind) => kind === 'l');
  expect(batches.map(({ length }) => length)).toEqual(lengths);
  // Joined again, the stretches give the same list: nothing is lost, doubled or moved.
  expect(batches.flat().join('')).toBe(kinds);
});

test('a message waits for its video to be made smaller', async () => {
  const shrinking = Promise.withResolvers<{ file?: File; size: number }>();
  const shrinkVideo = vi.fn((_: File, how: ShrinkVideo) => {
    how.onProgress({ item: 1, items: 1, stage: 'shrink', fraction: 0.256 });
    return shrinking.promise;
  });
  pretendPhone({ shrinkVideo });
  const list = createUploadList();
  list.add([file('film.mov', 150 * MB), file('note.txt', 5)]);
  // 150 MB is too much for this list, so the video waits for an answer while the note is sent.
  const [question] = list.state.get().questions;
  list.answer(question?.key ?? '', { kind: 'trim', range: { startMs: 0, endMs: 9000 } });
  expect(list.state.get().items.at(-1)).toMatchObject({
    state: 'preparing',
    progress: 'Making it 720p… 26%',
  });

  expect(shrinkVideo.mock.calls[0]?.[1]).toMatchObject({ startMs: 0, endMs: 9000, maxBytes: 100 * MB });

  const [batch] = list.handOffBatches();
  expect(list.state.get().items).toEqual([]);
  // Asked before the video is ready. The batch holds on to its attachments, although the list is
  // already empty.
  const files = batch?.files();
  shrinking.resolve({ file: file('film.mp4', 20 * MB), size: 20 * MB });
  // The note comes first, because the video joined the items only with its answer.
  expect(await files).toEqual([stored('note.txt'), stored('film.mp4')]);
});

const refusal = (status: number, code: string, message: string) =>
  Response.json({ error: { code, message } }, { status });

test('a message that could not have its files gets them when it is tried again', async () => {
  const link = { id: 'link' } as TempLink;
  const list = createUploadList({ ...chat, links: () => async () => ({ link }) });
  // Meets only the note. The film is over 100 MB and takes the road for links, past this server.
  server.mockResolvedValueOnce(refusal(507, 'storage_full', 'No room.'));
  list.add([file('note.txt', 5), file('film.mp4', 150 * MB)]);
  const [batch] = list.handOffBatches();
  await expect(batch?.files()).rejects.toThrow('No room.');
  // Asking a second time is what starts the failed upload again.
  expect(await batch?.files()).toEqual([stored('note.txt')]);
  expect(await batch?.links()).toEqual([link]);
});

test('a message gets its files by itself after the line broke', async () => {
  const list = createUploadList();
  // Two failures in a row, used up in this order. The third request gets the usual answer.
  server.mockRejectedValueOnce(new TypeError('The line broke.'));
  server.mockResolvedValueOnce(refusal(503, 'busy', 'Too busy.'));
  list.add([file('note.txt', 5)]);
  const files = list.handOffBatches()[0]?.files();
  await vi.waitFor(() => expect(server).toHaveBeenCalled());
  for (let time = 0; time < 3; time += 1) {
    // Leaves the upload time to fail and begin its wait, which the event then cuts short.
    await sleep(10);
    dispatchEvent(new Event('online'));
  }
  // Here `files` was asked only once, unlike after a full storage.
  expect(await files).toEqual([stored('note.txt')]);
});
