/**
 * A page of 50 messages has to be there within 5 ms, however long the conversation is. And when 100 people type and
 * read in one channel, in which two messages a second come in, the server's event loop may keep others waiting for 20 ms
 * at most (99 of 100 times). The same holds when they react fifty times within ten seconds, and all see each reaction
 * within a second.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setInterval as every, setTimeout as pause } from 'node:timers/promises';
import { closeDatabase, openDatabase, run, sql, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { domains } from '#server/domains/index.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const PEOPLE = 100;
const LENGTHS = [5000, 500_000];
const STEP = 10_000;
const PAGES_READ = 200;
const SECONDS = 30;
const MESSAGE_GAP_MS = 500;
/** As pages do, see `web/foundation/live/`. */
const REACTIONS = 50;
const REACTION_GAP_MS = 200;
const TYPING_GAP_MS = 3000;
const GATHER_MS = 50;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
settings.data = data;
const server = await startServer(data, monitoring);
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const people = Array.from({ length: PEOPLE }, (_, number) => makePerson(organizationId, `Person ${number}`));
const [first, second] = people as [TestPerson, TestPerson];
const file = await addFile([Buffer.from('Hello')], {
  organizationId,
  name: 'plan.pdf',
  uploadedById: first.membershipId,
});

/** A channel with so many messages. Those of the newest page carry all that messages can. */
function fillChannel(length: number): string {
  const conversationId = makeConversation(people, { name: `channel-${length}`, lastSeq: length });
  // In steps: the server writes, too, and waits for each of them.
  for (let from = 1; from <= length; from += STEP) {
    const to = Math.min(from + STEP - 1, length);
    write(() =>
      run(
        sql`with recursive numbers (number) as (select ${from} union all select number + 1 from numbers where number < ${to})
          insert into messages (id, organizationId, conversationId, seq, authorId, text, at)
          select lower(hex(randomblob(16))), ${organizationId}, ${conversationId}, number, ${second.membershipId},
            'The van is back, and the boiler in Mill Lane is warm again.', '2026-01-01T08:00:00.000Z' from numbers`,
      ),
    );
  }
  write(() => {
    for (let number = 0; number < 50; number += 1) {
      const answered = addMessage(conversationId, { authorId: first.membershipId, text: 'Who has the van?' });
      addMessage(conversationId, { authorId: second.membershipId, text: 'Ben', parentId: answered });
      addMessage(conversationId, {
        authorId: first.membershipId,
        text: '@Person 1 has it, see the plan',
        mentions: [second],
        quoteId: answered,
        fileIds: [file.id],
      });
    }
  });
  return conversationId;
}

const headersOf = ({ token }: TestPerson) => ({ authorization: `Bearer ${token}`, 'x-ketto-request': '1' });

async function ask<Body>(person: TestPerson, method: string, path: string, body?: object): Promise<Body> {
  const answer = await fetch(`${server.address}/api/v1${path}`, {
    method,
    headers: headersOf(person),
    body: body ? JSON.stringify(body) : null,
  });
  const text = await answer.text();
  if (!answer.ok) throw new Error(`${method} ${path} answered ${answer.status}.`);
  return (text ? JSON.parse(text) : undefined) as Body;
}

function spread(times: number[]): string {
  const inOrder = times.toSorted((a, b) => a - b);
  const at = (share: number) => `${inOrder[Math.floor(inOrder.length * share)]?.toFixed(1)} ms`;
  return `${at(0.5)} (half), ${at(0.95)} (19 of 20)`;
}

async function timePages(conversationId: string, length: number): Promise<void> {
  for (const from of ['', `&before=${Math.floor(length / 2)}`]) {
    const times: number[] = [];
    for (let round = 0; round < PAGES_READ; round += 1) {
      const start = performance.now();
      // One after the other, or they would wait for each other.
      await ask(first, 'GET', `/chat/conversations/${conversationId}/messages?limit=50${from}`);
      times.push(performance.now() - start);
    }
    console.log(
      `${from ? 'A page in the middle' : 'The newest page'} of ${length} messages: ${spread(times)}`,
    );
  }
}

/** How long after it was sent each person had each message. Its text tells when that was. */
const readAfter: number[] = [];
/** When each reaction was made, and how long after that each person had it. */
const reactedAt: number[] = [];
const seenAfter: number[] = [];

