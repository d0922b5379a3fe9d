/*
 * Runs polls through the HTTP routes of one test server, as three members of one private
 * conversation. That conversation is made once and shared, so messages of one test are still there
 * in the next, and a test that changes the conversation has to put it back. Each test asks a poll,
 * hands the answered message on to the vote and close helpers, which need only its id, and then
 * compares statuses or the flattened counts.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { get, sql, update, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { type Asking, makeConversation, say } from '#server/domains/chat/public/testing.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { Poll } from '#shared/records/polls.ts';

const server = openTestServer();
const organizationId = server.organization();
const [ann, ben, cleo] = ['Ann', 'Ben', 'Cleo'].map((name) => server.join(organizationId, name)) as [
  Asking,
  Asking,
  Asking,
];
const place = makeConversation([ann, ben, cleo], { private: true });

/**
 * What a test passes is spread over the default poll, so it names only what differs. The random
 * key makes each call a new poll unless the test gives one of its own.
 */
const ask = (who: Asking, poll: object, clientKey: string = randomUUID(), insteadOf: string[] = []) =>
  who.ask<ChatMessage>('POST', `/chat/conversations/${place}/messages`, {
    poll: { question: 'Lunch?', options: ['Pizza', 'Sushi', 'Tacos'], ...poll },
    clientKey,
    insteadOf,
  });
const vote = (who: Asking, { id }: ChatMessage, ...options: number[]) =>
  who.ask<{ poll: Poll }>('PUT', `/chat/messages/${id}/vote`, { options });
const close = (who: Asking, { id }: ChatMessage) =>
  who.ask<{ poll: Poll }>('POST', `/chat/messages/${id}/poll/close`);
/**
 * Votes in the order of the options, then the number of people: [3, 2, 1, 3] is 3 for Pizza, 2 for
 * Sushi, 1 for Tacos, from 3 people.
 */
const counts = ({ options, people }: Poll) => [...options.map(({ votes }) => votes), people];

test('a poll posted twice is one, and everybody’s whole choice counts once', async () => {
  const key = randomUUID();
  const { body: asked } = await ask(ann, { multiple: true }, key);
  // The same key answers with the first message again.
  expect((await ask(ann, { multiple: true }, key)).body.id).toBe(asked.id);
  expect(asked).toMatchObject({ text: 'Lunch?', can: { edit: false }, poll: { can: { close: true } } });
  await vote(ann, asked, 0, 1, 2);
  await vote(ben, asked, 0, 1);
  const { poll } = (await vote(cleo, asked, 0)).body;
  expect([counts(poll), poll.options[1]?.voters]).toEqual([
    [3, 2, 1, 3],
    [{ name: 'Ann' }, { name: 'Ben' }],
  ]);
  // An empty choice takes the earlier one back: Pizza goes from 3 to 2, and so do the people.
  expect(counts((await vote(cleo, asked)).body.poll)).toEqual([2, 2, 1, 2]);
  // Three options are numbered 0 to 2, so 3 is out of range.
  expect((await vote(cleo, asked, 3)).status).toBe(422);
});

test('a poll in other words takes the place of one whose answer was lost, unless people have voted there', async () => {
  const keys = [randomUUID(), randomUUID(), randomUUID()] as const;
  const { body: first } = await ask(ann, {}, keys[0]);
  const { body: second } = await ask(ann, { question: 'Dinner?' }, keys[1], [keys[0]]);
  const isDeleted = async ({ id }: ChatMessage) =>
    (await ann.ask<ChatMessage>('GET', `/chat/messages/${id}`)).body.deleted;
  // The second poll named the key of the first, which had no votes yet and so was deleted.
  expect(await isDeleted(first)).toBe(true);
  // This one vote is what keeps the second poll, although the next post names its key too.
  await vote(ben, second, 1);
  await ask(ann, { question: 'Supper?' }, keys[2], [keys[0], keys[1]]);
  // Nobody takes back what somebody else has asked.
  await ask(ben, {}, randomUUID(), [keys[2]]);
  expect(await isDeleted(second)).toBe(false);
});

test('one answer is one, names stay secret where that was promised, and closed is closed', async () => {
  const { body: asked } = await ask(ann, { anonymous: true });
  // Without multiple, two options are refused as a whole; the counts below show that neither was
  // kept.
  expect((await vote(ben, asked, 0, 1)).status).toBe(422);
  await vote(ben, asked, 1);
  const shown = await ann.ask<ChatMessage>('GET', `/chat/messages/${asked.id}`);
  expect(counts(shown.body.poll as Poll)).toEqual([0, 1, 0, 1]);
  // Searching the whole answer as text finds the name in whatever field it might appear.
  expect(JSON.stringify(shown.body)).not.toContain('Ben');
  expect((await close(ben, asked)).status).toBe(403);
  expect((await close(ann, asked)).body.poll).toMatchObject({ closed: true, can: { vote: false } });
  expect((await vote(cleo, asked, 0)).status).toBe(409);
});

test('nobody votes where a channel is archived; a deleted message takes its votes along', async () => {
  const { body: asked } = await ask(ann, {});
  const elsewhere = { conversationId: place, clientKey: randomUUID() };
  // A poll cannot be forwarded, not even into its own conversation.
  expect((await ben.ask('POST', `/chat/messages/${asked.id}/forward`, elsewhere)).status).toBe(422);
  await vote(ben, asked, 1);
  write(() => update('conversations', { archived: true }, sql`id = ${place}`));
  expect((await vote(ben, asked, 0)).status).toBe(403);
  // Opened again for the deletion below and for the next test, which posts here too.
  write(() => update('conversations', { archived: false }, sql`id = ${place}`));
  await ann.ask('DELETE', `/chat/messages/${asked.id}`);
  expect((await vote(ben, asked, 0)).status).toBe(404);
  // Looks into the table itself, because the 404 above would be the same if votes had been left
  // behind.
  expect(get(sql`select 1 from pollVotes where pollId = ${asked.id}`)).toBeUndefined();
});

test('a message without a poll has none to vote in', async () => {
  const { body: said } = await say(ann, place, 'Tea?');
  expect((await vote(ben, said, 0)).status).toBe(404);
});
