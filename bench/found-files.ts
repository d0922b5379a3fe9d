/**
 * Searching the words of 100,000 files: 19 of 20 answers have to come within 50 ms, also for somebody who may open ten of them. The same
 * holds for the inbox while 1,000 photos are read.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { memberOf } from '#server/core/accounts.ts';
import { closeDatabase, get, insert, openDatabase, run, sql, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { carryFiles } from '#server/domains/files/public/carriers.ts';
import { findFiles } from '#server/domains/found-files/searching/find.ts';
import { indexChanged } from '#server/domains/found-files/searching/indexing.ts';
import { photoWith, readAs } from '#server/domains/found-files/testing.ts';
import { domains } from '#server/domains/index.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { addTestMessage, makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startServer } from '../tests/support/server.ts';

/**
 * Fills a database with files whose words are given directly, indexes them and times `findFiles`
 * in this process, for one person who may open everything and one who may open ten files. Then it
 * adds photos that wait to be read, hands the directory to a server and times the inbox over HTTP,
 * before and after the clock is moved. The steps depend on their order: the index has to be
 * complete before the searches, and the database is closed here whenever the server has it.
 */
const FILES = 100_000;
const PHOTOS = 1000;
const TICKETS = 2000;
const WORDS_EACH = 120;
const ROUNDS = 30;
/** The first answers say little. */
const WARMING_UP = 3;
const WORDS =
  'guarantee boiler invoice radiator pressure valve pump thermostat copper pipe service quote kitchen bathroom drain flue test year month price total due street lane harbour school office van key under mat please call back water hot cold leak joint seal paid open 保修 锅炉 五年'.split(
    ' ',
  );
/** Common and rare, in names and in texts, of one file and of none. */
const SEARCHES = [
  'guarantee',
  'boiler guarantee',
  'gua',
  'plan 4711',
  'needle',
  'nothing of it',
  '锅炉',
  'plan boiler harbour street',
];

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
settings.data = data;
// The server started below is given the same key, so both processes work on this data with one
// key.
settings.secretKey = 'key of the bench';
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
/**
 * Ann is chosen for the mailbox and Ben is not, so the tickets' files are hers alone; the channel
 * made later is open to both.
 */
const [ann, ben] = [makePerson(organizationId, 'Ann Marlow'), makePerson(organizationId, 'Ben Finch')];
// Ben reads nothing but one channel with ten files.
const mailboxId = makeMailbox(organizationId, [ann], { access: 'chosen' });

let random = 1;
/**
 * A fixed sequence instead of `Math.random`, so every run indexes the same texts. From 1 the state
 * goes to 48,271 and then to 182,605,794, so `next(10)` gives 1 and then 4. The products stay far
 * below 2^53 and are exact, and the state never becomes 0, where it would stay. Another call in
 * between changes all texts after it.
 */
const next = (most: number) => {
  random = (random * 48_271) % 2_147_483_647;
  return random % most;
};
const textOf = (length: number) => Array.from({ length }, () => WORDS[next(WORDS.length)]).join(' ');

/**
 * Makes the rows of a file without going through an upload: the size is just a number in the row,
 * and `readAs` supplies the words. The carrier names the message that holds the file and the
 * ticket or conversation it is in.
 */
function addFile(name: string, text: string, carrier: { area: string; placeId: string; id: string }): string {
  const id = randomUUID();
  insert('files', { id, organizationId, name, size: 20_000, createdAt: '2026-11-03T08:00:00.000Z' });
  insert('fileRecords', { id, organizationId });
  carryFiles([id], carrier);
  readAs(id, { text });
  return id;
}

const tickets = Array.from({ length: TICKETS }, () => makeTicket(organizationId, { mailboxId }));
const messages = tickets.map((ticketId) => ({ ticketId, id: addTestMessage(ticketId, {}) }));
write(() => {
  for (let n = 0; n < FILES - 10; n += 1) {
    // Files go round the tickets: plan 4711 lands at 4711 % 2000 = 711. The index is always in
    // range, so the fallback merely satisfies the type checker.
    const { ticketId, id } = messages[n % TICKETS] ?? { ticketId: '', id: '' };
    // Exactly one text holds the needle, which makes it the rare word among the searches.
    addFile(`plan ${n}.pdf`, n === 1 ? 'A needle' : textOf(WORDS_EACH), {
      area: 'tickets',
      placeId: ticketId,
      id,
    });
  }
  // These ten complete the 100,000. Ann is a member too, so she may open every file.
  const conversationId = makeConversation([ann, ben], { name: 'roofs' });
  for (let n = 0; n < 10; n += 1) {
    const id = randomUUID();
    insert('messages', {
      id,
      organizationId,
      conversationId,
      seq: n + 1,
      authorId: ann.membershipId,
      text: '',
      at: '2026-11-03T08:00:00.000Z',
    });
    addFile(`roof ${n}.pdf`, textOf(WORDS_EACH), { area: 'chat', placeId: conversationId, id });
  }
});
const began = performance.now();
// Goes on until a call finds nothing left to index. A search before that would run on a smaller
// index and look too fast.
while (indexChanged(1000) > 0);
console.log(
  `${FILES} files are taken into the index in ${((performance.now() - began) / 1000).toFixed(1)} s`,
);
/**
 * SQLite's full-text search keeps its index in the blocks of this `_data` table, so their sum is
 * the size of the index without the files' own rows.
 */
