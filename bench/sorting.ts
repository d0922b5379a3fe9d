/**
 * What sorting and sharing cost: an e-mail of 500,000 characters passes 200 rules of ten words within 50 ms; while 5,000
 * tickets are shared out, nobody else waits for more than 50 ms; an e-mail is a PDF within 3 s.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { closeDatabase, get, openDatabase, sql } from '#server/core/database.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { domains } from '#server/domains/index.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { matcherOf } from '#server/domains/tickets/sorting/matching.ts';
import { startServer } from '../tests/support/server.ts';

const ROUNDS = 30;
const TICKETS = 5000;

/**
 * Sorts a copy and takes the entry at half the length: of 30 times the sixteenth smallest, of five
 * the third. Without any times it gives 0.
 */
const half = (times: readonly number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;
const tell = (what: string, ms: number) => console.log(`${ms.toFixed(1).padStart(8)} ms  ${what}`);

const WORDS =
  'the boiler leaks again and water drips from its pipe under our kitchen sink could someone come'.split(' ');
/**
 * There are 17 words, and 7 shares no factor with 17, so the steps pass every word before one
 * repeats. `round` shifts the start, which gives neighbouring rounds different texts. 110,000
 * words with their spaces come to about 614,000 characters, enough for the cut at 500,000.
 */
const longText = (round: number) =>
  Array.from({ length: 110_000 }, (_, place) => WORDS[(place * 7 + round) % WORDS.length])
    .join(' ')
    .slice(0, 500_000);

/**
 * The clock starts once the text exists, so only the matcher and its rules are timed. No word of a
 * rule occurs in the text, so no rule can end early with a hit; a match would make the time
 * meaningless, hence the error.
 */
function timeOfRules(round: number): number {
  const text = longText(round);
  const start = performance.now();
  const matches = matcherOf({ mailboxId: 'm', from: 'helen@mail.example', subject: 'A leak', text });
  for (let rule = 0; rule < 200; rule += 1) {
    const value = Array.from({ length: 10 }, (_, word) => `tax${word} return${rule}`).join(', ');
    if (matches({ field: 'subject_or_body', op: 'has_any_word', value }))
      throw new Error('Nothing should match.');
  }
  return performance.now() - start;
}
tell(
  'for 200 rules, half of the times',
  half(Array.from({ length: ROUNDS }, (_, round) => timeOfRules(round))),
);

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const olga = makePerson(organizationId, 'Olga', 'owner');
const team = Array.from(
  { length: 20 },
  (_, place) => makePerson(organizationId, `Ann ${place}`).membershipId,
);
const mailboxId = makeMailbox(organizationId);
for (let place = 0; place < TICKETS; place += 1) makeTicket(organizationId, { mailboxId });
const ticket = get<{ id: string; ticketId: string }>(sql`select id, ticketId from ticketMessages limit 1`);
// The rows are written straight to the file, and this process lets go of it before the server
// starts on the same folder.
closeDatabase();

const server = await startServer(data);
/**
 * Hands back the answer as it is, also when it failed: whoever needs a success has to look at
 * `ok`.
 */
const ask = (method: string, path: string, body?: object) =>
  fetch(`${server.address}/api/v1${path}`, {
    method,
    headers: { authorization: `Bearer ${olga.token}`, 'x-ketto-request': '1' },
    body: body && JSON.stringify(body),
  });
await ask('PATCH', '/varno-settings', { assignment: 'share_evenly', teamMembershipIds: team });

const sharing = new AbortController();
const waits: number[] = [];
/**
 * Runs up to its first request at once, so somebody is already waiting when the sharing starts.
 * One request follows the other, and each body is read to its end before its time counts.
 */
const others = (async () => {
  while (!sharing.signal.aborted) {
    const start = performance.now();
    await (await ask('GET', '/me/nickname')).text();
    waits.push(performance.now() - start);
  }
})();
const start = performance.now();
console.log(await (await ask('POST', '/tickets/share-unassigned', {})).json());
tell(`to share out ${TICKETS} tickets`, performance.now() - start);
// The signal is not given to `fetch`; it only ends the loop. The request under way still finishes
// and is counted, which is why `others` is awaited before `waits` is read.
sharing.abort();
await others;
tell('that somebody else waited meanwhile, half of the times', half(waits));
tell('at most', Math.max(...waits));

const pdfs: number[] = [];
for (let round = 0; round < 5; round += 1) {
  const begin = performance.now();
  const answer = await ask('GET', `/tickets/${ticket?.ticketId}/messages/${ticket?.id}/print.pdf`);
  // The time includes the whole PDF, not just the headers.
  await answer.arrayBuffer();
  if (!answer.ok) throw new Error(`The PDF answered ${answer.status}.`);
  pdfs.push(performance.now() - begin);
}
tell('for a PDF, half of the times', half(pdfs));

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
