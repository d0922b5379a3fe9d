/**
 * 100 people of one channel vote within ten seconds: the server's event loop keeps others waiting for 20 ms at most (99 of
 * 100 times), and a second after the last vote everybody has the final counts. With 20,000 requests on record, a page of
 * them is there within 50 ms (95 of 100 times), and nobody waits for more than 50 ms while somebody takes the spreadsheet.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { closeDatabase, openDatabase, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { addApproval } from '#server/domains/approvals/asking.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { LiveEvent } from '#shared/records/live-events.ts';
import type { Poll } from '#shared/records/polls.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const PEOPLE = 100;
const VOTING_MS = 10_000;
/**
 * Can be set from outside for a shorter run. Something that is not a number becomes NaN, and
 * fillRecord() then adds no requests at all.
 */
const REQUESTS = Number(process.env.REQUESTS ?? 20_000);
const PAGES_READ = 100;
/** As pages do, see `web/chat/data/follow-messages.ts`. */
const GATHER_MS = 15;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
settings.data = data;
const server = await startServer(data, monitoring);
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
/**
 * Number 0 is the owner and, as `first`, also the one who later reads the lists and takes the
 * spreadsheet.
 */
const people = Array.from({ length: PEOPLE }, (_, number) =>
  makePerson(organizationId, `Person ${number}`, number === 0 ? 'owner' : 'staff'),
);
const [first] = people as [TestPerson];
const channel = makeConversation(people, { name: 'votes' });
// Needs `people` and `first` from above and the open database, so it has to stay between these
// lines.
fillRecord();
closeDatabase();

function fillRecord(): void {
  const places = Array.from({ length: 40 }, (_, number) =>
    makeConversation(people, { name: `place-${number}` }),
  );
  const type = { kind: 'budget', name: 'Budget or purchase' } as const;
  const amount = { amount: 12_345, currency: 'CAD' };
  const fields = [{ key: 'amount', label: 'Amount', kind: 'amount', value: amount } as const];
  write(() => {
    for (let number = 0; number < REQUESTS; number += 1) {
      // Each request goes to the next person in the row: number 99 is asked by person 99 and
      // decided by person 0. With 20,000 requests everybody asks 200 times and is asked 200 times.
      const [asker, approver] = [people[number % PEOPLE] ?? first, people[(number + 1) % PEOPLE] ?? first];
      const id = randomUUID();
      // A minute apart, so each request has a time of its own. Number 19,999 falls on 14 January,
      // 21:19 UTC.
      const at = new Date(Date.UTC(2026, 0, 1) + number * 60_000).toISOString();
      const title = `Request ${number}`;
      const approverIds = [approver.membershipId];
      addApproval(asker, id, { type, title, fields, approverIds, rule: 'any', at });
      // The approval and its message share one id; the card ties the message to the approval
      // through recordId.
      const card = { name: 'approval', recordId: id } as const;
      addMessage(places[number % 40] ?? '', { id, authorId: asker.membershipId, text: title, card, at });
    }
  });
}

const headersOf = ({ token }: TestPerson) => ({ authorization: `Bearer ${token}`, 'x-ketto-request': '1' });

async function ask<Body>(person: TestPerson, method: string, path: string, body?: object): Promise<Body> {
  const answer = await fetch(`${server.address}/api/v1${path}`, {
    method,
    headers: headersOf(person),
    body: body ? JSON.stringify(body) : null,
  });
  const text = await answer.text();
  // A refusal ends the benchmark, or quick error answers would pass for good times.
  if (!answer.ok) throw new Error(`${method} ${path} answered ${answer.status}.`);
  // Only the spreadsheet comes as plain text. Everything else has to be JSON; an empty answer
  // would throw here.
  return (path.includes('.csv') ? text : JSON.parse(text)) as Body;
}

/** When each person's page had all the votes. */
const complete = new Map<TestPerson, number>();

/**
 * Resolves once the stream of events is open and goes on listening in the background. hear()
 * starts a timer, and readAgain() fetches the message when it fires.
 */
