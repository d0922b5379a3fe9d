/**
 * What Sibbo itself takes in a busy company with 20,000 tickets and 200,000 messages. An answer for which the AI engine has 16
 * things looked up, in four rounds, takes up to 200 ms besides the engine's own time; "Your day" up to 50 ms. While 50 people wait for an
 * engine that needs 30 s, 19 of 20 answers of the inbox come within 50 ms. The same holds for "Your week with Sibbo" among 100,000
 * cards, of which somebody has pressed 500 in that week.
 */

import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { fromNow, now } from '#server/core/clock.ts';
import { all, closeDatabase, insert, openDatabase, sql, write } from '#server/core/database.ts';
import { domains } from '#server/domains/index.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { SibboAnswer } from '#shared/records/sibbo.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { seedBusyCompany, signInAs } from '../tests/support/busy-company.ts';
import { startServer } from '../tests/support/server.ts';

/**
 * Times the assistant in two halves on one seeded database. First an engine with scripted answers
 * makes the server do a known set of look-ups, all together and then one by one, followed by the
 * pages of day, week and actions. Then a second server gets the slow engine, and the inbox is
 * timed while the questions are still open. Tokens, the ticket and the cards are prepared before
 * the first server starts.
 */
const ROUNDS = 20;
const WAITING = 50;
/** For a quick look whether this works: `VARNO_BENCH_SHARE=0.05`. */
const share = Number(process.env.VARNO_BENCH_SHARE ?? 1);

/**
 * The share scales the seeded company and the number of cards, so 0.05 makes 5,000 cards instead
 * of 100,000. The number of waiting people and the 500 cards of this week stay as they are.
 */
const data = seedBusyCompany(share);
openDatabase(join(data, 'varno.db'), domains);
const names = all<{ name: string }>(
  sql`select displayName as name from members join users on users.id = userId
      where not guest and organizationId = (select organizationId from memberships join users on users.id = userId
        where displayName = 'Priya Nair')`,
).map(({ name }) => name);
const tokens = names.map(signInAs);
const token = signInAs('Priya Nair');
/**
 * The ticket with the most messages, hence the heaviest one to read. It has to be known before
 * `addActions` runs, which writes it into each payload.
 */
const [ticketId = ''] = all<{ id: string }>(
  sql`select ticketId as id from ticketMessages group by ticketId order by count(*) desc limit 1`,
).map(({ id }) => id);
addActions(Math.round(100_000 * share));
closeDatabase();

/** Most are of other weeks and other people; every fifth of the busy person's is an e-mail. */
function addActions(count: number): void {
  const people = all<{ organizationId: string; id: string; name: string }>(
    sql`select organizationId, members.id, displayName as name from members join users on users.id = userId
        where not guest`,
  );
  const busy = people.find(({ name }) => name === 'Priya Nair') ?? people[0];
  if (!busy) throw new Error('The busy company has people.');
  const payload = JSON.stringify({ ticketId, body: 'We come on Monday.', then: 'waiting' });
  write(() => {
    for (let place = 0; place < count; place += 1) {
      // The first 500 cards are from now and belong to the busy person. Of the rest, every even
      // place is theirs too, and odd ones go round among all people.
      const isThisWeek = place < 500;
      const who = place % 2 === 0 || isThisWeek ? busy : (people[place % people.length] ?? busy);
      // Older cards lie 8 to 87 days back, so none falls into the last seven days. Place 501, for
      // example, has a remainder of 21 and lies 29 days back.
      const at = isThisWeek ? now() : fromNow(-(8 + (place % 80)) * DAY_MS);
      // Among the 500 cards of this week, this makes 100 e-mails and 400 reminders.
      const isEmail = place % 5 === 0;
      insert('sibboActions', {
        id: randomUUID(),
        organizationId: who.organizationId,
        membershipId: who.id,
        position: 0,
        kind: isEmail ? 'ticket.reply' : 'ticket.reminder',
        payload,
        card: '{}',
        seen: 'null',
        result: isEmail ? '{"email":"waiting"}' : '{}',
        status: 'done',
        since: at,
        createdAt: at,
        doneAt: at,
      });
    }
  });
}

