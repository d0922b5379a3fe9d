/*
 * Checks what ending a membership does to the person who leaves and to those who stay. Both tests
 * begin with a new organization of two, call endMembership directly, and then look through routes
 * and live streams as the people concerned. The first follows the one who leaves and is still in a
 * second organization; the second follows a colleague who shared a channel, a mailbox and a ticket
 * with them.
 */
import { expect, test } from 'vitest';
import { openTestServer } from '#server/core/testing.ts';
import { makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { MessagePage } from '#shared/records/chat.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { Me, OrganizationUnread } from '#shared/records/me.ts';
import type { Person } from '#shared/records/people.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { endMembership } from './public/end-membership.ts';

const server = openTestServer();

function team() {
  const organizationId = server.organization('Home');
  return { organizationId, ann: server.join(organizationId, 'Ann'), ben: server.join(organizationId, 'Ben') };
}

test('whoever leaves reaches nothing there any more, and keeps their other organization', async () => {
  const { organizationId, ben } = team();
  const elsewhere = server.organization('Elsewhere');
  // The user id makes this a second membership of the same person; without it there would be
  // nothing to show that the two are kept apart.
  const benElsewhere = server.join(elsewhere, 'Ben', 'staff', ben.userId);
  // Both streams have to be open before the membership ends: one must break off, the other must
  // live on.
  const [next, nextElsewhere] = [await ben.listen(), await benElsewhere.listen()];

  expect(endMembership(ben.membershipId)).toBe(true);
  // Ending it again is no error; it answers false because nothing was left to end.
  expect(endMembership(ben.membershipId)).toBe(false);
  await expect(next()).rejects.toThrow('has ended');
  // The session itself goes on. Routes that need a membership refuse with 403, while /me below,
  // which needs only the account, still answers.
  expect((await ben.ask('GET', '/tickets')).status).toBe(403);
  expect((await ben.ask('GET', '/events')).status).toBe(403);
  expect((await ben.ask('POST', '/me/active-organization', { organizationId })).status).toBe(404);
  const me = (await ben.ask<Me>('GET', '/me')).body;
  // No organization is active now: the session is not moved to the remaining one by itself, though
  // the list offers it.
  expect([me.organization, me.organizations.map(({ name }) => name)]).toEqual([null, ['Elsewhere']]);
  const unread = (await ben.ask<{ data: OrganizationUnread[] }>('GET', '/me/unread')).body.data;
  expect(unread.map((one) => one.organizationId)).toEqual([elsewhere]);

  // Sent only after the end, so its arrival proves that the other membership's stream was left
  // open.
  await say(benElsewhere, makeConversation([benElsewhere]), 'Still here');
  expect(await nextElsewhere()).toMatchObject({ type: 'message' });
});

test('colleagues find nobody who has left, and still read who wrote what', async () => {
  const { organizationId, ann, ben } = team();
  const channel = makeConversation([ann, ben], { name: 'tea' });
  await say(ben, channel, 'Goodbye');
  const mailboxId = makeMailbox(organizationId, [ann, ben]);
  const ticket = `/tickets/${makeTicket(organizationId, { mailboxId })}`;
  await ann.ask('PATCH', ticket, { assigneeMembershipId: ben.membershipId });
  // Listening starts after the ticket was assigned, so the events of the preparations are not
  // among those read below.
  const hears = await ann.listen();
  endMembership(ben.membershipId);

  // Each call gives the next event, so the order counts too: ticket, conversation, people.
  expect(await hears()).toMatchObject({ type: 'ticket' });
  expect(await hears()).toEqual({ type: 'conversation', conversationId: channel });
  expect(await hears()).toEqual({ type: 'people' });
  const people = (await ann.ask<{ data: Person[] }>('GET', '/people')).body.data;
  expect(people.map(({ name }) => name)).toEqual(['Ann']);
  const [mailbox] = (await ann.ask<{ data: Mailbox[] }>('GET', '/mailboxes')).body.data;
  expect(mailbox?.people).toEqual([ann.membershipId]);
  const page = (await ann.ask<MessagePage>('GET', `/chat/conversations/${channel}/messages`)).body;
  expect(page.conversation).toMatchObject({
    memberCount: 1,
    members: [{ name: 'Ann' }],
    can: { post: true },
  });
  // The author's name stays with the message although the list of members above no longer has it.
  expect(page.messages).toMatchObject([{ text: 'Goodbye', author: { name: 'Ben' } }]);
  // It waits for somebody to take it over, where everyone sees it.
  expect((await ann.ask<Ticket>('GET', ticket)).body.assignee).toBeNull();

  // Somebody who has left can be brought back in by none of these ways: as a partner in a direct
  // conversation, as a member of a channel, or as a ticket's assignee.
  const withBen = { membershipIds: [ben.membershipId] };
  const refused = await Promise.all([
    ann.ask('POST', '/chat/direct', withBen),
    ann.ask('POST', `/chat/conversations/${channel}/members`, withBen),
    ann.ask('PATCH', `/tickets/${makeTicket(organizationId)}`, { assigneeMembershipId: ben.membershipId }),
  ]);
  expect(refused.map(({ status }) => status)).toEqual([422, 422, 422]);
  // A mention is treated more mildly than those: the message is sent, and only the mention is
  // dropped.
  const greeting = await say(ann, channel, '@Ben hello', { mentions: [ben.membershipId] });
  expect(greeting.body).toMatchObject({ mentions: [] });
});
