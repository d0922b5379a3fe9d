/*
 * Checks over HTTP how people arrange their own chat: the groups of their channels, and the people
 * they have at hand. The tests share a server, but each makes an organization of its own, so its
 * members and their order are known exactly. Within a test each step builds on what the ones
 * before it left, so steps cannot be moved or dropped alone.
 */
import { expect, test } from 'vitest';
import { openTestServer } from '#server/core/testing.ts';
import type { ChannelGroup, ChatSidebar, SpeedDialPerson } from '#shared/records/chat.ts';
import { makeConversation, say } from '../public/testing.ts';

const server = openTestServer();

test('channels are kept in groups of one’s own, each in one of them', async () => {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const [tea, vans, plans] = ['tea', 'vans', 'plans'].map((name) => makeConversation([ann], { name }));
  // Only Ben can read this one. Ann names it all the same further down, and it has to be left out
  // of her group without an error.
  const secret = makeConversation([ben], { name: 'secret', private: true });
  // Puts each group in one line, its name followed by its channels, so that the order of both is
  // compared.
  const groups = async () =>
    ((await ann.ask<ChatSidebar>('GET', '/chat/sidebar')).body.groups ?? []).map(
      ({ name, conversationIds }) => [name, ...conversationIds],
    );
  const make = async (name: string, ...conversationIds: (string | undefined)[]) =>
    (await ann.ask<ChannelGroup>('POST', '/chat/groups', { name, conversationIds })).body;

  // The spaces around the name are to be trimmed, and the secret channel dropped. Only then is the
  // next request, without either, recognized as the same group.
  const daily = await make(' Daily ', tea, secret, vans);
  expect((await make('Daily', tea, vans)).id).toBe(daily.id);
  // Takes vans out of Daily, because a channel is in one group of a person at most.
  const clients = await make('Clients', vans, plans);
  expect(await groups()).toEqual([
    ['Daily', tea],
    ['Clients', vans, plans],
  ]);

  // Renames and moves in one request.
  await ann.ask('PATCH', `/chat/groups/${clients.id}`, { move: 'up', name: 'Customers' });
  // Plans leaves the other group, and the new order of the two is kept as sent.
  await ann.ask('PUT', `/chat/groups/${daily.id}/channels`, { conversationIds: [plans, tea] });
  expect(await groups()).toEqual([
    ['Customers', vans],
    ['Daily', plans, tea],
  ]);
  // The group is at the top already, so this has to change nothing and not fail.
  await ann.ask('PATCH', `/chat/groups/${clients.id}`, { move: 'up' });
  // The channels of the deleted group do not move over to the one that remains.
  await ann.ask('DELETE', `/chat/groups/${daily.id}`);
  expect(await groups()).toEqual([['Customers', vans]]);
  // Ben is in the same organization and sees none of Ann's groups.
  expect((await ben.ask<ChatSidebar>('GET', '/chat/sidebar')).body.groups).toEqual([]);
});

test('people are at hand: those one pinned, then those one talked to last', async () => {
  const organizationId = server.organization();
  const [ann, ben, cleo] = ['Ann', 'Ben', 'Cleo'].map((name) => server.join(organizationId, name));
  // The names come from a list, so their types allow undefined. This narrows them for the rest of
  // the test.
  if (!ann || !ben || !cleo) return;
  const others = ['Dan', 'Eve', 'Fay', 'Gil', 'Hal'].map((name) => server.join(organizationId, name));
  // By name this guest would be the first suggestion after Cleo. She must be missing, since nobody
  // has talked to her or pinned her.
  server.join(organizationId, 'Ada', 'guest');
  const talk = makeConversation([ann, cleo], { kind: 'direct' });
  await say(cleo, talk, 'Tea?');
  // A star marks those who are pinned, so one list of names shows both order and state.
  const dial = async () =>
    (await ann.ask<{ data: SpeedDialPerson[] }>('GET', '/chat/speed-dial')).body.data.map(
      ({ name, pinned }) => (pinned ? `*${name}` : name),
    );
  const pin = ({ membershipId }: typeof ann) => ann.ask('PUT', `/chat/speed-dial/${membershipId}`);

  // There are six places. Cleo leads because of the talk, the others follow by name, and Hal as
  // the seventh is left out.
  expect(await dial()).toEqual(['Cleo', 'Ben', 'Dan', 'Eve', 'Fay', 'Gil']);
  // They stand in the order in which they were pinned.
  for (const other of [...others.toReversed(), cleo]) expect((await pin(other)).status).toBe(200);
  // All six places are pinned now, so there is no room for a suggestion and Ben is gone.
  expect(await dial()).toEqual(['*Hal', '*Gil', '*Fay', '*Eve', '*Dan', '*Cleo']);
  // A seventh person is refused, but to pin Cleo again is fine, as she takes no further place.
  expect([(await pin(ben)).status, (await pin(cleo)).status]).toEqual([409, 200]);
  // Frees one place, which Ben can then have.
  await ann.ask('DELETE', `/chat/speed-dial/${cleo.membershipId}`);
  expect((await pin(ben)).status).toBe(200);
});