async function ask<Answer>(path: string, body?: object, as = token): Promise<Answer> {
  const response = await fetch(`${server.address}/api/v1${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { authorization: `Bearer ${as}`, 'x-ketto-request': '1' },
    body: body ? JSON.stringify(body) : null,
  });
  const answer = (await response.json()) as Answer;
  if (!response.ok) throw new Error(`${path} answered ${response.status}: ${JSON.stringify(answer)}`);
  return answer;
}

/**
 * Separate from `ask`, which knows only GET and POST. The status is not looked at here.
 */
const allow = (as: string) =>
  fetch(`${server.address}/api/v1/ketto-ai/consent`, {
    method: 'PUT',
    headers: { authorization: `Bearer ${as}`, 'x-ketto-request': '1' },
    body: JSON.stringify({ agree: true }),
  });

async function measure(name: string, request: () => Promise<unknown>, rounds = ROUNDS): Promise<void> {
  const times: number[] = [];
  for (let round = 0; round < rounds; round += 1) {
    const start = performance.now();
    // One after the other, or they would wait for each other.
    await request();
    times.push(performance.now() - start);
  }
  times.sort((a, b) => a - b);
  // The 100 rounds used for the week and the actions give index 49 for half and 94 for 19 of 20.
  const at = (part: number) => (times[Math.floor((times.length - 1) * part)] ?? 0).toFixed(1).padStart(7);
  console.log(at(0.5), at(0.95), ' ', name);
}

const search = (view: string, words: string | null) => ({
  tool: 'tickets.search',
  args: { view, words, clientId: null, limit: 50 },
});
const read = { tool: 'ticket.read', args: { ticketId } };
const overview = { tool: 'inbox.overview', args: {} };
/**
 * One row for each round of the engine, four look-ups in each. `overview` and `read` are the same
 * objects wherever they appear, which the loop over single look-ups relies on.
 */
const LOOKUPS = [
  [overview, { tool: 'my_day', args: {} }, search('mine', null), search('needs_reply', null)],
  [search('all', 'boiler'), search('all', 'invoice'), search('waiting', 'appointment'), read],
  [search('all', 'Helen Ashworth'), search('new', null), search('needs_reply', 'please call'), read],
  [search('all', 'tomorrow morning'), search('waiting', null), overview, read],
];

const engine = await startAiEngine({ slowMs: 30_000 });
// The number of rounds so far picks the row: 0 to 3 give look-ups, and at 4 there is no row left,
// so the engine answers and the conversation ends.
engine.teach('sibbo', ({ rounds }: AgentEngineInput) => {
  const lookups = LOOKUPS[rounds.length];
  return lookups ? { kind: 'lookup', lookups } : { kind: 'answer', text: 'That is all.' };
});

console.log('Half of the answers within … ms, 19 of 20 within … ms');
let server = await startServer(data, { VARNO_AI_URL: engine.address, VARNO_AI_MODEL: 'right' });
await allow(token);
await measure('an answer with 16 look-ups', () =>
  ask<SibboAnswer>('/sibbo/agent/chat', { ask: 'chat', words: 'What is new?' }),
);
// The set compares objects by identity, so the repeated `overview` and `read` are measured once.
// That leaves 13 of the 16.
for (const lookup of new Set(LOOKUPS.flat())) {
  // Taught anew for each look-up: one round with just this one, then the answer. The time beyond
  // that of the others shows which look-up is expensive.
  engine.teach('sibbo', ({ rounds }: AgentEngineInput) =>
    rounds.length === 0 ? { kind: 'lookup', lookups: [lookup] } : { kind: 'answer', text: 'That is all.' },
  );
  await measure(`  with one: ${lookup.tool} ${JSON.stringify(lookup.args)}`, () =>
    ask<SibboAnswer>('/sibbo/agent/chat', { ask: 'chat', words: 'What is new?' }),
  );
}
await measure('Your day', () => ask('/sibbo/agent/day'));
await measure('Your week', () => ask('/sibbo/agent/receipt'), 100);
await measure('What Sibbo did', () => ask('/sibbo/agent/actions?status=done'), 100);
await server.stop();

server = await startServer(data, { VARNO_AI_URL: engine.address, VARNO_AI_MODEL: 'slow' });
// Everybody who will ask has to agree first, and all of them have answered before the first
// question goes out.
await Promise.all(tokens.map(allow));
/**
 * Started but not awaited, so the questions stay open while the inbox is measured. The `catch` is
 * attached at once, because a request that breaks off would otherwise be an unhandled rejection.
 * With fewer than 50 people, the tokens are used in turn again.
 */
const answers = Array.from({ length: WAITING }, (_, place) =>
  ask('/sibbo/agent/chat', { ask: 'chat', words: `Question ${place}` }, tokens[place % tokens.length]).catch(
    () => null,
  ),
);
console.log(`\nThe inbox, while ${WAITING} people wait for an engine that needs 30 s:`);
for (const path of ['/tickets', '/tickets/counts', `/tickets/${ticketId}`]) {
  await measure(path, () => ask(path), 200);
}

await server.stop();
// Each of these settles, with an answer or with null, before the engine and the data go away.
await Promise.all(answers);
await engine.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
