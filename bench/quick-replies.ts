/**
 * A message in a channel of 100 people makes a hundred pages ask what they could answer, and tell what became of the
 * suggestions before. The server's event loop may keep others waiting for 20 ms at most (99 of 100 times).
 *
 * Then six people look through their messages, for each of which an engine that answers one question at a time is asked for words. What
 * somebody asks Sibbo meanwhile takes at most a tenth longer than alone.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { closeDatabase, insert, openDatabase, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { QuickReplySet } from '#shared/records/quick-replies.ts';
import { normaliseReplyText } from '#shared/vocabulary/quick-replies.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const PEOPLE = 100;
const MESSAGES = 40;
const GAP_MS = 500;
/** Each person has so many usual replies and saved ones, and the team as many. */
const REPLIES = 30;
/**
 * People 1 to 6 look through messages, people 7 to 12 write to them, and person 0 asks Sibbo.
 */
const LOOKING = 6;
const ENGINE_MS = 1000;
const QUESTIONS = 10;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
settings.data = data;
/**
 * The server already runs on this directory while the rows below are written to the same database
 * through a connection of this process.
 */
let server = await startServer(data, monitoring);
openDatabase(join(data, 'varno.db'), domains);
const engine = await startAiEngine({ slowMs: ENGINE_MS });
const organizationId = makeOrganization();
const people = Array.from({ length: PEOPLE }, (_, number) => makePerson(organizationId, `Person ${number}`));
const [first] = people as [TestPerson];
const channel = makeConversation(people, { name: 'yard' });
/**
 * Reader number place + 1 is paired with person place + 7. messagesFor works out the writer in the
 * same way, so the two have to change together.
 */
const conversations = people
  .slice(1, 1 + LOOKING)
  .map((reader, place) =>
    makeConversation([reader, people[LOOKING + 1 + place] ?? first], { kind: 'direct' }),
  );
write(() => {
  const switches = { enabled: true, quickReplies: true };
  insert('qimoSwitches', { organizationId, ...switches });
  const texts = Array.from(
    { length: REPLIES },
    (_, number) => `Reply ${number}: the van is back in the yard`,
  );
  // With 100 people and 30 texts this makes 3,000 usual replies and 3,000 saved ones, all within
  // one write.
  for (const { membershipId } of people) {
    insert('quickReplyPrefs', { membershipId, usual: 'yes' });
    for (const text of texts) {
      const whose = { id: randomUUID(), organizationId, membershipId };
      const uses = { uses: 5, toQuestions: 2, lastAt: new Date().toISOString() };
      insert('usualReplies', { ...whose, plain: normaliseReplyText(text), text, ...uses });
      // The new id has to stand after the spread, or the saved reply would take the id of the
      // usual one.
      insert('savedReplies', { ...whose, id: randomUUID(), name: text.slice(0, 20), text });
    }
  }
  // These rows carry no membershipId, which sets the team's replies apart from those of a person.
  for (const text of texts) insert('savedReplies', { id: randomUUID(), organizationId, name: 'Van', text });
});
closeDatabase();

async function ask<Body>(person: TestPerson, method: string, path: string, body?: object): Promise<Body> {
  const answer = await fetch(`${server.address}/api/v1${path}`, {
    method,
    headers: { authorization: `Bearer ${person.token}`, 'x-ketto-request': '1' },
    body: body ? JSON.stringify(body) : null,
  });
  // Read as text first, because an empty body is allowed and JSON.parse would throw on it. A
  // status that isn't a success throws, which ends the run instead of counting a failed request as
  // a quick one.
  const text = await answer.text();
  if (!answer.ok) throw new Error(`${method} ${path} answered ${answer.status}.`);
  return (text ? JSON.parse(text) : undefined) as Body;
}

const times: number[] = [];
/**
 * The last set each person got, which hear reports on when the next message comes.
 */
const shown = new Map<TestPerson, QuickReplySet>();

/** As a page does when it hears of a message. */
async function hear(person: TestPerson, messageId: string): Promise<void> {
  const before = shown.get(person);
  const began = performance.now();
  // All three are asked at once, and the time counts until the slowest is there. Somebody without
  // an earlier set has nothing to report, and Promise.all passes the empty value through.
  const [set] = await Promise.all([
    ask<QuickReplySet>(person, 'GET', `/quick-replies?place=chat&message=${messageId}`),
    ask(person, 'GET', `/chat/messages/${messageId}`),
    before?.id &&
      ask(person, 'POST', `/quick-replies/${before.id}/outcome`, {
        place: 'chat',
        slots: before.items.map(({ kind, ref }) => ({ kind, ref })),
        ended: 'ignored',
      }),
  ]);
  times.push(performance.now() - began);
  shown.set(person, set);
}

