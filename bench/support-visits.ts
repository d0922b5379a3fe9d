/**
 * Halvo Support visits a company with 200,000 e-mails and 400,000 messages in team chat. Each of the panes answers within
 * 50 ms (19 of 20). While 100 pages are open, a visit begins, is shown ten things and ends: every page tells it within a
 * second, and nobody waits more than 20 ms for the server meanwhile (99 of 100 times).
 *
 * `node bench/support-visits.ts 0.02` measures a fiftieth of it, to see that it works.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { now } from '#server/core/clock.ts';
import { all, closeDatabase, get, openDatabase, run, sql, write } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH } from '#server/core/demo.ts';
import { settings } from '#server/core/settings.ts';
import { makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import type {
  NewSupportCode,
  RepVisit,
  SupportBanner,
  VisitConversation,
  VisitPage,
  VisitPerson,
  VisitTicket,
} from '#shared/records/support-visits.ts';
import { seedBusyCompany } from '../tests/support/busy-company.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

/**
 * Scales the messages, the files and the seeded company: 0.02 leaves 8,000 messages and 800 files.
 * The number of pages and rounds stays the same.
 */
const share = Number(process.argv[2] ?? 1);
const MESSAGES = 400_000 * share;
const FILES = 40_000 * share;
const PAGES = 100;
const ROUNDS = 40;
/** Pages gather events for so long before they ask. */
const GATHER_MS = 150;

const data = seedBusyCompany(share);
openDatabase(join(data, 'varno.db'), domains);
const { organizationId, members } = demoTeam(MARLOW_FINCH);
/**
 * The first of them is the owner, who gives out the codes, shows the e-mails and ends the visits
 * below.
 */
const people = Array.from({ length: PAGES }, (_, place) =>
  makePerson(organizationId, `Person ${place}`, place === 0 ? 'owner' : 'staff'),
);
/**
 * Belongs to the support organization and not to the visited company, so this token is used for
 * the paths under `/api/support/v1` only.
 */
const rep = makePerson(settings.supportOrganization, 'Ines', 'manager');
const [owner] = people;
if (!owner) throw new Error('Somebody has to let them in.');
/**
 * The pane of messages finds this conversation by its name, so the two have to agree.
 */
const talk = makeConversation([...people], { name: 'busy' });
/**
 * Ends in a bare `select`: the caller goes on with its columns and `from numbers`. A count of 3
 * gives the rows 1, 2 and 3, so a single statement can insert them all.
 */
const numbers = (count: number) =>
  sql`with recursive numbers (n) as (select 1 union all select n + 1 from numbers where n < ${count}) select`;
write(() => {
  run(
    sql`insert into messages (id, organizationId, conversationId, seq, authorId, text, at)
        ${numbers(MESSAGES)} 'm' || n, ${organizationId}, ${talk}, n, ${members[0]?.id}, 'Who has the key?', ${now()} from numbers`,
  );
  // Brings the conversation in line with the rows above, whose highest `seq` is the number of
  // messages.
  run(sql`update conversations set lastSeq = ${MESSAGES}, lastMessageAt = ${now()} where id = ${talk}`);
  // The search would read them all while we measure.
  run(sql`delete from unreadMessages`);
  // Each file is one second younger than the one before, so their order by time is definite: 'plan
  // 1' is from 00:00:01 and 'plan 40000' from 11:06:40 on the same day.
  run(
    sql`insert into files (id, organizationId, name, size, createdAt)
        ${numbers(FILES)} 'plan ' || n, ${organizationId}, 'plan.pdf', 1000,
          strftime('%Y-%m-%dT%H:%M:%fZ', '2026-01-01', '+' || n || ' seconds') from numbers`,
  );
  // Has to come after the files, as it picks them by the ids they were just given.
  run(
    sql`insert into fileRecords (id, organizationId) select id, organizationId from files where id like 'plan %'`,
  );
});
const emails = all<{ id: string }>(
  sql`select id from ticketMessages where organizationId = ${organizationId} and via = 'email' limit 10`,
);
/**
 * The ticket with the most messages stands for the worst case among the ticket panes.
 */
const busiest = get<{ id: string }>(
  sql`select id from tickets where organizationId = ${organizationId} order by messageCount desc limit 1`,
);
closeDatabase();

const server = await startServer(data, monitoring);

/**
 * Takes the path from the root, because the company and the support side have different prefixes.
 * An empty body becomes `undefined`, and the type of the answer is taken on trust from the caller.
 */
async function ask<Answer>(token: string, method: string, path: string, body?: object): Promise<Answer> {
  const answer = await fetch(server.address + path, {
    method,
    headers: { authorization: `Bearer ${token}`, 'x-ketto-request': '1' },
    body: body && JSON.stringify(body),
  });
  const text = await answer.text();
  if (!answer.ok) throw new Error(`${method} ${path}: ${text}`);
  return (text ? JSON.parse(text) : undefined) as Answer;
}

/**
 * Of 40 times, 0.95 gives index 37, so two slower ones may lie above it.
 */
const at = (times: readonly number[], part: number) =>
  times.toSorted((a, b) => a - b)[Math.floor((times.length - 1) * part)] ?? 0;

