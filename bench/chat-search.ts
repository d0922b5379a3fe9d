/**
 * Searching a conversation of 100,000 messages: 19 of 20 answers have to come within 50 ms, whatever is searched for. Also
 * tells how long the server needs to read messages that were written before there was an index.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { closeDatabase, get, openDatabase, run, sql, write } from '#server/core/database.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { readNewest } from '#server/domains/chat/search/reading.ts';
import { domains } from '#server/domains/index.ts';
import { startServer } from '../tests/support/server.ts';

const MESSAGES = 100_000;
const ROUNDS = 40;
/** The first answers of a server that has just started say little. */
const WARMING_UP = 5;
const WORDS =
  'the a van boiler is at in and on my way Mill Lane again warm who has gas valve Mrs Ashworth waits since school wants afternoon Harbour Street no hot water thanks tomorrow morning radiator pressure pump please call her back about quote key under mat 会议 明天 три'.split(
    ' ',
  );
/** Rare and common, short and long, in the oldest message alone and in none. */
const SEARCHES = [
  'boiler',
  'th',
  'qu',
  'zx',
  '会议',
  'the van',
  'Ashworth radiator',
  'Ben',
  'needle',
  'eedl',
  'thewater',
  'ing ter',
];

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const [ann, ben] = [makePerson(organizationId, 'Ann Marlow'), makePerson(organizationId, 'Ben Finch')];
const id = makeConversation([ann, ben], { name: 'long', lastSeq: MESSAGES });

let random = 1;
const next = (most: number) => {
  random = (random * 48_271) % 2_147_483_647;
  return random % most;
};
write(() => {
  for (let seq = 1; seq <= MESSAGES; seq += 1) {
    const text = Array.from({ length: 4 + next(16) }, () => WORDS[next(WORDS.length)]).join(' ');
    const author = next(3) === 0 ? ben : ann;
    run(
      sql`insert into messages (id, organizationId, conversationId, seq, authorId, text, at)
          values (lower(hex(randomblob(16))), ${organizationId}, ${id}, ${seq}, ${author.membershipId},
            ${seq === 1 ? 'A needle' : text}, '2026-01-01T08:00:00.000Z')`,
    );
  }
});
const began = performance.now();
while (readNewest() > 0);
console.log(`${MESSAGES} messages are read in ${((performance.now() - began) / 1000).toFixed(1)} s`);
const size = get<{ bytes: number }>(sql`select sum(length(block)) as bytes from messageParts_data`);
console.log(`The index takes ${((size?.bytes ?? 0) / MESSAGES).toFixed(0)} bytes a message`);
closeDatabase();

const server = await startServer(data);
const all: number[] = [];
const at = (times: number[], share: number) =>
  (times.toSorted((a, b) => a - b)[Math.floor((times.length - 1) * share)] ?? 0).toFixed(1).padStart(7);
console.log('Half of the answers within … ms, 19 of 20 within … ms');
for (const q of SEARCHES) {
  const times: number[] = [];
  let found = 0;
  for (let round = 0; round < WARMING_UP + ROUNDS; round += 1) {
    const start = performance.now();
    // One after the other, or they would wait for each other.
    const answer = await fetch(
      `${server.address}/api/v1/search?${new URLSearchParams({ q, conversation: id })}`,
      { headers: { authorization: `Bearer ${ann.token}` } },
    );
    found = ((await answer.json()) as { messages: unknown[] }).messages.length;
    if (round >= WARMING_UP) times.push(performance.now() - start);
  }
  all.push(...times);
  console.log(at(times, 0.5), at(times, 0.95), ` ${q} (${found} found)`);
}
console.log(at(all, 0.5), at(all, 0.95), '  all of them');

await server.stop();
rmSync(data, { recursive: true, force: true });
