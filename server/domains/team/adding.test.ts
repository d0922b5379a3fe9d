/*
 * Signs people in with a temporary password from start to finish, against a test server that also
 * plays the account service. The helper team() gives an owner with the requests she needs, and
 * signIn() walks through the login pages as a browser would and hands back a function for choosing
 * an own password. A password made by one is typed into the other, so the tests see both what the
 * team is told and what the person at the browser gets. The tests share one server, so each builds
 * an organization of its own and uses addresses that no other test here uses.
 */
import { expect, test } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { openBrowser } from '#server/domains/sign-in/public/testing.ts';
import type { MessagePage } from '#shared/records/chat.ts';
import type { AddedMember, TeamMembers, TemporaryPassword } from '#shared/records/team.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

const server = openTestServer();

/**
 * Every call makes a new organization with its own owner, so two teams can stand side by side in
 * one test.
 */
function team() {
  const organizationId = server.organization('Tea house');
  const ann = server.join(organizationId, 'Ann', 'owner');
  // The fields in more are spread last, so a test can replace any default, such as the password.
  const add = (email: string, more = {}) =>
    ann.ask<AddedMember>('POST', '/organization/members/direct', {
      displayName: 'Bea',
      email,
      role: 'staff',
      temporaryPassword: '',
      ...more,
    });
  // Read from the members list as the owner sees it. It is undefined once the person has signed
  // in, but also when the id is not in the list.
  const firstSignIn = async (id: string) =>
    (await ann.ask<TeamMembers>('GET', '/organization/members')).body.data.find((one) => one.id === id)
      ?.firstSignIn;
  const renew = (id: string) =>
    ann.ask<TemporaryPassword>('POST', `/organization/members/${id}/temporary-password`);
  return { organizationId, ann, add, firstSignIn, renew };
}

/** Types the password at the account service, as a browser does. Answers its page, or where it leads. */
async function signIn(email: string, password: string) {
  // A new browser for each call keeps the sign-ins apart: a page opened earlier can still be used
  // after somebody else has signed in.
  const browser = openBrowser(server);
  const { goesTo } = await browser.visit('/api/auth/login?returnTo=/app');
  // The login answers with an address that carries the state. It has to go back with both forms,
  // or the service could not tie them to this login. The base is there because URL cannot parse a
  // bare path.
  const state = new URL(goesTo, 'http://localhost').searchParams.get('state') ?? '';
  const answer = await browser.visit('/halvo-account/sign-in', { state, email, password });
  const choose = async (own: string) => {
    // The secret comes from the page that this sign-in got, not from a fresh one. That is why
    // choosing can be tried again after a refusal, and why a page from before a renewal can be
    // tested.
    const secret = /name="secret" value="([^"]+)"/.exec(answer.page)?.[1] ?? '';
    const chosen = await browser.visit('/halvo-account/own-password', { state, secret, password: own });
    // There is an address to follow when the new password was accepted. After a refusal the caller
    // finds the reason in the page.
    if (chosen.goesTo) await browser.visit(chosen.goesTo);
    return chosen;
  };
  return { ...answer, browser, choose };
}

test('a temporary password lets its person choose their own, and nobody in before', async () => {
  const { organizationId, ann, add, firstSignIn, renew } = team();
  const hello = makeConversation([ann], { name: 'hello' });
  await ann.ask('PATCH', '/varno-settings', { announceTeamJoinsIn: hello });
  // A password that the person adding makes up has to pass the rule too, and a refused one adds
  // nobody: the same address is accepted on the next line.
  expect((await add('bea@tea.example', { temporaryPassword: 'short' })).status).toBe(422);
  // The address is given in mixed case here and typed in small letters below, and both have to
  // mean the same account.
  const { member, temporaryPassword } = (await add('Bea@Tea.example')).body;
  expect(member).toMatchObject({ displayName: 'Bea', role: 'staff', firstSignIn: { expired: false } });
  const talk = async () =>
    (await ann.ask<MessagePage>('GET', `/chat/conversations/${hello}/messages`)).body.messages;
  // Being added is not yet announced. The channel stays empty until the person has really come in.
  expect(await talk()).toEqual([]);

  const first = await signIn('bea@tea.example', temporaryPassword);
  // The right temporary password leads nowhere by itself: there is no address to go on to and no
  // session token, just the page for choosing an own one.
  expect([first.goesTo, first.browser.token()]).toEqual(['', '']);
  // The temporary password cannot be kept as the person's own, and the failed try does not count
  // as a first sign-in.
  expect((await first.choose(temporaryPassword)).page).toContain('Choose another one.');
  expect(await firstSignIn(member.id)).toEqual({ expired: false });
  await first.choose('my own words');
  // Following the address after the choice ends the login, so the browser now has a session in the
  // organization that added her.
  expect((await first.browser.me()).organization).toMatchObject({ id: organizationId });
  expect(await firstSignIn(member.id)).toBeUndefined();
  expect(await talk()).toMatchObject([{ joined: { kind: 'team', people: [{ name: 'Bea' }], by: null } }]);
  // The choice replaced the temporary password, so it no longer opens anything.
  expect((await signIn('bea@tea.example', temporaryPassword)).page).toContain('is not right');
  // From now on the account is hers alone.
  expect((await renew(member.id)).status).toBe(409);
});

