/*
 * Checks over HTTP how messages are paged, read, changed, pinned, saved and followed. One test
 * server with one organization and two members, Ann and Ben, serves all tests, and each test makes
 * its own conversation so that message numbers and pins do not mix. Most steps go through the
 * routes as one of the two, so rights are tested along with results. Only the long conversation is
 * written straight to the database, to have known numbers.
 */
import { expect, test } from 'vitest';
import { write } from '#server/core/database.ts';
import { openTestServer, type TestPerson } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { ChatMessage, ChatThread, MessagePage } from '#shared/records/chat.ts';
import { addMessage } from '../public/add-message.ts';
import { type Asking, makeConversation, say } from '../public/testing.ts';

const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann');
const ben = server.join(organizationId, 'Ben');
/**
 * Leaving out the query asks for the newest page with the default limit.
 */
const page = async (who: Asking, conversationId: string, query = '') =>
  (await who.ask<MessagePage>('GET', `/chat/conversations/${conversationId}/messages?${query}`)).body;
const messageOf = async (who: Asking, id: string) =>
  (await who.ask<ChatMessage>('GET', `/chat/messages/${id}`)).body;

/** With messages 1 to 12, of which 5 and 6 are replies to 4. */
function longConversation(members: readonly TestPerson[]): string {
  const id = makeConversation(members, { private: true });
  write(() => {
    // Without a parent the message stands in the conversation itself, with one it is a reply.
    // Replies use up numbers too, which is what leaves the gap between 4 and 7.
    const add = (parentId?: string) => addMessage(id, { text: 'Hello', parentId });
    for (let seq = 1; seq < 4; seq += 1) add();
    const root = add();
    for (let reply = 0; reply < 2; reply += 1) add(root);
    for (let seq = 7; seq <= 12; seq += 1) add();
  });
  return id;
}

// Each row gives the query, the numbers expected on the page, and whether older and newer messages
// exist. With `before=8` and a limit of 3, the nearest are 7, 4 and 3, shown as 3, 4, 7. The rows
// with an empty page matter most: `before=1` must still say that newer ones exist, and `after=12`
// that older ones do.
test.each<[query: string, seqs: number[], hasMore: boolean, hasNewer: boolean]>([
  ['', [1, 2, 3, 4, 7, 8, 9, 10, 11, 12], false, false],
  ['limit=3', [10, 11, 12], true, false],
  ['limit=3&before=10', [7, 8, 9], true, true],
  ['limit=3&before=8', [3, 4, 7], true, true],
  ['limit=3&before=1', [], false, true],
  ['limit=3&after=4', [7, 8, 9], true, true],
  ['limit=3&after=9', [10, 11, 12], true, false],
  ['limit=3&after=12', [], true, false],
  ['limit=3&after=0', [1, 2, 3], false, true],
])('a page for %j', async (query, seqs, hasMore, hasNewer) => {
  // Every row gets a fresh conversation, since the numbers have to start at 1.
  const { messages, ...more } = await page(ann, longConversation([ann]), query);
  expect(messages.map(({ seq }) => seq)).toEqual(seqs);
  expect(more).toMatchObject({ hasMore, hasNewer });
});

test('who was let in later reads from there on', async () => {
  const id = longConversation([ann]);
  // Ann's oldest message serves below as one that Ben must not reach.
  const [old] = (await page(ann, id)).messages;
  await ann.ask('POST', `/chat/conversations/${id}/members`, { membershipIds: [ben.membershipId] });
  const { messages, hasMore } = await page(ben, id);
  // Letting Ben in takes number 13, the next after the twelve. `hasMore` is false because what
  // lies before his start counts as not there, so nothing hints at it.
  expect([messages.map(({ seq }) => seq), hasMore]).toEqual([[13], false]);
  // The old message is not found for Ben, neither directly nor as a quote. A quote that was let
  // through would show him its text.
  expect((await ben.ask('GET', `/chat/messages/${old?.id}`)).status).toBe(404);
  expect((await say(ben, id, 'What was that?', { quoteId: old?.id })).status).toBe(404);
});

test('a message carries what belongs to it, and its key for its writer only', async () => {
  const id = makeConversation([ann, ben], { name: 'all' });
  // Ann alone belongs to the mailbox, so Ben is in the conversation but cannot see the ticket that
  // is shared there.
  const hidden = makeTicket(organizationId, {
    mailboxId: makeMailbox(organizationId, [ann]),
    subject: 'Leak',
  });
  // The line break is there for the quote below, whose snippet has to come out on one line.
  const { body: question } = await say(ben, id, 'Who\nhas the van?');
  const mentions = [ben.membershipId];
  const { body: answer } = await say(ann, id, '@Ben me', { quoteId: question.id, mentions, urgent: true });
  const { body: shared } = await say(ann, id, 'Look', { ticketId: hidden });
  expect(answer).toMatchObject({
    urgent: true,
    mentions: [{ name: 'Ben' }],
    quote: { id: question.id, seq: question.seq, author: 'Ben', snippet: 'Who has the van?', kind: 'text' },
    can: { edit: true, delete: true },
  });
  expect(answer.clientKey).toBeDefined();
  const seen = await messageOf(ben, answer.id);
  // Ben may pin and make a ticket, but not edit or delete, because the message is not his and he
  // does not manage the conversation.
  expect([seen.clientKey, seen.can]).toEqual([
    undefined,
    { pin: true, edit: false, delete: false, makeTicket: true },
  ]);
  expect(shared.ticket).toMatchObject({ visible: true, subject: 'Leak', customer: 'Helen Ashworth' });
  // `toEqual` is meant strictly here: a subject or a customer beside `visible` would fail the
  // test, as Ben may learn no more than that there is a ticket.
  expect((await messageOf(ben, shared.id)).ticket).toEqual({ visible: false });

  await ben.ask('DELETE', `/chat/messages/${question.id}`);
  // The answer itself was not touched. Its quote is looked up at each reading, so it loses the
  // text and the author as soon as the question is deleted.
  expect((await messageOf(ann, answer.id)).quote).toMatchObject({
    kind: 'deleted',
    snippet: '',
    author: null,
  });
});

