/*
 * Checks who may do what in each sort of conversation, by really trying it over the routes. Every
 * case tries the same six actions as one person in one place and compares those that succeeded
 * with a list of words. Then it compares the same list with the rights that the page of messages
 * reports, so that the two cannot drift apart. The conversations and people are made once and
 * shared by all cases, so messages and changes of earlier cases stay.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { Conversation, MessagePage } from '#shared/records/chat.ts';
import { makeConversation } from './public/testing.ts';

const server = openTestServer();
const organizationId = server.organization();
const people = {
  staff: server.join(organizationId, 'Ann'),
  maker: server.join(organizationId, 'Max'),
  'read only': server.join(organizationId, 'Ben', 'read_only'),
  guest: server.join(organizationId, 'Gus', 'guest'),
  outside: server.join(organizationId, 'Cleo'),
  'admin outside': server.join(organizationId, 'Ada', 'admin'),
  stranger: server.join(server.organization(), 'Olga', 'owner'),
};
/**
 * Whoever is not in `inside` stays out of the conversations made with it, which is what the
 * "outside" cases rest on.
 */
const { staff, maker, guest } = people;
const inside = [staff, maker, people['read only'], guest];
const made = { createdById: maker.membershipId };

async function discussionOf(ticketId: string): Promise<string> {
  return (await staff.ask<Conversation>('GET', `/tickets/${ticketId}/discussion`)).body.id;
}
/**
 * The keys name the cases below, and those of the channels are also their names.
 */
const places = {
  open: makeConversation(inside, { name: 'open', ...made }),
  private: makeConversation(inside, { name: 'private', private: true, ...made }),
  archived: makeConversation(inside, { name: 'archived', archived: true, ...made }),
  'handed over': makeConversation([staff], { kind: 'group' }, { handedOver: true }),
  group: makeConversation(inside, { kind: 'group' }),
  direct: makeConversation([staff, guest], { kind: 'direct' }),
  discussion: await discussionOf(makeTicket(organizationId)),
  'hidden discussion': await discussionOf(
    makeTicket(organizationId, { mailboxId: makeMailbox(organizationId, [staff]) }),
  ),
};

// The words stand in the order of `tries`, because they are compared as one string. An empty
// string means that even reading is refused.
test.each<[keyof typeof places, keyof typeof people, string]>([
  ['open', 'staff', 'read post add'],
  ['open', 'maker', 'read post add manage remove'],
  ['open', 'read only', 'read post add'],
  ['open', 'guest', 'read post'],
  ['open', 'outside', 'read'],
  ['open', 'admin outside', 'read manage remove rename'],
  ['open', 'stranger', ''],
  ['private', 'staff', 'read post add'],
  ['private', 'guest', 'read post'],
  ['private', 'outside', ''],
  ['private', 'admin outside', ''],
  ['archived', 'staff', 'read'],
  ['archived', 'maker', 'read manage remove'],
  ['archived', 'outside', 'read'],
  ['handed over', 'staff', 'read'],
  ['group', 'staff', 'read post add'],
  ['group', 'admin outside', ''],
  ['direct', 'guest', 'read post'],
  ['direct', 'outside', ''],
  ['discussion', 'outside', 'read post'],
  ['discussion', 'read only', 'read'],
  ['discussion', 'guest', ''],
  ['hidden discussion', 'staff', 'read post'],
  ['hidden discussion', 'admin outside', ''],
])('%s: %s may %s', async (place, who, rights) => {
  const { ask } = people[who];
  const path = `/chat/conversations/${places[place]}`;
  // Each case brings a new person, so that nobody added by an earlier case is in the way.
  const newcomer = server.join(organizationId, 'New');
  // The awaits run one after the other, from top to bottom. Reading comes first, so its page shows
  // the rights before the case changes anything, and adding comes before removing. Renaming gives
  // a channel the name it has already, which leaves it the same for later cases.
  const tries = {
    read: await ask<MessagePage>('GET', `${path}/messages`),
    post: await ask('POST', `${path}/messages`, { text: 'Hello', clientKey: randomUUID() }),
    add: await ask('POST', `${path}/members`, { membershipIds: [newcomer.membershipId] }),
    manage: await ask('PATCH', path, { description: 'Tea' }),
    remove: await ask('DELETE', `${path}/members/${newcomer.membershipId}`),
    rename: await ask('PATCH', path, { name: place }),
  };
  const allowed = Object.entries(tries).filter(([, { status }]) => status < 300);
  expect(allowed.map(([what]) => what).join(' ')).toBe(rights);
  // A conversation that one may not read answers 404, as if it did not exist.
  expect(tries.read.status).toBe(rights ? 200 : 404);
  if (!rights) return;

  // Pages show what the server allows.
  const { can, joined } = tries.read.body.conversation;
  // Renamed to the words of the table, so that both lists can be compared.
  const { addMembers: add, manage, removeMembers: remove, rename } = can;
  // `can.post` alone is not enough here: it counts only together with `joined`.
  const told = { post: can.post && joined, add, manage, remove, rename };
  // `read` heads every list that is not empty and has no flag of its own, so it is cut off: "read
  // post add" leaves post and add.
  expect(Object.entries(told).flatMap(([what, may]) => (may ? what : []))).toEqual(
    rights.split(' ').slice(1),
  );
});
