/*
 * Plays chat through its routes on one shared test server, with several people in turn asking
 * about the same conversation. Each test starts from a fresh team, so the sidebars and lists it
 * reads hold only its own conversations. State is set up either by the routes themselves or
 * directly with makeConversation, and is then read back as one particular person, because title,
 * unread count and rights differ by reader. The steps within a test build on one another, so their
 * order matters.
 */
import { expect, test } from 'vitest';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import type { ChatSidebar, Conversation, MessagePage } from '#shared/records/chat.ts';
import { makeConversation, say } from '../public/testing.ts';

const server = openTestServer();

function team() {
  const organizationId = server.organization();
  const join = (name: string) => server.join(organizationId, name);
  return { organizationId, ann: join('Ann'), ben: join('Ben'), cleo: join('Cleo') };
}
type Asking = ReturnType<typeof team>['ann'];

/**
 * Reading a page is more than a check here: in the last test it is also what makes somebody who
 * has not joined hear the channel.
 */
const pageOf = async ({ ask }: Asking, id: string) =>
  (await ask<MessagePage>('GET', `/chat/conversations/${id}/messages`)).body;
const channelsOf = async ({ ask }: Asking) =>
  (await ask<ChatSidebar>('GET', '/chat/sidebar')).body.channels.map(({ title }) => title);

test('the same people have one conversation, and one has notes to oneself', async () => {
  const { ann, ben, cleo } = team();
  // The opener is not among the ids sent, as openDirect adds them itself; with no others the list
  // is empty, which asks for notes to oneself.
  const open = async (who: Asking, ...others: Asking[]) => {
    const membershipIds = others.map(({ membershipId }) => membershipId);
    return (await who.ask<Conversation>('POST', '/chat/direct', { membershipIds })).body;
  };
  const direct = await open(ann, ben);
  expect(direct).toMatchObject({ kind: 'direct', title: 'Ben', self: false });
  const listed = async ({ ask }: Asking) =>
    (await ask<ChatSidebar>('GET', '/chat/sidebar')).body.direct.length;
  // Until something is said, a conversation is listed only for whoever created it, so Ann has one
  // and Ben none. The first message sets lastMessageAt, and then Ben has it too.
  expect([await listed(ann), await listed(ben)]).toEqual([1, 0]);
  await say(ann, direct.id, 'Hello');
  expect(await listed(ben)).toBe(1);
  // The title is made of the other people's names, so the same id is "Ben" for Ann and "Ann" for
  // Ben.
  expect(await open(ben, ann)).toMatchObject({ id: direct.id, title: 'Ann' });
  const group = await open(ann, ben, cleo);
  expect(group).toMatchObject({ kind: 'group', title: 'Ben, Cleo', memberCount: 3 });
  expect((await open(cleo, ann, ben)).id).toBe(group.id);
  // With nobody else in it there are no names to join, so the title falls back to the reader's own
  // name and self is true.
  const notes = await open(ann);
  expect(notes).toMatchObject({ kind: 'direct', title: 'Ann', self: true });
  // Naming oneself changes nothing: the ids go through a set, and the one that remains finds the
  // same notes.
  expect((await open(ann, ann)).id).toBe(notes.id);
  const stranger = server.join(server.organization(), 'Sam');
  expect((await ann.ask('POST', '/chat/direct', { membershipIds: [stranger.membershipId] })).status).toBe(
    422,
  );
});

