/*
 * Drives the chat routes through one test server and checks what each person would get back. A
 * test starts with people from team(), joins more where it needs them, opens conversations with
 * makeConversation and lets people talk with say. The outcome is then read as a person would meet
 * it: in the sidebar, through a listener or from a route's answer. Each test has a fresh
 * organization, so names such as tea can come up again.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { insert, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { ChatSidebar, Conversation } from '#shared/records/chat.ts';
import type { PushPreview } from '#shared/records/live-events.ts';
import type { OrganizationUnread } from '#shared/records/me.ts';
import { type Asking, makeConversation, say } from './public/testing.ts';

const server = openTestServer();

/**
 * Two people in a new organization. A test that needs a third joins them with the organizationId
 * answered here.
 */
function team() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const ben = server.join(organizationId, 'Ben');
  return { organizationId, ann, ben };
}

/**
 * Looks through channels and direct conversations alike. A conversation missing from the sidebar
 * gives undefined and not 0, so an expected 0 also shows that it is still listed.
 */
async function unreadOf(who: Asking, conversationId: string) {
  const { channels, direct } = (await who.ask<ChatSidebar>('GET', '/chat/sidebar')).body;
  return [...channels, ...direct].find(({ id }) => id === conversationId)?.unread;
}

test('what others say counts as unread until the mark moves, and marks never go back', async () => {
  const { ann, ben } = team();
  const tea = makeConversation([ann, ben], { name: 'tea' });
  await say(ann, tea, 'Tea?');
  const { body: second } = await say(ben, tea, 'Yes please');
  const { body: third } = await say(ben, tea, 'With milk');
  // A reply in a thread, which must not add to the count of the conversation itself.
  await say(ben, tea, 'Oat milk, if there is any', { parentId: third.id });
  // Four messages were sent: Ann's own and the reply in the thread are left out, which leaves two
  // of Ben's.
  expect(await unreadOf(ann, tea)).toBe(2);
  expect(await unreadOf(ben, tea)).toBe(1);

  const read = (seq: number) => ann.ask('POST', `/chat/conversations/${tea}/read`, { seq });
  await read(second.seq);
  expect(await unreadOf(ann, tea)).toBe(1);
  // Far past the newest message. The mark has to stop at that message: had it gone to 10,000, the
  // "Thank you" below would count as read already.
  await read(10_000);
  // An older number after a newer one, as from a page that lags behind. The 0 below shows that it
  // changed nothing.
  await read(second.seq);
  expect(await unreadOf(ann, tea)).toBe(0);
  await say(ben, tea, 'Thank you');
  expect(await unreadOf(ann, tea)).toBe(1);
});

test('the same client key is one message, and its repetition answers the first', async () => {
  const { ann, ben } = team();
  const tea = makeConversation([ann, ben], { name: 'tea' });
  const clientKey = randomUUID();
  const first = await say(ann, tea, 'Hello', { clientKey });
  // The second text is dropped: the answer is the first message as it was.
  expect(await say(ann, tea, 'Hello again', { clientKey })).toMatchObject({ body: first.body });
  // A key belongs to its author, so Ben's use of the same one makes a message of his own.
  expect((await say(ben, tea, 'Hello', { clientKey })).body.id).not.toBe(first.body.id);
  // One from Ann, as her repetition added none, and Ben's own does not count for him.
  expect(await unreadOf(ben, tea)).toBe(1);
});

test('a mention names people of the organization only, and tells who was not there to hear it', async () => {
  const { organizationId, ann, ben } = team();
  const cleo = server.join(organizationId, 'Cleo');
  // A member of another organization, whose id is sent along with the others below and has to drop
  // out of the answer.
  const stranger = server.join(server.organization(), 'Stranger');
  const tea = makeConversation([ann, ben], { name: 'tea' });
  const mentions = [ben, cleo, stranger].map(({ membershipId }) => membershipId);
  const { body } = await say(ann, tea, '@Ben @Cleo tea?', { mentions });
  expect(body.mentions.map(({ name }) => name).toSorted()).toEqual(['Ben', 'Cleo']);
  // Ben is in the channel and the stranger is not named at all, so Cleo is the one left to tell
  // of.
  expect(body.notInConversation).toEqual(['Cleo']);
});

test('members hear of a message, and whoever sees the ticket that is discussed; others do not', async () => {
  const { organizationId, ann, ben } = team();
  const cleo = server.join(organizationId, 'Cleo');
  const secret = makeConversation([ann, ben], { name: 'secret', private: true });
  // Ann and Ben are given the mailbox and Cleo is not, which decides who sees the ticket and its
  // discussion.
  const mailboxId = makeMailbox(organizationId, [ann, ben]);
  const discussion = await ann.ask<Conversation>(
    'GET',
    `/tickets/${makeTicket(organizationId, { mailboxId })}/discussion`,
  );
  const open = makeConversation([ann, cleo], { name: 'open' });
  // Both listen before anything is said, so the first event each takes is the first they were
  // sent.
  const heardByBen = await ben.listen();
  const heardByCleo = await cleo.listen();
  const { body } = await say(ann, secret, 'Cleo has her birthday on Friday');
  await say(ann, discussion.body.id, 'Who writes back?');
  await say(ann, open, 'Good morning');
  expect(await heardByBen()).toEqual({ type: 'message', conversationId: secret, messageId: body.id });
  expect(await heardByBen()).toMatchObject({ conversationId: discussion.body.id });
  // Said last, yet the first that Cleo hears. Had she been told of the secret channel or of the
  // discussion, that event would have come here instead.
  expect(await heardByCleo()).toMatchObject({ conversationId: open });
});