// Drops what was measured while the rows were made.
await sinceLast();
for (let sent = 0; sent < MESSAGES; sent += 1) {
  // With 40 messages, people 0 to 39 write one each. The other 99 hear of it, which makes 3,960
  // times in the end.
  const writer = people[sent % PEOPLE] ?? first;
  const message = { text: `Is the van back in the yard, number ${sent}?`, clientKey: randomUUID() };
  const { id } = await ask<ChatMessage>(writer, 'POST', `/chat/conversations/${channel}/messages`, message);
  const others = people.filter((person) => person !== writer);
  // The next message waits for the gap and for all answers, so a slow server gets fewer messages
  // in the same time and no pile of them.
  await Promise.all([pause(GAP_MS), ...others.map((person) => hear(person, id))]);
}
const { half, most, longest } = (await sinceLast()).delay;
/**
 * Whoever wrote the last message didn't hear of it, so for that person the set from the message
 * before counts.
 */
const offered = [...shown.values()].filter(({ items }) => items.length > 0).length;
const inOrder = times.toSorted((one, other) => one - other);
console.log(`${offered} of ${PEOPLE} people are offered replies to the last message`);
console.log(
  `With ${PEOPLE} readers, the event loop keeps others waiting for ${half.toFixed(1)} ms (half), ${most.toFixed(1)} ms (99 of 100), ${longest.toFixed(1)} ms (longest)`,
);
console.log(
  `They have their suggestions after ${inOrder[Math.floor(inOrder.length * 0.95)]?.toFixed(0)} ms (19 of 20)`,
);
await server.stop();

// The same data again, now with the slow engine, which gets one question at a time. The first part
// was started without these settings.
server = await startServer(data, {
  VARNO_AI_URL: engine.address,
  VARNO_AI_MODEL: 'slow',
  VARNO_AI_AT_ONCE: '1',
});
const crowd = people.slice(1, 1 + LOOKING);
for (const person of [first, ...crowd]) await ask(person, 'PUT', '/ketto-ai/consent', { agree: true });

/** Resolves with how long each question to Sibbo took. */
async function press(): Promise<number[]> {
  // One question after the other. The pause between them lies outside the measured time, and the
  // result is sorted because middle reads it by place.
  const took: number[] = [];
  for (let asked = 0; asked < QUESTIONS; asked += 1) {
    const began = performance.now();
    await ask(first, 'POST', '/sibbo/agent/chat', { ask: 'chat', words: `Hello ${asked}` });
    took.push(performance.now() - began);
    await pause(GAP_MS);
  }
  return took.toSorted((one, other) => one - other);
}

/** Messages to one person, who has answered such before. */
async function messagesFor(reader: TestPerson, place: number): Promise<string[]> {
  const writer = people[LOOKING + 1 + place] ?? first;
  const talk = conversations[place] ?? '';
  const post = async (from: TestPerson, text: string) =>
    (
      await ask<ChatMessage>(from, 'POST', `/chat/conversations/${talk}/messages`, {
        text,
        clientKey: randomUUID(),
      })
    ).id;
  // The reader has to have written in this conversation before the questions come.
  await post(reader, 'On my way, see you there.');
  const ids: string[] = [];
  // Posted one by one, so the ids stand in the order in which the messages were sent.
  for (let sent = 0; sent < QUESTIONS; sent += 1) ids.push(await post(writer, `Did you see van ${sent}?`));
  return ids;
}

/**
 * Measured before the readers' messages exist, so that no suggestions for them can be under way.
 */
const alone = await press();
const shownTo = await Promise.all(crowd.map(messagesFor));
/**
 * Marks a place in the engine's list, so that only what it hears from here on is counted as asked
 * meanwhile.
 */
const before = engine.heard.length;
const going = new AbortController();
/**
 * Six people asking every 500 ms send about 12 requests a second, while the engine needs a second
 * for one answer. After ten messages each begins again with the first.
 */
const looking = crowd.map(async (person, place) => {
  const seen: Promise<unknown>[] = [];
  for (let at = 0; !going.signal.aborted; at += 1) {
    const message = shownTo[place]?.[at % QUESTIONS];
    // They go on before the suggestion is there.
    seen.push(ask(person, 'GET', `/quick-replies?place=chat&message=${message}`));
    await pause(GAP_MS);
  }
  await Promise.all(seen);
});
// Gives the engine time to be busy before the first question to Sibbo.
await pause(ENGINE_MS);
const beside = await press();
// Ends the loops but not the requests under way, which are still waited for. Without it the next
// line would never finish.
going.abort();
await Promise.all(looking);
/**
 * Needs sorted times. Of ten it takes place 5, the sixth, which is the slower of the two in the
 * middle.
 */
const middle = (times: readonly number[]) => `${times[Math.floor(times.length / 2)]?.toFixed(0)} ms`;
const suggestions = engine.heard.slice(before).filter(({ task }) => task === 'quick replies').length;
console.log(
  `Sibbo answers after ${middle(alone)} alone, and after ${middle(beside)} beside ${LOOKING} people who look through messages (half; ${suggestions} suggestions were asked for)`,
);
await server.stop();
await engine.stop();
rmSync(data, { recursive: true, force: true });