test('a channel is made, found, joined, left and put away', async () => {
  const { ann, ben, cleo } = team();
  const make = () =>
    ann.ask<Conversation>('POST', '/chat/channels', { name: 'Tea!', memberIds: [cleo.membershipId] });
  const { body: tea } = await make();
  // Its answer was lost, and it came again.
  expect((await make()).body.id).toBe(tea.id);
  // Ann and Cleo make two members. Ann manages the channel because she created it, but renaming
  // takes a permission that creating does not give.
  expect(tea).toMatchObject({
    name: 'tea',
    memberCount: 2,
    joined: true,
    can: { manage: true, rename: false },
  });
  // "Tea!" was stored as "tea", so the name is taken. Only Ann's own repeat got the channel back;
  // from Ben the same name is a conflict.
  expect((await ben.ask('POST', '/chat/channels', { name: 'tea' })).status).toBe(409);
  const path = `/chat/conversations/${tea.id}`;

  const listed = async (list: string) =>
    (await ben.ask<{ data: Conversation[] }>('GET', list)).body.data.map(({ name, joined }) => [
      name,
      joined,
    ]);
  expect(await listed('/chat/channels')).toEqual([['tea', false]]);
  await say(ann, tea.id, 'Tea is ready');
  await ben.ask('POST', `${path}/join`);
  // What was said before he joined does not wait for Ben: "Tea is ready" is already there, yet
  // unread is 0.
  expect([await channelsOf(ben), (await pageOf(ben, tea.id)).conversation.unread]).toEqual([['tea'], 0]);
  await ben.ask('POST', `${path}/leave`);
  expect(await channelsOf(ben)).toEqual([]);

  await ann.ask('PATCH', path, { archived: true });
  expect([await channelsOf(ann), await listed('/chat/channels')]).toEqual([[], []]);
  // Ben left before the channel was archived and still finds it, since this list needs the right
  // to read, not a place in the channel.
  expect(await listed('/chat/channels/archived')).toEqual([['tea', false]]);
});

test('a channel tells who came, and each person greets them once', async () => {
  const { ann, ben, cleo } = team();
  const tea = makeConversation([ann, ben], { name: 'tea' });
  await ann.ask('POST', `/chat/conversations/${tea}/members`, { membershipIds: [cleo.membershipId] });
  // The note comes first on the page because makeConversation left none for Ann and Ben; only
  // adding Cleo through the route wrote one.
  const joinedNote = async (who: Asking) => (await pageOf(who, tea)).messages[0];
  const note = await joinedNote(ben);
  expect(note).toMatchObject({
    kind: 'system',
    joined: {
      kind: 'channel',
      people: [{ name: 'Cleo' }],
      by: { name: 'Ann' },
      canSayHi: true,
      saidHi: false,
    },
  });
  // The note is a message with a place of its own, but the unread count passes over the kind
  // "system".
  expect((await pageOf(ben, tea)).conversation.unread).toBe(0);
  const sayHi = ({ ask }: Asking) => ask('POST', `/chat/messages/${note?.id}/say-hi`);
  await sayHi(ben);
  await sayHi(ben);
  // Cleo is among the people the note names, and nobody greets themselves.
  expect((await sayHi(cleo)).status).toBe(403);
  const { messages } = await pageOf(cleo, tea);
  // The note has no text of its own, hence the empty string. One greeting follows, although Ben
  // sent two.
  expect(messages.map(({ text }) => text)).toEqual(['', 'Welcome to the team, @Cleo!']);
  expect((await joinedNote(ben))?.joined).toMatchObject({ canSayHi: false, saidHi: true });
});

test('whoever is added from now on sees nothing older, until everyone on the team may', async () => {
  const { organizationId, ben, cleo } = team();
  const ada = server.join(organizationId, 'Ada', 'admin');
  // Join notes are off because they would show up as empty texts among "Old" and "New" below.
  const plans = makeConversation([ada], { name: 'plans', private: true, announceJoins: false });
  const gus = server.join(organizationId, 'Gus', 'guest');
  await say(ada, plans, 'Old');
  const add = (who: Asking, history?: string) =>
    ada.ask('POST', `/chat/conversations/${plans}/members`, { membershipIds: [who.membershipId], history });
  await Promise.all([add(ben), add(gus), add(cleo, 'all')]);
  await say(ada, plans, 'New');
  const seen = async () =>
    Promise.all(
      [ben, gus, cleo].map(async (who) => (await pageOf(who, plans)).messages.map(({ text }) => text)),
    );
  expect(await seen()).toEqual([['New'], ['New'], ['Old', 'New']]);
  await ada.ask('PATCH', `/chat/conversations/${plans}`, { private: false });
  // Opening the channel to the team gives Ben the past he was added without. Gus is a guest, so
  // for him it still begins with "New".
  expect(await seen()).toEqual([['Old', 'New'], ['New'], ['Old', 'New']]);
});

