/**
 * Files and temporary links that come in pieces. They can go with a message as soon as the first piece is here; whoever
 * reads that message hears how the rest gets on.
 */

import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { fromNow, now, nowInMs, steadyInMs } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, whenWritten } from '#server/core/database.ts';
import { keepPiece, placeFile } from '#server/core/files/file-pieces.ts';
import {
  announceFile,
  removeContent,
  removeFile,
  removeLeftBeginnings,
  type StoredFile,
} from '#server/core/files.ts';
import { dueJob, schedule, scheduleIn } from '#server/core/jobs.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { uploadOf } from '#server/core/requests/bodies.ts';
import { DAY_MS, MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { UPLOAD_PIECE_BYTES } from '#shared/vocabulary/files.ts';
import { isCarried } from './public/carriers.ts';
import { needStorage } from './public/storage.ts';

type FirstPiece = { 'x-file-name': string; 'x-file-size': number; 'x-piece-sha256': string };

/** A laptop that sleeps over night goes on in the morning. */
const LONGEST_PAUSE_MS = DAY_MS;
/** Until then, whoever waits for the file is told that nothing comes. */
const QUIET_MS = 60_000;
/** Pages give up what has not moved for so long. */
const LONGEST_STALL_MS = 10 * MINUTE_MS;

/**
 * By the steady clock: when the last bytes of each sender came, by their membership. Over a slow line a file waits long for its
 * next piece, while others of them come. A server that has just started gives them all time.
 */
const heard = new Map<string, number>();
const began = steadyInMs();

/** What somebody sends, while it is noted that they are there. */
export async function* listenedTo(
  membershipId: string,
  content: AsyncIterable<Uint8Array>,
): AsyncGenerator<Uint8Array> {
  for await (const bytes of content) {
    heard.set(membershipId, steadyInMs());
    yield bytes;
  }
}

/** Part of a write: somebody is there again, and so is all that they were sending a moment ago. */
function noticeSender(membershipId: string): void {
  const quiet = all<{ fileId: string }>(
    sql`select fileId from fileArrivals where membershipId = ${membershipId} and quiet and not failed
        and changedAt > ${fromNow(-LONGEST_STALL_MS)}`,
  );
  for (const { fileId } of quiet) {
    run(sql`update fileArrivals set quiet = false where fileId = ${fileId}`);
    scheduleIn(noticeQuiet, QUIET_MS, { fileId });
    tellOfArrival(fileId, 'arriving');
  }
}

/** Takes the first piece and answers the file's id. `describe` writes what it is for, in the same transaction. */
export async function beginArrival(
  member: Member,
  request: Request,
  { 'x-file-name': name, 'x-file-size': size, 'x-piece-sha256': sha256 }: FirstPiece,
  describe: (file: StoredFile) => void,
): Promise<string> {
  needStorage(member);
  const { organizationId, membershipId } = member;
  const fileId = randomUUID();
  const piece = listenedTo(membershipId, uploadOf(request, UPLOAD_PIECE_BYTES));
  await keepPiece(piece, { fileId, start: 0, sha256 }, (received) => {
    checkSize(received, size);
    const file = announceFile(fileId, { organizationId, name, size });
    insert('fileArrivals', { fileId, organizationId, membershipId, pieces: 1, received, changedAt: now() });
    schedule(giveUpLostArrival, fromNow(LONGEST_PAUSE_MS), { fileId });
    scheduleIn(noticeQuiet, QUIET_MS, { fileId });
    noticeSender(membershipId);
    describe(file);
  });
  return fileId;
}

/** Takes the next piece. Any other is refused: its sender asks how far we are, and goes on from there. */
export async function continueArrival(
  { membershipId }: Member,
  fileId: string,
  { number, sha256 }: { number: number; sha256: string },
  request: Request,
): Promise<void> {
  const needNext = () => {
    const arrival = arrivalOf(fileId);
    if (arrival.pieces === number) return arrival;
    throw new Refusal(409, 'other_piece', 'Another piece of the file comes next.');
  };
  const { received: start } = needNext();
  const piece = listenedTo(membershipId, uploadOf(request, UPLOAD_PIECE_BYTES));
  await keepPiece(piece, { fileId, start, sha256 }, (size) => {
    // The same piece may have come over a second connection meanwhile.
    const arrival = needNext();
    checkSize(size, arrival.size - arrival.received);
    const changes = { pieces: number + 1, received: arrival.received + size, changedAt: now() };
    update('fileArrivals', changes, sql`fileId = ${fileId}`);
    noticeSender(membershipId);
    tellOfArrival(fileId, 'arriving');
  });
}

/** All pieces are here. `hold` notes, in the same transaction, that the file is whole. Asked again, it does nothing. */
export function finishArrival(fileId: string, hold: () => void): void {
  const { isWhole, size, received } = arrivalOf(fileId);
  if (isWhole) return;
  if (received < size) throw new Refusal(409, 'incomplete', 'Some pieces of the file are missing.');
  placeFile(fileId, () => {
    run(sql`delete from fileArrivals where fileId = ${fileId}`);
    hold();
  });
}

type Arrival = { size: number; pieces: number; received: number; isWhole: boolean };

/** How much of an upload is here, also once it is whole. */
export function arrivalOf(fileId: string): Arrival {
  const row = get<{ size: number; pieces: number | null; received: number; failed: number }>(
    sql`select size, pieces, received, failed from files left join fileArrivals on fileId = id where id = ${fileId}`,
  );
  if (!row) throw notFound('This upload was stopped.');
  // A message still names it, so it cannot begin anew.
  if (row.failed) throw new Refusal(410, 'lost', 'This file did not arrive.');
  const { size, pieces, received } = row;
  if (pieces !== null) return { size, pieces, received, isWhole: false };
  return { size, pieces: Math.ceil(size / UPLOAD_PIECE_BYTES), received: size, isWhole: true };
}

export function needWhole({ id }: Pick<StoredFile, 'id'>): void {
  if (!arrivalOf(id).isWhole) throw new Refusal(409, 'arriving', 'This file is still on its way.');
}

/** Part of a write: the rest will not come. Where something goes with the file, its readers are told so. */
export function giveUpArrival(fileId: string): void {
  if (isCarried(fileId) || isSentAsLink(fileId)) {
    run(sql`update fileArrivals set failed = true where fileId = ${fileId}`);
    whenWritten(() => removeContent(fileId));
    tellOfArrival(fileId, 'failed');
  } else {
    run(sql`delete from tempLinks where id = ${fileId}`);
    removeFile(fileId);
  }
}

const giveUpLostArrival = dueJob('give-up-arrival', ({ fileId }: { fileId: string }) => {
  const arrival = get<{ changedAt: string }>(
    sql`select changedAt from fileArrivals where fileId = ${fileId} and not failed`,
  );
  if (!arrival) return;
  const until = Date.parse(arrival.changedAt) + LONGEST_PAUSE_MS;
  if (until <= nowInMs()) giveUpArrival(fileId);
  else schedule(giveUpLostArrival, new Date(until).toISOString(), { fileId });
});

const noticeQuiet = dueJob('notice-quiet-arrival', ({ fileId }: { fileId: string }) => {
  const sender = get<{ membershipId: string }>(
    sql`select membershipId from fileArrivals where fileId = ${fileId} and not failed`,
  );
  if (!sender) return;
  const quietFor = steadyInMs() - (heard.get(sender.membershipId) ?? began);
  if (quietFor < QUIET_MS) {
    scheduleIn(noticeQuiet, QUIET_MS - quietFor, { fileId });
    return;
  }
  run(sql`update fileArrivals set quiet = true where fileId = ${fileId}`);
  tellOfArrival(fileId, 'failed');
});

/** For when the server starts: what it could not remove when it stopped. */
export const removeLostArrivals = (): Promise<void> =>
  removeLeftBeginnings(sql`select fileId as id from fileArrivals where not failed and received > 0`);

/** Part of a write. */
export function tellOfArrival(fileId: string, state: 'arriving' | 'ready' | 'failed'): void {
  const row = get<{ received: number }>(
    sql`select coalesce(received, size) as received from files left join fileArrivals on fileId = id
        where id = ${fileId}`,
  );
  if (!row) return;
  for (const [, tell] of fromAreas('tellOfFile')) tell(fileId, { state, received: row.received });
}

const isSentAsLink = (id: string) =>
  get(sql`select 1 from tempLinks where id = ${id} and messageId is not null`) !== undefined;

/** A piece is as long as all are, or as long as what is left. */
function checkSize(size: number, left: number): void {
  if (size !== Math.min(left, UPLOAD_PIECE_BYTES))
    throw new Refusal(400, 'invalid', 'That piece has a wrong size.');
}
