/**
 * Where people begin. A hundred start pages are open while ten messages come in ten seconds to a channel of all: others may
 * not wait for longer than 20 ms (99 of 100). A search among 400,000 messages answers within 50 ms (19 of 20), also for the
 * guest of one small channel. Each letter in the jump box ranks 2,000 places within a frame, of 16 ms.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { closeDatabase, openDatabase, run, sql, write } from '#server/core/database.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { readNewest } from '#server/domains/chat/search/reading.ts';
import { domains } from '#server/domains/index.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { bestOf, foldLabel } from '#web/work/jump/jump-score.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

/** With fewer it is quick to try: `MESSAGES=20000 npm run bench start-page`. */
const MESSAGES = Number(process.env.MESSAGES || 400_000);
const PEOPLE = 100;
const NEW_MESSAGES = 10;
const APART_MS = 1000;
/**
 * The first two rounds of each search are left out, so 18 times remain.
 */
const ROUNDS = 20;
const WORDS =
  'the a van boiler is at in and on my way Mill Lane again warm who has gas valve Mrs Ashworth waits since school wants afternoon Harbour Street no hot water thanks tomorrow morning radiator pressure pump please call her back about quote key under mat'.split(
    ' ',
  );
const TYPED = 'boiler valve 17';
const SEARCHES = ['boiler', 'th', 'zx', 'Ashworth radiator', 'Person 7', 'needle', 'ing ter', '#12'];

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const people = Array.from({ length: PEOPLE }, (_, number) => makePerson(organizationId, `Person ${number}`));
const writer = makePerson(organizationId, 'Writer');
const guest = makePerson(organizationId, 'Guest', 'guest');
const all = makeConversation([writer, ...people], { name: 'all' });
const small = makeConversation([writer, guest], { name: 'small' });
/** Half of what is said is between two people, and a tenth in a channel that is closed to most. */
const closed = makeConversation([writer], { name: 'closed', private: true });
/**
 * One conversation of the writer with each of the hundred people; the guest has none.
 */
const pairs = people.map((person) => makeConversation([writer, person], { kind: 'direct' }));

/**
 * A fixed seed makes the same messages in every run, so that two runs can be compared. The product
 * stays below 2^53 and is therefore exact, and as the modulus is prime, `random` never becomes 0.
 * The first call gives 48,271, so `next(16)` is 15 and the first text has 19 words.
 */
let random = 1;
const next = (most: number) => {
  random = (random * 48_271) % 2_147_483_647;
  return random % most;
};
/**
 * The order of the checks matters, as multiples of 10,000 are even too. Message 10,000 goes to the
 * small channel, 11 to the closed one, 12 to a pair and 13 to all. Of 400,000 messages that makes
 * 40, 40,000, 199,960 and 160,000.
 */
const placeOf = (number: number): string => {
  if (number % 10_000 === 0) return small;
  if (number % 10 === 1) return closed;
  return (number % 2 === 0 && pairs[next(pairs.length)]) || all;
};
write(() => {
  for (let seq = 1; seq <= MESSAGES; seq += 1) {
    // Four to nineteen words. They are drawn for the first message too, though it says 'A needle'
    // instead, a word that no other message has.
    const text = Array.from({ length: 4 + next(16) }, () => WORDS[next(WORDS.length)]).join(' ');
    // `seq` counts through all conversations together, so within one of them the numbers have gaps
    // but still rise.
    run(
      sql`insert into messages (id, organizationId, conversationId, seq, authorId, text, at)
          values (lower(hex(randomblob(16))), ${organizationId}, ${placeOf(seq)}, ${seq},
            ${people[next(PEOPLE)]?.membershipId}, ${seq === 1 ? 'A needle' : text}, '2026-01-01T08:00:00.000Z')`,
    );
  }
  // Without a `where`, every conversation gets the highest number of all, even if its own last
  // message has a lower one. The members are then set to the same number, so nobody starts with a
  // backlog of unread messages.
  run(sql`update conversations set lastSeq = ${MESSAGES}, lastMessageAt = '2026-01-01T08:00:00.000Z'`);
  run(sql`update conversationMembers set lastReadSeq = ${MESSAGES}`);
});
// Goes on until a call reports 0, so that this work is over before the server starts and does not
// fall into the measured time.
while (readNewest() > 0);
// What the company did with its tickets, over years.
const ticketId = makeTicket(organizationId, { assigneeId: people[0]?.membershipId ?? null });
write(() => {
  // All of these belong to one ticket, and the hundred people take turns, so each of them is the
  // actor of 500.
  for (let entry = 0; entry < 50_000; entry += 1) {
    run(
      sql`insert into ticketEvents (id, organizationId, ticketId, at, kind, actorId, detail)
          values (lower(hex(randomblob(16))), ${organizationId}, ${ticketId}, '2025-01-01T08:00:00.000Z', 'status',
            ${people[entry % PEOPLE]?.membershipId}, '{"to":"done"}')`,
    );
  }
});
closeDatabase();
const server = await startServer(data, monitoring);