test('people choose how loud a conversation is, unless its level is set for everyone', async () => {
  const { ann } = team();
  const mute = async (id: string) =>
    (await ann.ask('PUT', `/chat/conversations/${id}/notify`, { notify: 'muted' })).status;
  const free = makeConversation([ann], { name: 'free' });
  expect(await mute(free)).toBe(204);
  expect((await pageOf(ann, free)).conversation.notify).toBe('muted');
  expect(await mute(makeConversation([ann], { name: 'set', notifyLevel: 'all', notifyLocked: true }))).toBe(
    403,
  );
});

test('who talked with somebody that has left can read on, not write', async () => {
  const { ann, ben } = team();
  const id = makeConversation([ann, ben], { kind: 'direct' });
  await say(ben, id, 'Goodbye');
  endMembership(ben.membershipId);
  const { conversation, messages } = await pageOf(ann, id);
  // Two people were in it and one has left, so 2 - 1 = 1 remains and posting is refused. Ben's
  // name now comes from formerNames, which also keeps this from looking like notes to oneself.
  expect(conversation).toMatchObject({
    title: 'Ben',
    self: false,
    formerNames: ['Ben'],
    can: { post: false },
  });
  expect(messages).toMatchObject([{ text: 'Goodbye', author: { name: 'Ben' } }]);
});

test('a channel’s manager sets how loud it is for everyone, and may lock it', async () => {
  const { ann, ben, cleo } = team();
  const id = makeConversation([ann, ben], { name: 'tea', createdById: ann.membershipId });
  const path = `/chat/conversations/${id}`;
  const setRule = (who: Asking, level: string | null, locked = false) =>
    who.ask('PUT', `${path}/notify-rule`, { level, locked });
  const mute = (who: Asking) => who.ask('PUT', `${path}/notify`, { notify: 'muted' });
  expect((await setRule(ben, 'all')).status).toBe(403);
  // Ben mutes before the rule exists, so that the lock is seen to override a choice already made;
  // Cleo joins after it and gets the same level.
  await mute(ben);
  await setRule(ann, 'mentions', true);
  await cleo.ask('POST', `${path}/join`);
  const mentionsOnly = { notify: 'mentions', rule: { level: 'mentions', locked: true } };
  expect((await pageOf(ben, id)).conversation).toMatchObject(mentionsOnly);
  expect((await pageOf(cleo, id)).conversation).toMatchObject(mentionsOnly);
  expect((await mute(ben)).status).toBe(403);
  // A lock without a level locks nothing: the rule reads as null, and Ben may mute again.
  await setRule(ann, null, true);
  expect((await pageOf(ben, id)).conversation.rule).toBeNull();
  expect((await mute(ben)).status).toBe(204);
});

test('whoever has an open channel on the screen hears what is said there, for as long as they do', async () => {
  const { ann, ben } = team();
  const tea = makeConversation([ann], { name: 'tea' });
  const hears = await ben.listen();
  // Ben never joins. Having asked for the page is enough to hear "Tea is ready".
  await pageOf(ben, tea);
  await say(ann, tea, 'Tea is ready');
  expect(await hears()).toMatchObject({ type: 'message', conversationId: tea });

  // A minute goes by without Ben asking for the page again, and that ends his hearing.
  passTime(60_000);
  await say(ann, tea, 'Tea is cold');
  // Something else that he hears, after what he no longer does.
  const direct = (await ann.ask<Conversation>('POST', '/chat/direct', { membershipIds: [ben.membershipId] }))
    .body;
  await say(ann, direct.id, 'Ben?');
  const next = await hears();
  // Had "Tea is cold" still reached him, it would have come before anything about the direct
  // conversation. An event without a conversationId passes as well.
  expect('conversationId' in next && next.conversationId).not.toBe(tea);
});
