/*
 * Checks how colleagues are invited, from the request through the e-mailed link to the membership,
 * and how this mixes with guest invitations to the same address. The tests speak to one shared
 * server over its routes, and read the links from the mails that were sent. Each test makes its
 * own organization, so members and channels do not mix. The order of invitations matters
 * throughout: a newer link replaces an older one of the same kind, and joining the team ends what
 * was still open for a guest.
 */
import { expect, test } from 'vitest';
import { run, sql, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeConversation, say } from '#server/domains/chat/public/testing.ts';
import type { MessagePage } from '#shared/records/chat.ts';
import type { Guests, InvitationPreview } from '#shared/records/guests.ts';
import type { Me } from '#shared/records/me.ts';
import type { TeamInvitations, TeamInvited } from '#shared/records/team.ts';
import { linksTo } from '../testing.ts';

const server = openTestServer();

function team() {
  const organizationId = server.organization('Tea house');
  const ann = server.join(organizationId, 'Ann', 'owner');
  // The role defaults to staff, and the answer is returned whole, so that tests can look at its
  // status as well as its body.
  const invite = (email: string, role = 'staff') =>
    ann.ask<TeamInvited>('POST', '/team/seats/invite', { email, role });
  return { organizationId, ann, invite };
}

/** Somebody with a team of their own, whose address is known. */
function stranger(name: string) {
  // The home organization matters: it shows whether accepting moves the session, and it is what
  // remains after a removal.
  const person = server.join(server.organization('Elsewhere'), name);
  // A missing token becomes an empty one, so that a link taken from a list can be passed on
  // without a check.
  const accept = (token = '') => person.ask('POST', '/organizations/invitations/accept', { token });
  const me = async () => (await person.ask<Me>('GET', '/me')).body;
  return { ...person, email: `${person.userId}@test.example`, accept, me };
}

// Covers the whole path with two invitations to one address, of which the second changes the role
// from staff to manager.
test('whoever is invited joins with the newest link, works there at once, and is announced', async () => {
  const { ann, invite } = team();
  const hello = makeConversation([ann], { name: 'hello' });
  await ann.ask('PATCH', '/varno-settings', { announceTeamJoinsIn: hello });
  const bea = stranger('Bea');
  expect((await invite(bea.email)).body).toEqual({ invitation: { email: bea.email } });
  // The note comes only from the branch that found a waiting invitation, so it shows that the
  // second request did not start a new one.
  expect((await invite(bea.email, 'manager')).body.note).toContain('was invited already');
  const waiting = async () =>
    (await ann.ask<TeamInvitations>('GET', '/organization/invitations')).body.data.map(({ role }) => role);
  expect(await waiting()).toEqual(['manager']);

  // The links come in the order of the mails, the oldest first.
  const [old, link] = await linksTo(bea.email);
  // The second invitation put a new token in place of this one, so the old link is not found at
  // all, rather than being refused as used.
  expect((await bea.accept(old)).status).toBe(404);
  const preview = await server.fetch(`/api/v1/organizations/invitations/preview?token=${link}`);
  expect((await preview.json()) as InvitationPreview).toMatchObject({ role: 'manager', state: 'open' });
  // The link is still open, but the address of this account is not the invited one.
  expect((await stranger('Eve').accept(link)).status).toBe(403);
  await bea.accept(link);
  // The second time must change nothing: the checks below still find one announcement and the same
  // role.
  await bea.accept(link);
  expect(await bea.me()).toMatchObject({
    organization: { name: 'Tea house' },
    membership: { role: 'manager' },
  });
  expect(await waiting()).toEqual([]);
  const { messages } = (await ann.ask<MessagePage>('GET', `/chat/conversations/${hello}/messages`)).body;
  expect(messages).toMatchObject([{ joined: { kind: 'team', people: [{ name: 'Bea' }] } }]);
  // Somebody on the team cannot be invited again, in contrast to a guest, who can.
  expect((await invite(bea.email)).status).toBe(409);
});