async function openPage(person: TestPerson, messageId: string): Promise<void> {
  let isWaiting = false;
  const readAgain = async () => {
    // Reset before the request, not after it: a vote that comes while the answer is under way then
    // starts another read. Otherwise a page could miss the last vote.
    isWaiting = false;
    const { poll } = await ask<{ poll: Poll }>(person, 'GET', `/chat/messages/${messageId}`);
    // Only the first complete answer counts; later reads must not move the time.
    if (poll.people === PEOPLE && !complete.has(person)) complete.set(person, performance.now());
  };
  const hear = (part: string) => {
    // One piece of the stream can hold several events, each on a line that starts with `data: `,
    // which is why the pattern looks at every line.
    const events = [...part.matchAll(/^data: (\{.+)$/gm)].map(
      ([, event = '']) => JSON.parse(event) as LiveEvent,
    );
    // While a timer is running, further events need none of their own, as the coming read includes
    // them.
    if (isWaiting || !events.some((event) => event.type === 'message')) return;
    isWaiting = true;
    setTimeout(() => void readAgain(), GATHER_MS);
  };
  const stream = await fetch(`${server.address}/api/v1/events`, { headers: headersOf(person) });
  void stream.body
    ?.pipeThrough(new TextDecoderStream())
    .pipeTo(new WritableStream({ write: hear }))
    .catch(() => {});
}

const { id } = await ask<ChatMessage>(first, 'POST', `/chat/conversations/${channel}/messages`, {
  poll: { question: 'Lunch where?', options: ['Pizza', 'Sushi', 'Tacos'], multiple: true },
  clientKey: randomUUID(),
});
// All streams have to be open before the first vote, or a page would not hear of it.
await Promise.all(people.map((person) => openPage(person, id)));
await pause(2000);
await sinceLast();
const answers: number[] = [];
await Promise.all(
  people.map(async (person, number) => {
    // One vote every 100 ms, the last one after 9.9 s.
    await pause((number / PEOPLE) * VOTING_MS);
    const start = performance.now();
    // The votes spread evenly over the options: 34 for the first and 33 for each of the others.
    await ask(person, 'PUT', `/chat/messages/${id}/vote`, { options: [number % 3] });
    answers.push(performance.now() - start);
  }),
);
/**
 * Taken when the last vote has been answered, not when it was sent. A page that has the counts
 * before that answer arrives makes `latest` negative.
 */
const lastVote = performance.now();
// Time for the last pages to read again. Those not done by then are missing from `complete.size`,
// and the event loop's figures include these three seconds.
await pause(3000);
const told = (delay: { most: number; longest: number }) =>
  `keeps others waiting for ${delay.most.toFixed(1)} ms (99 of 100), ${delay.longest.toFixed(1)} ms (longest)`;
console.log(`While ${PEOPLE} people vote, the event loop ${told((await sinceLast()).delay)}`);
const latest = Math.max(...complete.values()) - lastVote;
console.log(
  `${complete.size} of ${PEOPLE} pages have the final counts, the last ${latest.toFixed(0)} ms after the last vote`,
);

/**
 * Sorts a copy and picks by rank: of 100 times, a share of 0.95 takes index 95, the 96th smallest.
 * The share has to stay below 1, or the index lies past the end.
 */
const at = (times: number[], share: number) =>
  times.toSorted((a, b) => a - b)[Math.floor(times.length * share)]?.toFixed(1);
for (const query of ['tab=all', 'tab=all&state=open&type=budget', 'tab=mine', 'tab=requests']) {
  const times: number[] = [];
  for (let round = 0; round < PAGES_READ; round += 1) {
    const start = performance.now();
    // One after the other, or they would wait for each other.
    await ask(first, 'GET', `/approvals?${query}`);
    times.push(performance.now() - start);
  }
  console.log(
    `${query} of ${REQUESTS} requests: ${at(times, 0.5)} ms (half), ${at(times, 0.95)} ms (95 of 100)`,
  );
}

// Drops the delays from reading the lists, so that the next reading covers the spreadsheet alone.
await sinceLast();
const start = performance.now();
/**
 * ask() waits for the whole text, so the time runs until the last line has arrived.
 */
const sheet = await ask<string>(first, 'GET', '/approvals/export.csv?tab=all');
const took = performance.now() - start;
console.log(
  `The spreadsheet of ${sheet.split('\n').length} lines takes ${took.toFixed(0)} ms; the event loop ${told((await sinceLast()).delay)}`,
);

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