const size = get<{ bytes: number }>(sql`select sum(length(block)) as bytes from fileParts_data`);
console.log(`The index takes ${((size?.bytes ?? 0) / FILES).toFixed(0)} bytes a file`);

/**
 * Takes the value at a rank, without interpolating. Of 30 times, 0.5 gives index 14 and 0.95 gives
 * floor(29 × 0.95) = 27, the 28th smallest. An empty list gives 0. The padding keeps the columns
 * in line.
 */
const at = (times: readonly number[], share: number) =>
  (times.toSorted((a, b) => a - b)[Math.floor((times.length - 1) * share)] ?? 0).toFixed(1).padStart(7);
console.log('Half of the answers within … ms, 19 of 20 within … ms');

/**
 * Runs each search 33 times and keeps the last 30. The call is made directly, so neither HTTP nor
 * JSON is in these times. The last line is taken over the 240 single times, not over the searches'
 * own results.
 */
function searchAs(person: TestPerson, whose: string): void {
  const member = memberOf({ ...person, sessionId: '', authenticator: false });
  if (!member) throw new Error('They are on the team.');
  const all: number[] = [];
  for (const words of SEARCHES) {
    const times: number[] = [];
    let found = 0;
    for (let round = 0; round < WARMING_UP + ROUNDS; round += 1) {
      const start = performance.now();
      const any = { from: null, to: null, place: null, sort: null, way: null, clientId: null };
      // At most five hits are asked for, so the printed number is not the count of all files that
      // match.
      found = findFiles(member, { ...any, words, limit: 5 }, 'UTC').hits.length;
      if (round >= WARMING_UP) times.push(performance.now() - start);
    }
    all.push(...times);
    console.log(at(times, 0.5), at(times, 0.95), ` ${words} (${found} found)`);
  }
  console.log(at(all, 0.5), at(all, 0.95), `  all of them, for ${whose}`);
}
searchAs(ann, 'somebody who may open all');
searchAs(ben, 'somebody who may open ten');

/**
 * One picture serves for all photos. Its bytes are written anew under each picture's id.
 */
const photo = photoWith(['Boiler guarantee', 'Mill Lane, five years', textOf(8), textOf(8), textOf(8)]);
mkdirSync(join(data, 'files'), { recursive: true });
write(() => {
  for (let n = 0; n < PHOTOS; n += 1) {
    const { ticketId, id: messageId } = messages[n % TICKETS] ?? { ticketId: '', id: '' };
    const id = addFile(`IMG_${n}.jpg`, '', { area: 'tickets', placeId: ticketId, id: messageId });
    // A photo gets two files: the one people see and a smaller view of it. Bytes are written for
    // the view alone, under its own id.
    const shown = randomUUID();
    const about = { organizationId, size: photo.length, createdAt: '2026-11-03T08:00:00.000Z' };
    insert('files', { id: shown, name: 'view.jpeg', ...about });
    insert('filePictures', { fileId: id, size: 'view', pictureId: shown });
    // Comes after `addFile`, which has already given the file an empty text; the photo has to
    // count as unread again.
    run(sql`update fileCopies set state = 'waiting' where fileId = ${id}`);
    writeFileSync(join(data, 'files', shown), photo);
  }
});
closeDatabase();

const server = await startServer(data, { VARNO_SECRET_KEY: settings.secretKey });
const headers = { authorization: `Bearer ${ann.token}` };
/**
 * Makes 200 requests and keeps the last 180. Reading the text to its end puts the whole body into
 * the time. The 50 ms between them stretch a series over at least ten seconds.
 */
async function inbox(): Promise<number[]> {
  const times: number[] = [];
  for (let round = 0; round < 200; round += 1) {
    const start = performance.now();
    // One after the other, or they would wait for each other.
    await (await fetch(`${server.address}/api/v1/tickets?view=all`, { headers })).text();
    if (round >= 20) times.push(performance.now() - start);
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  return times;
}
/**
 * Has to be measured before the clock moves, as it is what the busy series is compared with.
 */
const quiet = await inbox();
console.log(at(quiet, 0.5), at(quiet, 0.95), '  the inbox before');
// From now on they are read.
server.moveClock(61_000);
const busy = await inbox();
console.log(at(busy, 0.5), at(busy, 0.95), `  the inbox while ${PHOTOS} photos are read`);
await server.stop();
// Opened again once the server has stopped. The count below shows how much reading the busy series
// really ran beside; at 0 it would say nothing.
openDatabase(join(data, 'varno.db'), domains);
const read = get<{ n: number }>(sql`select count(*) as n from foundFiles where pictureText <> ''`);
console.log(`${read?.n ?? 0} of them were read meanwhile`);
closeDatabase();
rmSync(data, { recursive: true, force: true });