test('a temporary password ends after a week, and a new one ends the old one', async () => {
  const { add, firstSignIn, renew } = team();
  const { member, temporaryPassword } = (
    await add('cal@tea.example', { temporaryPassword: 'four cups of tea' })
  ).body;
  expect(temporaryPassword).toBe('four cups of tea');
  // Eight days is one more than the week that the password lasts.
  moveClock(8 * DAY_MS);
  expect((await signIn('cal@tea.example', temporaryPassword)).page).toContain('has expired');
  expect(await firstSignIn(member.id)).toEqual({ expired: true });
  // With the clock set back the same password is within its week again, so what ends it further
  // down is the renewal and not its age.
  moveClock(-8 * DAY_MS);
  // Somebody else has read it, and has not chosen one of their own yet.
  const thief = await signIn('cal@tea.example', temporaryPassword);
  const renewed = (await renew(member.id)).body.temporaryPassword;
  expect((await signIn('cal@tea.example', temporaryPassword)).page).toContain('is not right');
  // This page was opened with the old password while it still worked. Renewing has to end such
  // half-finished sign-ins as well, or whoever read the old password could still take the account.
  expect((await thief.choose('all mine now')).page).toContain('has changed since');
  expect((await signIn('cal@tea.example', renewed)).page).toContain('Choose your own password');
});

test('an Owner who has never signed in does not count as the other one', async () => {
  const { ann, add } = team();
  const { member, temporaryPassword } = (await add('eli@tea.example')).body;
  await ann.ask('PATCH', `/organization/members/${member.id}`, { role: 'owner' });
  const stepBack = async () =>
    (await ann.ask('PATCH', `/organization/members/${ann.membershipId}`, { role: 'staff' })).status;
  // Eli has the role already, but has never signed in. If Ann stepped back now, nobody who can get
  // in would be an owner.
  expect(await stepBack()).toBe(409);
  await (await signIn('eli@tea.example', temporaryPassword)).choose('my own words');
  // The same request goes through once Eli has chosen a password, so the first sign-in is all that
  // was missing.
  expect(await stepBack()).toBe(204);
});

test('nobody gets a password for an account that is somebody’s, or in another organization', async () => {
  const [ours, theirs] = [team(), team()];
  const known = server.join(server.organization(), 'Kim');
  // Test people have their user id as the first part of their address. Kim has an account in
  // another organization, so no password may be made for it.
  expect((await ours.add(`${known.userId}@test.example`)).status).toBe(409);
  const { member, temporaryPassword } = (await ours.add('dee@tea.example')).body;
  expect((await ours.add('dee@tea.example')).status).toBe(409);
  expect((await theirs.add('dee@tea.example')).status).toBe(409);
  // The two refused attempts in between have not touched the password that was given first.
  expect((await signIn('dee@tea.example', temporaryPassword)).page).toContain('Choose your own password');
  // Added by mistake, and then by the right one.
  await ours.ann.ask('DELETE', `/organization/members/${member.id}`);
  // Nobody has signed in to the account and it is in no organization any more, so another one may
  // add it.
  expect((await theirs.add('dee@tea.example')).status).toBe(200);
});