/**
 * It takes both sides: the owner asks for a code, then the representative trades it, with the
 * company's id, for a visit.
 */
async function begin(): Promise<RepVisit> {
  const asked = { mode: 'fix', hours: 1 };
  const { code } = await ask<NewSupportCode>(owner?.token ?? '', 'POST', '/api/v1/support/codes', asked);
  return ask<RepVisit>(rep.token, 'POST', '/api/support/v1/visits', { organizationId, code });
}

/** What each pane asks for. */
const visit = await begin();
const read = <Answer>(path: string) =>
  ask<Answer>(rep.token, 'GET', `/api/support/v1/visits/${visit.id}/${path}`);
/**
 * `next` leads from the first page of tickets to the second, so that reading further down is
 * measured as well.
 */
const { next } = await read<VisitPage<VisitTicket>>('tickets?view=all');
const { data: talks } = await read<VisitPage<VisitConversation>>('conversations');
const { data: team } = await read<{ data: VisitPerson[] }>('people');
const panes = [
  'overview',
  'tickets',
  'tickets?view=all',
  `tickets?view=all&before=${next}`,
  `tickets/${busiest?.id}`,
  'conversations',
  `conversations/${talks.find(({ name }) => name === 'busy')?.id}/messages`,
  'files',
  'people',
  `people/${team[0]?.membershipId}/devices`,
  'mailboxes',
];
for (const pane of panes) {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    const start = performance.now();
    // One after the other, or they would wait for each other.
    await read(pane);
    times.push(performance.now() - start);
  }
  // Long ids are shortened to one sign to keep the lines readable.
  console.log(
    `${at(times, 0.95).toFixed(1).padStart(7)} ms  ${pane.replaceAll(/[\w-]{36}/g, '…')} (19 of 20, at most 50 ms)`,
  );
}
// Ended before any page opens, so that the pages start out with 'nobody' and the first round
// begins from there.
await ask(rep.token, 'POST', `/api/support/v1/visits/${visit.id}/end`);

/** What the banner of each page tells: the visit's id and how much is shown in it. */
const banners = people.map(() => '');
/**
 * Called after every banner that was read. It does nothing until `untilAll` puts its own check
 * here, and each wait replaces the one before, so only one may run at a time.
 */
let told: () => void = () => {};

async function openPage(token: string, place: number): Promise<void> {
  const look = async () => {
    const { visit: its } = await ask<SupportBanner>(token, 'GET', '/api/v1/support/banner');
    banners[place] = its ? `${its.id} ${its.shown.length}` : 'nobody';
    told();
  };
  // True while a question is already planned, so events within the same 150 ms lead to one reading
  // instead of many.
  let waits = false;
  const stream = await fetch(`${server.address}/api/v1/events`, {
    headers: { authorization: `Bearer ${token}` },
  });
  const decoder = new TextDecoder();
  const hear = (part: Uint8Array) => {
    if (waits || !decoder.decode(part).includes('"type":"support_visit"')) return;
    waits = true;
    setTimeout(() => {
      // Set back before the question is sent: an event that comes while the answer is under way
      // then plans another reading, and the last change is not missed.
      waits = false;
      void look();
    }, GATHER_MS);
  };
  void stream.body?.pipeTo(new WritableStream({ write: hear })).catch(() => {});
  // The stream is open before the first look, so a change in between is heard as an event.
  await look();
}

/** How long until all pages tell the same. */
async function untilAll(banner: string, start: number): Promise<number> {
  await new Promise<void>((resolve) => {
    told = () => {
      if (banners.every((one) => one === banner)) resolve();
    };
    // Checks once right away, since the pages may all have caught up before the wait began and no
    // further banner might come.
    told();
  });
  return performance.now() - start;
}

await Promise.all(people.map(({ token }, place) => openPage(token, place)));
const times: number[] = [];
// Drops what was measured while the panes were read and the pages opened.
await sinceLast();
for (let round = 0; round < 5; round += 1) {
  // The clock starts before the code is asked for, so both requests of `begin` count towards the
  // second.
  let start = performance.now();
  const { id } = await begin();
  times.push(await untilAll(`${id} 0`, start));
  start = performance.now();
  for (const { id: itemId } of emails) {
    const path = `/api/v1/support/visits/${id}/show`;
    await ask(owner.token, 'POST', path, { kind: 'email', id: itemId });
  }
  // Counts the e-mails that were found, as a small share of the company may have fewer than ten.
  // The time includes the requests that show them, one after the other, and the pages' 150 ms of
  // gathering.
  times.push(await untilAll(`${id} ${emails.length}`, start));
  start = performance.now();
  await ask(owner.token, 'POST', `/api/v1/support/visits/${id}/end`);
  times.push(await untilAll('nobody', start));
}
const { delay } = await sinceLast();
// The slowest of 15 waits: five rounds of beginning, showing and ending.
console.log(
  `${Math.max(...times)
    .toFixed(0)
    .padStart(7)} ms  until ${PAGES} pages tell it (at most 1000 ms)`,
);
console.log(
  `${delay.most.toFixed(1).padStart(7)} ms  others wait for the server (99 of 100 times, at most 20 ms)`,
);

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