test('only its writer edits a message; a deleted one keeps its place and its replies', async () => {
  const id = makeConversation([ann, ben], { name: 'changes' });
  const mentions = [ben.membershipId];
  const { id: first, seq } = (await say(ann, id, '@Ben tea?', { mentions })).body;
  await say(ben, id, 'Yes', { parentId: first });
  // The edit names no mentions, so the one of Ben has to be gone afterwards.
  const edit = (who: Asking) => who.ask<ChatMessage>('PATCH', `/chat/messages/${first}`, { text: 'Coffee?' });
  // Ben sees the message, so he is told that he may not, rather than that it is not there.
  expect((await edit(ben)).status).toBe(403);
  expect((await edit(ann)).body).toMatchObject({ text: 'Coffee?', edited: true, mentions: [] });

  expect((await ben.ask('DELETE', `/chat/messages/${first}`)).status).toBe(403);
  expect((await ann.ask('DELETE', `/chat/messages/${first}`)).status).toBe(204);
  const [deleted] = (await page(ben, id)).messages;
  // The same id and `seq` show that the row was kept, and the reply still counts.
  expect(deleted).toMatchObject({ id: first, seq, text: '', deleted: true, replyCount: 1 });
  // Whoever did not hear that it is gone is not told that they may not.
  for (const late of [await ann.ask('DELETE', `/chat/messages/${first}`), await edit(ann)]) {
    // `messageWith` looks at `deleted` before it looks at the right. The other way round Ann would
    // get 403 for her own message.
    expect(late.status).toBe(404);
  }
});

test('pins are everyone’s, saved messages are one’s own', async () => {
  const id = makeConversation([ann, ben], { name: 'pins' });
  const [{ body: one }, { body: two }] = [await say(ann, id, 'One'), await say(ann, id, 'Two')];
  // Always asked as Ben, so that a pin set by Ann is seen through somebody else's eyes.
  const pins = async () =>
    (await ben.ask<{ data: ChatMessage[] }>('GET', `/chat/conversations/${id}/pins`)).body.data.map(
      ({ text }) => text,
    );
  await ann.ask('POST', `/chat/messages/${one.id}/pin`);
  await ann.ask('POST', `/chat/messages/${two.id}/save`);
  expect(await pins()).toEqual(['One']);
  // The same message reads differently for each: `saved` depends on who asks.
  expect([(await messageOf(ann, two.id)).saved, (await messageOf(ben, two.id)).saved]).toEqual([true, false]);
  // Ben takes away a pin that Ann set, since a pin belongs to the conversation and not to whoever
  // set it.
  await ben.ask('DELETE', `/chat/messages/${one.id}/pin`);
  await ann.ask('DELETE', `/chat/messages/${two.id}/save`);
  expect(await pins()).toEqual([]);
  expect((await messageOf(ann, two.id)).saved).toBe(false);
});

test('whoever takes part in a thread follows it until they stop', async () => {
  const id = makeConversation([ann, ben], { name: 'threads' });
  const { id: root } = (await say(ann, id, 'Who drives?')).body;
  const thread = async (who: Asking) =>
    (await who.ask<ChatThread>('GET', `/chat/messages/${root}/thread`)).body;
  // Reading a thread does not make anybody follow it, so Ben starts with false.
  expect((await thread(ben)).following).toBe(false);
  const { body: reply } = await say(ben, id, 'Me', { parentId: root });
  expect(await thread(ben)).toMatchObject({
    following: true,
    root: { replyCount: 1 },
    replies: [{ text: 'Me' }],
  });
  // Ann wrote nothing but the first message, and that counts as taking part.
  expect((await thread(ann)).following).toBe(true);
  await ben.ask('PUT', `/chat/messages/${root}/follow`, { following: false });
  await say(ben, id, 'Or you?', { parentId: root });
  // Ben's second reply must not undo his choice, although his first reply made him follow.
  expect((await thread(ben)).following).toBe(false);
  // A reply has no thread of its own, so its id is not found here even though Ben may read the
  // message.
  expect((await ben.ask('GET', `/chat/messages/${reply.id}/thread`)).status).toBe(404);
});