test('changes of one message are told at once, then at most twice a second, and as no news', async () => {
  const { ann, ben } = team();
  const tea = makeConversation([ann, ben], { name: 'tea' });
  const { id } = (await say(ann, tea, 'Tea?')).body;
  // Ben starts to listen after the first message, so the first event he takes is that of the edit.
  const nextForBen = await ben.listen();
  const edit = (text: string) => ann.ask('PATCH', `/chat/messages/${id}`, { text, mentions: [] });
  const change = { type: 'message', conversationId: tea, messageId: id, onlyChanged: true };
  await edit('Tea!');
  expect(await nextForBen()).toEqual(change);
  // Three edits at once, within the pause that follows the first one, are told as a single change.
  await Promise.all(['Tea, now', 'Tea, at four', 'Tea, at five'].map(edit));
  expect(await nextForBen()).toEqual(change);
  const said = await say(ben, tea, 'Yes');
  // Had each of the three edits been told, another change of the old message would come here
  // before Ben's new one.
  expect(await nextForBen()).toMatchObject({ messageId: said.body.id });
});

test('a thread stays in its conversation', async () => {
  const { ann, ben } = team();
  const [here, there] = [
    makeConversation([ann, ben], { name: 'here' }),
    makeConversation([ann], { name: 'there' }),
  ];
  // Ann is in both channels and can read this message. The 404s below therefore come from its
  // being in another conversation, not from a lack of access.
  const { body } = await say(ann, there, 'Elsewhere');
  expect((await say(ann, here, 'Lost', { parentId: body.id })).status).toBe(404);
  expect((await say(ann, here, 'Lost', { quoteId: body.id })).status).toBe(404);
});

test('a person’s organizations tell what waits there, without what is muted', async () => {
  const { organizationId, ann, ben } = team();
  const elsewhere = server.organization();
  // The same user with a second membership, so that one question about unread messages spans two
  // organizations.
  const annElsewhere = server.join(elsewhere, 'Ann', 'staff', ann.userId);
  const dan = server.join(elsewhere, 'Dan');
  const muted = makeConversation([ann, ben], { name: 'jokes' }, { notify: 'muted' });
  const tea = makeConversation([ann, ben], { name: 'tea' });
  const coffee = makeConversation([annElsewhere, dan], { name: 'coffee' });
  await Promise.all([
    say(ben, muted, 'Ha'),
    say(ben, tea, 'Tea?'),
    say(dan, coffee, 'Coffee?'),
    say(dan, coffee, '!'),
  ]);
  const { body } = await ann.ask<{ data: OrganizationUnread[] }>('GET', '/me/unread');
  // Compared as maps, since the order of organizations does not matter. The first has 1, as "Ha"
  // was said in the muted channel, and the other has 2.
  expect(new Map(body.data.map((entry) => [entry.organizationId, entry.unread]))).toEqual(
    new Map([
      [organizationId, 1],
      [elsewhere, 2],
    ]),
  );
});

test('channels in groups of one’s own, in their order; guests have none', async () => {
  const { organizationId, ann, ben } = team();
  const gus = server.join(organizationId, 'Gus', 'guest');
  const [one, two] = [
    makeConversation([ann, ben, gus], { name: 'a' }),
    makeConversation([ann, ben], { name: 'b' }),
  ];
  const groupId = randomUUID();
  const mine = { membershipId: ann.membershipId, organizationId };
  // Rows go in against their positions: Empty before Work, and channel a before b. An answer in
  // the order of insertion would fail below.
  write(() => {
    insert('channelGroups', { id: randomUUID(), ...mine, name: 'Empty', position: 1 });
    insert('channelGroups', { id: groupId, ...mine, name: 'Work', position: 0 });
    insert('groupedChannels', { ...mine, groupId, conversationId: one, position: 1 });
    insert('groupedChannels', { ...mine, groupId, conversationId: two, position: 0 });
  });
  const groups = async ({ ask }: Asking) =>
    (await ask<ChatSidebar>('GET', '/chat/sidebar')).body.groups?.map(
      ({ conversationIds }) => conversationIds,
    );
  // Work has position 0 and comes first, with b before a. The group without channels stays in the
  // list as an empty one.
  expect(await groups(ann)).toEqual([[two, one], []]);
  // Groups belong to one membership, so Ann's do not show up for Ben, who gets an empty list.
  expect(await groups(ben)).toEqual([]);
  // For a guest the field is missing altogether, which is different from having no groups yet.
  expect(await groups(gus)).toBeUndefined();
});

test('a notification may say what its reader could read themselves', async () => {
  const { organizationId, ann, ben } = team();
  const eve = server.join(organizationId, 'Eve');
  // Answers the preview, or the bare status where there is none, so that one expectation covers
  // either.
  const preview = async (who: Asking, id: string) => {
    const { status, body } = await who.ask<PushPreview>('GET', `/chat/messages/${id}/push-preview`);
    return status === 200 ? body : status;
  };
  const tea = makeConversation([ann, ben], { name: 'tea', private: true });
  const { id } = (await say(ann, tea, 'Tea?')).body;
  const shown = { senderName: 'Ann', body: 'Tea?', group: true, conversation: { title: 'tea' } };
  expect(await preview(ben, id)).toEqual(shown);
  // Eve is in the organization but not in the private channel, and gets the same 404 as for a
  // message that is gone.
  expect(await preview(eve, id)).toBe(404);
  const direct = (await say(ann, makeConversation([ann, ben], { kind: 'direct' }), 'Psst')).body.id;
  expect(await preview(ben, direct)).toMatchObject({ group: false, body: 'Psst' });
  await ann.ask('DELETE', `/chat/messages/${id}`);
  // Ben could read this a moment ago; once the message is deleted, its preview goes too.
  expect(await preview(ben, id)).toBe(404);
});
