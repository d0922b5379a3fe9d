/** Somebody sends 200 MiB and somebody else downloads them: the server's memory has to stay as it was. */
import { createHash, randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { domains } from '#server/domains/index.ts';
import type { LinkArrival, TempLink } from '#shared/records/files.ts';
import { MAX_LINK_BYTES, UPLOAD_PIECE_BYTES } from '#shared/vocabulary/files.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data, monitoring);
// The server already runs on this folder. The database is opened beside it just to make Ann and
// her token, and closed before anything is measured.
openDatabase(join(data, 'varno.db'), domains);
const { token } = makePerson(makeOrganization(), 'Ann');
closeDatabase();

/**
 * The same bytes go up under every number, so this process holds one piece however large the whole
 * is.
 */
const piece = randomBytes(UPLOAD_PIECE_BYTES);
async function send<Body>(
  method: string,
  path: string,
  body: Uint8Array<ArrayBuffer> | string,
): Promise<Body> {
  const answer = await fetch(`${server.address}/api/v1/temp-links${path}`, {
    method,
    headers: {
      authorization: `Bearer ${token}`,
      'x-ketto-request': '1',
      'x-file-name': 'film.mov',
      'x-file-size': String(MAX_LINK_BYTES),
      'x-piece-sha256': createHash('sha256').update(piece).digest('hex'),
    },
    body,
  });
  const text = await answer.text();
  if (!answer.ok) throw new Error(text);
  // An empty body would make JSON.parse throw, so it becomes undefined. The loop over the pieces
  // ignores the result anyway.
  return (text ? JSON.parse(text) : undefined) as Body;
}

// This first answer is thrown away. The next one, with no request in between, is what the result
// is compared with.
await sinceLast();
const before = (await sinceLast()).memory;
const start = performance.now();
const { link } = await send<LinkArrival>('POST', '', piece);
// The POST that made the link brought piece 0, so counting starts at 1: a size of ten pieces would
// leave 1 to 9 for this loop.
for (let number = 1; number < MAX_LINK_BYTES / UPLOAD_PIECE_BYTES; number += 1) {
  // oxlint-disable-next-line no-await-in-loop -- pieces come in their order
  await send('PUT', `/${link.id}/pieces/${number}`, piece);
}
const { url } = await send<TempLink>('POST', `/${link.id}/finish`, '{}');
const seconds = ((performance.now() - start) / 1000).toFixed(1);
// The stream drops what it gets, so the film does not pile up here. Waiting for its end puts the
// whole download before the next look at the memory.
await (await fetch(`${url}/download`)).body?.pipeTo(new WritableStream());
/**
 * Nothing asked since the upload began, so one figure stands for upload and download together.
 */
const { memory } = await sinceLast();
console.log(
  `200 MiB came in ${seconds} s. The server's memory went from ${before} MB to ${memory} MB at most.`,
);

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