/** Reads what a page reads when it hears of something, and marks it as read. */
async function openPage(person: TestPerson, conversationId: string): Promise<void> {
  let heard: LiveEvent[] = [];
  let seen = 0;
  const readAgain = async () => {
    const events = heard;
    heard = [];
    const messages = events.flatMap((event) => (event.type === 'message' ? event.messageId : []));
    const isNews = events.some((event) => event.type !== 'message' || !event.onlyChanged);
    const [read] = await Promise.all([
      Promise.all(messages.map((id) => ask<ChatMessage>(person, 'GET', `/chat/messages/${id}`))),
      isNews && ask(person, 'GET', '/chat/sidebar'),
    ]);
    if (!isNews) {
      const count = read[0]?.allReactions?.[0]?.count ?? 0;
      seenAfter.push(...reactedAt.slice(seen, count).map((at) => performance.now() - at));
      seen = Math.max(seen, count);
      return;
    }
    readAfter.push(...read.map(({ text }) => performance.now() - Number(text)));
    const seq = Math.max(...read.map((message) => message.seq));
    if (read.length > 0) await ask(person, 'POST', `/chat/conversations/${conversationId}/read`, { seq });
  };
  const hear = (part: string) => {
    for (const [, event = ''] of part.matchAll(/^data: (\{.+)$/gm)) {
      const news = JSON.parse(event) as LiveEvent;
      if (news.type !== 'message' && news.type !== 'sidebar') continue;
      if (heard.length === 0) setTimeout(() => void readAgain(), GATHER_MS);
      heard.push(news);
    }
  };
  const stream = await fetch(`${server.address}/api/v1/events`, { headers: headersOf(person) });
  void stream.body
    ?.pipeThrough(new TextDecoderStream())
    .pipeTo(new WritableStream({ write: hear }))
    .catch(() => {});
}

async function type(person: TestPerson, conversationId: string): Promise<void> {
  await pause(Math.random() * TYPING_GAP_MS);
  for await (const _ of every(TYPING_GAP_MS)) {
    await ask(person, 'POST', `/chat/conversations/${conversationId}/typing`, {});
  }
}

const channels = LENGTHS.map((length) => ({ length, id: fillChannel(length) }));
// As if they had come over the years: otherwise the server would take them into its index for searching meanwhile.
write(() => run(sql`delete from unreadMessages`));
closeDatabase();
for (const { id, length } of channels) await timePages(id, length);

const id = channels[0]?.id ?? '';
await Promise.all(people.map((person) => openPage(person, id)));
for (const person of people) void type(person, id).catch(() => {});
await pause(TYPING_GAP_MS);
await sinceLast();
for (let sent = 0; sent < (SECONDS * 1000) / MESSAGE_GAP_MS; sent += 1) {
  const writer = people[sent % PEOPLE] ?? first;
  const message = { text: String(performance.now()), clientKey: randomUUID() };
  await Promise.all([
    pause(MESSAGE_GAP_MS),
    ask(writer, 'POST', `/chat/conversations/${id}/messages`, message),
  ]);
}
const tellDelay = async (doing: string) => {
  const { half, most, longest } = (await sinceLast()).delay;
  console.log(
    `With ${PEOPLE} people ${doing}, the event loop keeps others waiting for ${half.toFixed(1)} ms (half), ${most.toFixed(1)} ms (99 of 100), ${longest.toFixed(1)} ms (longest)`,
  );
};
await tellDelay('in a channel');
console.log(`They have a message after ${spread(readAfter)}`);

const { id: last } = await ask<ChatMessage>(first, 'POST', `/chat/conversations/${id}/messages`, {
  text: String(performance.now()),
  clientKey: randomUUID(),
});
await pause(TYPING_GAP_MS);
await sinceLast();
for (const person of people.slice(0, REACTIONS)) {
  reactedAt.push(performance.now());
  await Promise.all([
    pause(REACTION_GAP_MS),
    ask(person, 'POST', `/chat/messages/${last}/reactions`, { reaction: 'thumbs_up' }),
  ]);
}
await pause(1000);
await tellDelay('who react');
console.log(
  `They have a reaction after ${spread(seenAfter)}, at most ${Math.max(...seenAfter).toFixed(0)} ms`,
);

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
