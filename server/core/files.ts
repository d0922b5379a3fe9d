/**
 * The files that people send. Each lies in the data folder under the id of its record in the table `files`, and
 * never under a name that somebody gave it. Contents stream, however large:
 *
 *   await keepFile(uploadOf(request, MAX_BYTES), { organizationId, name }, (file) =>
 *     insert('ticketFiles', { ticketId, fileId: file.id }),
 *   );
 *   return fileAnswer(request, file);
 */

import { randomUUID } from 'node:crypto';
import {
  closeSync,
  createReadStream,
  createWriteStream,
  fsyncSync,
  mkdirSync,
  openSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs';
import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { ReadableStream as StreamOf } from 'node:stream/web';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { FILE_NAME_MAX, splitFileName } from '#shared/vocabulary/files.ts';
import { now } from './clock.ts';
import { all, anyOf, get, insert, run, type Sql, sql, whenWritten, write } from './database.ts';
import type { Domain } from './domain.ts';
import { dueJob, scheduleIn } from './jobs.ts';
import { note } from './no-room.ts';
import { notFound } from './refusal.ts';
import { settings } from './settings.ts';

export type StoredFile = {
  id: string;
  organizationId: string;
  name: string;
  size: number;
  createdAt: string;
};

/** A stream, or a list of what is there already. */
export type Content = AsyncIterable<Uint8Array> | Iterable<Uint8Array>;

/** What browsers may show in the page. Whatever could hold a script is missing, and is only ever saved. */
export type InlineType =
  | `image/${'jpeg' | 'png' | 'gif' | 'webp'}`
  | `audio/${'mpeg' | 'mp4' | 'ogg'}`
  | 'video/mp4'
  | 'application/pdf';

export const files: Domain = {
  name: 'files',
  tables: {
    'stored files': `
    create table files (
      id text primary key,
      organizationId text not null references organizations on delete cascade,
      name text not null,
      size integer not null,
      createdAt text not null
    ) strict, without rowid;`,
    'files by their age': `create index filesByAge on files (organizationId, createdAt, size);`,
  },
  start: () => {
    rmSync(arrivals(), { recursive: true, force: true });
    // Backups ask for it, also before anybody has sent a file.
    mkdirSync(kept(), { recursive: true });
    const clean = () => void removeLeftFiles().catch(console.error);
    clean();
    const timer = setInterval(clean, DAY_MS);
    return () => clearInterval(timer);
  },
};

/** Gives the content a path of its own for as long as `work` takes. */
export async function withTemporaryFile<Result>(
  content: Content,
  work: (path: string) => Result | Promise<Result>,
): Promise<Result> {
  const path = join(arrivals(), randomUUID());
  await mkdir(arrivals(), { recursive: true });
  try {
    const file = createWriteStream(path, { flags: 'wx', flush: true });
    // Later than the pipeline ends: until then a file may still be about to appear, or not be safe on the disk.
    const closed = new Promise<void>((resolve) => {
      file.once('close', resolve);
    });
    await pipeline(content, file).finally(() => closed);
    return await work(path);
  } finally {
    await rm(path, { force: true });
  }
}

/** Gives work a folder of its own for as long as it takes. */
export async function withTemporaryFolder<Result>(
  work: (folder: string) => Promise<Result>,
): Promise<Result> {
  const folder = resolve(arrivals(), randomUUID());
  await mkdir(folder, { recursive: true });
  try {
    return await work(folder);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/**
 * Stores the content whole or not at all. `hold` writes the record that it belongs to, in the same transaction; when
 * that fails, the file is gone too.
 */
export function keepFile<Result>(
  content: Content,
  { organizationId, name }: { organizationId: string; name: string },
  hold: (file: StoredFile) => Result extends PromiseLike<unknown> ? never : Result,
): Promise<Result> {
  return withTemporaryFile(content, (path) =>
    write(() => {
      const { size } = statSync(path);
      const file = { id: randomUUID(), organizationId, name: safeName(name), size, createdAt: now() };
      insert('files', file);
      const result = hold(file);
      moveFile(path, pathOf(file.id));
      return result;
    }),
  );
}

/** Puts a finished file in its place, where it is also after a power cut. */
export function moveFile(from: string, to: string): void {
  const folder = dirname(to);
  mkdirSync(folder, { recursive: true });
  renameSync(from, to);
  syncFolder(folder);
}

/** What was made or moved there is there also after a power cut. */
export function syncFolder(folder: string): void {
  // Windows keeps folders by itself, and opens none.
  if (process.platform === 'win32') return;
  const handle = openSync(folder, 'r');
  try {
    fsyncSync(handle);
  } finally {
    closeSync(handle);
  }
}

/** Part of a write: a file whose content is still to come, see `file-pieces.ts`. */
export function announceFile(
  id: string,
  { name, ...file }: { organizationId: string; name: string; size: number },
): StoredFile {
  const announced = { id, name: safeName(name), ...file, createdAt: now() };
  insert('files', announced);
  return announced;
}

/** Part of a write. The new name is made as harmless as the first one. */
export function renameFile(id: string, name: string): void {
  run(sql`update files set name = ${safeName(name)} where id = ${id}`);
}

/** Part of a write: the file goes once nothing can bring its record back. */
export function removeFile(id: string): void {
  if (run(sql`delete from files where id = ${id}`) === 0) return;
  whenWritten(() => removeContent(id));
}

/** For files whose records are gone, or that will not arrive any more. */
export function removeContent(id: string): void {
  for (const path of [pathOf(id), beginningOf(id)]) {
    void rm(path, { recursive: true, force: true }).catch(console.error);
  }
}

/**
 * Removes what no record holds, such as what arrived when the power went. It stays for a week: somebody may have started the server
 * with an older database, which knows nothing of all that came since.
 */
export async function removeLeftFiles(): Promise<void> {
  const ids = await unknownIn(kept(), sql`select id from files`);
  if (ids.length === 0 || get(sql`select 1 from jobs where job = ${removeUnknown.name}`)) return;
  await note(() => scheduleIn(removeUnknown, 7 * DAY_MS, { ids }));
  console.warn(
    `The database does not know ${ids.length} of the files in ${kept()}. They are removed in a week. Is it an older one? Then stop the server and put the newest back.`,
  );
}

const removeUnknown = dueJob('remove-unknown-files', ({ ids }: { ids: readonly string[] }) => {
  const known = new Set(
    all<{ id: string }>(sql`select id from files where id in ${anyOf(ids)}`).map(({ id }) => id),
  );
  whenWritten(() => {
    for (const id of ids) if (!known.has(id)) removeContent(id);
  });
});

/**
 * Removes the beginnings of files of which no more is to come; `needed` selects the ids of the others. Only for when the server
 * starts: later a first piece may be on its way, which lies there before its record does.
 */
export async function removeLeftBeginnings(needed: Sql): Promise<void> {
  const left = await unknownIn(beginnings(), needed);
  await Promise.all(left.map((id) => rm(beginningOf(id), { recursive: true, force: true })));
}

async function unknownIn(folder: string, known: Sql): Promise<string[]> {
  const found = await readdir(folder).catch(() => []);
  // Asked after looking: a file and its record come in one step, so each that was found has its record by now.
  const ids = new Set(all<{ id: string }>(known).map(({ id }) => id));
  return found.filter((id) => !ids.has(id));
}

/**
 * Answers a file, or the part of it that the request names. Browsers save it without looking into it; only a caller
 * that knows what the content is may give a type in which it opens.
 */
export const fileAnswer = (request: Request, file: StoredFile, inline?: InlineType): Promise<Response> =>
  contentAnswer(request, { path: pathOf(file.id), name: file.name, version: file.id }, inline);

/** The same for any file of the server's. `version` changes with its content. */
export async function contentAnswer(
  request: Request,
  { path, name, version }: { path: string; name: string; version: string },
  inline?: InlineType,
): Promise<Response> {
  const { size } = await stat(path).catch(() => {
    throw notFound('That file is not here any more.');
  });
  const etag = `"${version}"`;
  const headers = new Headers({
    etag,
    'accept-ranges': 'bytes',
    'cache-control': 'private, no-cache',
    'content-type': inline ?? 'application/octet-stream',
    'content-disposition': `${inline ? 'inline' : 'attachment'}; filename*=UTF-8''${encodedName(name)}`,
    'x-content-type-options': 'nosniff',
  });
  if (!inline) headers.set('content-security-policy', "sandbox; default-src 'none'");
  if (request.headers.get('if-none-match') === etag) return new Response(null, { status: 304, headers });

  const isSameFile = (request.headers.get('if-range') ?? etag) === etag;
  const asked = isSameFile ? askedRange(request.headers.get('range'), size) : null;
  const { start, end } = asked ?? { start: 0, end: size };
  if (start >= end && asked) {
    headers.set('content-range', `bytes */${size}`);
    return new Response(null, { status: 416, headers });
  }
  headers.set('content-length', String(end - start));
  if (asked) headers.set('content-range', `bytes ${start}-${end - 1}/${size}`);
  const content = StreamOf.from(contentOf(path, start, end)) as ReadableStream;
  return new Response(content, { status: asked ? 206 : 200, headers });
}

/**
 * What stands in a file, or in a part of it. It is opened only when somebody reads: a request may want nothing but the headers, and
 * when there is no such file, its reader hears of it and not the whole server.
 */
export async function* contentOf(path: string, start = 0, end = Infinity): AsyncGenerator<Uint8Array> {
  if (end > start) yield* createReadStream(path, { start, end: end - 1, highWaterMark: 256 * 1024 });
}

/**
 * What a Range header asks for: from `start` up to `end`, which is empty where the file has nothing; null for the
 * whole file, which is also the right answer to what one does not understand.
 */
function askedRange(header: string | null, size: number): { start: number; end: number } | null {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (first === '') return last === '' ? null : { start: Math.max(0, size - Number(last)), end: size };
  if (last !== '' && Number(last) < Number(first)) return null;
  return { start: Number(first), end: last === '' ? size : Math.min(size, Number(last) + 1) };
}

/**
 * A given name as one may show it and save under it: without folders, control characters and the marks that turn
 * the direction of writing, which can make a program look like a picture.
 */
function safeName(given: string): string {
  const name = given
    .toWellFormed()
    .replace(/[\p{Cc}\u202A-\u202E\u2066-\u2069]/gu, '')
    .replace(/[/\\]/g, '-')
    .trim();
  const { stem, ext } = splitFileName(name || 'file');
  return stem.slice(0, FILE_NAME_MAX - ext.length).toWellFormed() + ext;
}

/** Headers take fewer characters as they are than addresses do. */
export const encodedName = (name: string): string =>
  encodeURIComponent(name).replace(/['()*]/g, (character) => `%${character.charCodeAt(0).toString(16)}`);

const kept = () => join(settings.data, 'files');
const arrivals = () => join(settings.data, 'arriving-files');
const beginnings = () => join(settings.data, 'file-pieces');
/** For reading only. */
export const pathOf = (id: string) => join(kept(), id);
/** Where a file that comes in pieces lies until all of it is there. */
export const beginningOf = (id: string) => join(beginnings(), id);