/**
 * Reads the body before it looks at the status: the measured time covers the whole answer, and a
 * failure carries the server's own words into the error.
 */
async function ask({ token }: TestPerson, method: string, path: string, body?: object): Promise<void> {
  const headers = { authorization: `Bearer ${token}`, 'x-ketto-request': '1' };
  const answer = await fetch(`${server.address}/api/v1${path}`, {
    method,
    headers,
    body: body ? JSON.stringify(body) : null,
  });
  const text = await answer.text();
  if (!answer.ok) throw new Error(text);
}

/**
 * Takes a share of the way from the first to the last of the sorted times. Of 18 times, 0.5 gives
 * index 8, the ninth, and 0.95 gives index 16, the second slowest; a share of 1 gives the slowest.
 */
const at = (times: readonly number[], share: number) =>
  (times.toSorted((one, other) => one - other)[Math.floor((times.length - 1) * share)] ?? 0)
    .toFixed(1)
    .padStart(7);

console.log(`Among ${MESSAGES} messages, half of the answers within … ms, 19 of 20 within … ms`);
// Both ask the same searches: one person with a direct conversation and the channel of all, and a
// guest who is in the small channel only.
for (const who of [people[0], guest]) {
  if (!who) continue;
  const found: number[] = [];
  for (const q of SEARCHES) {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      const start = performance.now();
      // One after the other, or they would wait for each other.
      await ask(who, 'GET', `/search?${new URLSearchParams({ q })}`);
      if (round > 1) times.push(performance.now() - start);
    }
    found.push(...times);
    console.log(at(times, 0.5), at(times, 0.95), ` ${who.name}: ${q}`);
  }
  console.log(at(found, 0.5), at(found, 0.95), ` ${who.name}: all of them`);
}

/** What a start page does whenever something was said. */
let reads = 0;
const streams = new AbortController();
await Promise.all(
  people.map(async (person) => {
    const stream = await fetch(`${server.address}/api/v1/events`, {
      headers: { authorization: `Bearer ${person.token}` },
      signal: streams.signal,
    });
    const decoder = new TextDecoder();
    // Several messages within one part lead to one pair of reads. If each page hears all ten
    // messages apart, that makes 2,000 reads.
    const hear = (part: Uint8Array) => {
      if (!decoder.decode(part).includes('"type":"message"')) return;
      reads += 2;
      // Not awaited, so that the stream is read on while the answers are under way.
      void Promise.all([ask(person, 'GET', '/chat/sidebar'), ask(person, 'GET', '/my-work')]);
    };
    // Aborting the streams at the end rejects this pipe, and that is expected.
    void stream.body?.pipeTo(new WritableStream({ write: hear })).catch(() => {});
  }),
);
await setTimeout(500);
// The result is dropped on purpose: this call only draws the line after the searches and the
// opening of the streams, so that the next one tells about the new messages alone.
await sinceLast();
for (let message = 0; message < NEW_MESSAGES; message += 1) {
  const said = { text: `Message ${message}`, clientKey: randomUUID() };
  // The pause runs beside the request, so messages start at least a second apart however quick the
  // answer is. After the last one it also leaves the pages time to read.
  await Promise.all([ask(writer, 'POST', `/chat/conversations/${all}/messages`, said), setTimeout(APART_MS)]);
}
/**
 * Taken before the streams are aborted, so closing a hundred connections is not counted.
 */
const { delay } = await sinceLast();
streams.abort();
console.log(
  `${PEOPLE} start pages read ${reads} answers: others waited ${delay.most.toFixed(1)} ms (99 of 100), ${delay.longest.toFixed(1)} ms (longest)`,
);

/**
 * Labels are folded beforehand, so the times below are for ranking only. The number at the end
 * keeps them distinct: place 3 is made from '#boiler-waits 3'.
 */
const places = Array.from({ length: 2000 }, (_, place) => ({
  folded: foldLabel(`#${WORDS[place % WORDS.length]}-${WORDS[(place * 7) % WORDS.length]} ${place}`),
}));
/**
 * What the box holds after each key: 'b', 'bo', 'boi' and so on, 15 steps up to the whole text.
 */
const letters = Array.from(TYPED, (_, end) => TYPED.slice(0, end + 1));
const ranking = letters.map((typed) => {
  const start = performance.now();
  bestOf(places, typed, 8);
  return performance.now() - start;
});
// The slowest of the 15 steps, so the limit holds for every letter.
console.log(`Each letter ranks 2,000 places within ${at(ranking, 1).trim()} ms`);

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