test('an invitation that comes twice at once is one, of a guest, too', async () => {
  const { ann, invite } = team();
  const channelIds = [makeConversation([ann], { name: 'tea' })];
  const inviteGuest = () => ann.ask('POST', '/guests/invitations', { email: 'gus@mail.example', channelIds });
  // Both requests of a pair may find no earlier invitation before either has stored one. All four
  // still succeed, and one row of each kind has to remain.
  const answers = await Promise.all([
    invite('ivy@mail.example'),
    invite('ivy@mail.example'),
    inviteGuest(),
    inviteGuest(),
  ]);
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 200, 200]);
  expect((await ann.ask<TeamInvitations>('GET', '/organization/invitations')).body.data).toHaveLength(1);
  expect((await ann.ask<Guests>('GET', '/guests')).body.invitations).toHaveLength(1);
});

test('nobody is announced where the whole team cannot read any more', async () => {
  const { ann, invite } = team();
  const hello = makeConversation([ann], { name: 'hello' });
  await ann.ask('PATCH', '/varno-settings', { announceTeamJoinsIn: hello });
  // The channel was open to the team when it was chosen for announcements, and becomes private
  // only afterwards. The setting itself still names it.
  write(() => run(sql`update conversations set private = 1 where id = ${hello}`));
  const bea = stranger('Bea');
  await invite(bea.email);
  await bea.accept((await linksTo(bea.email)).at(-1));
  const { messages } = (await ann.ask<MessagePage>('GET', `/chat/conversations/${hello}/messages`)).body;
  expect(messages).toEqual([]);
});

test('a guest who is invited to the team becomes a colleague, and a colleague no guest', async () => {
  const { organizationId, ann, invite } = team();
  const tea = makeConversation([ann], { name: 'tea' });
  const other = makeConversation([ann], { name: 'other' });
  const gus = stranger('Gus');
  const asGuest = { email: gus.email, channelIds: [tea] };
  await ann.ask('POST', '/guests/invitations', asGuest);
  // This is said after the first invitation but before the second. As the guest joins with the
  // second link, the message has to stay hidden from him.
  await say(ann, tea, 'Before Gus came');
  await ann.ask('POST', '/guests/invitations', { ...asGuest, channelIds: [tea, other] });
  await gus.accept((await linksTo(gus.email)).at(-1));
  expect(await gus.me()).toMatchObject({ varnoGuest: true });
  const readsAll = async () =>
    (await gus.ask<MessagePage>('GET', `/chat/conversations/${tea}/messages`)).body.messages.some(
      ({ text }) => text === 'Before Gus came',
    );
  expect(await readsAll()).toBe(false);
  // Sent before he joined the team, and opened later.
  await ann.ask('POST', '/guests/invitations', { ...asGuest, history: 'all' });
  // This link is kept for the end of the test. It offers the whole past, but only to a guest.
  const later = (await linksTo(gus.email)).at(-1);

  await invite(gus.email);
  await gus.accept((await linksTo(gus.email)).at(-1));
  const colleague = {
    varnoGuest: false,
    membership: { role: 'staff' },
    organization: { id: organizationId },
  };
  // The same person is now a colleague: tickets open to him, and the message that was hidden from
  // the guest can be read.
  expect(await gus.me()).toMatchObject(colleague);
  expect((await gus.ask('GET', '/tickets')).status).toBe(200);
  expect(await readsAll()).toBe(true);
  // The older guest link must not turn the colleague back into a guest. Only the outcome is
  // checked, not the status of the answer.
  await gus.accept(later);
  expect(await gus.me()).toMatchObject(colleague);
});

test('whoever is removed does not come back by an older link', async () => {
  const { ann, invite } = team();
  const gus = stranger('Gus');
  const tea = makeConversation([ann], { name: 'tea' });
  await ann.ask('POST', '/guests/invitations', { email: gus.email, channelIds: [tea] });
  await invite(gus.email);
  // One mail went out for each invitation, the one for the guest first. Both links are still
  // unused here.
  const [asGuest, asColleague] = await linksTo(gus.email);
  await gus.accept(asColleague);
  await ann.ask('DELETE', `/organization/members/${(await gus.me()).membership?.id}`);
  // Accepting the colleague's link withdrew the guest invitation, so it is gone and gives no way
  // back after the removal.
  expect((await gus.accept(asGuest)).status).toBe(404);
  // The used link is tried as well. What counts is the list of organizations, in which only the
  // person's own may remain.
  await gus.accept(asColleague);
  expect((await gus.me()).organizations.map(({ name }) => name)).toEqual(['Elsewhere']);
});
