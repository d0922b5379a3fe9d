/*
 * Checks what a guest may see and how long an invitation lasts, by going the way a real newcomer
 * goes: making an account, signing in, opening the link from the mail. The tests share one server
 * and one clock, so a test that moves the clock has to move it back. What is hidden from a guest
 * depends on when messages were said and when the invitation was sent, which makes the order of
 * the steps in each test matter.
 */
import { expect, test } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import type { ChatSidebar, MessagePage } from '#shared/records/chat.ts';
import type { GuestInvitation, Guests, InvitationPreview } from '#shared/records/guests.ts';
import type { Me } from '#shared/records/me.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { linksTo } from '../testing.ts';

const server = openTestServer();

/** Somebody makes an account with a password, and signs in with it. */
async function newcomer(email: string, password = 'tea at four') {
  // The form goes out in URL encoding, as a browser would send it, with the cookie passed by hand
  // because nothing here keeps cookies between requests.
  const visit = async (path: string, form: Record<string, string>, cookie = '') =>
    server.fetch(path, { method: 'POST', body: new URLSearchParams(form).toString(), headers: { cookie } });
  const login = await server.fetch('/api/auth/login?returnTo=/invite');
  // Only the part before the first semicolon is kept. The attributes after it are not sent back in
  // a request.
  const [cookie = ''] = login.headers.getSetCookie().map((line) => line.split(';')[0] ?? '');
  // The sign-in redirects with a state in its address. The form has to bring the same one, or the
  // account could not be tied to this sign-in.
  const state =
    new URL(login.headers.get('location') ?? '', 'http://localhost').searchParams.get('state') ?? '';
  const made = await visit('/halvo-account/new', { state, name: 'Gus', email, password });
  // The way back needs the cookie from the start of the sign-in. Its answer sets the session
  // cookie.
  const back = await server.fetch(made.headers.get('location') ?? '', { headers: { cookie } });
  // If no account was made there is no session cookie, and the token is empty. The test can still
  // read the page that was returned.
  const token = /varno_session=([^;]+)/.exec(back.headers.getSetCookie().join())?.[1] ?? '';
  return { page: await made.text(), ask: server.asking(token) };
}

function team() {
  const organizationId = server.organization('Tea house');
  const [ann, ben] = [server.join(organizationId, 'Ann', 'owner'), server.join(organizationId, 'Ben')];
  const tea = makeConversation([ann, ben], { name: 'tea' });
  // A channel to which the guest is never invited. It has to stay out of the sidebar below.
  makeConversation([ann, ben], { name: 'secret' });
  const invite = (email: string, more = {}) =>
    ann.ask<GuestInvitation>('POST', '/guests/invitations', { email, channelIds: [tea], ...more });
  return { ann, ben, tea, invite };
}

test('a guest sees what was said since the invitation, and nothing else', async () => {
  const { ann, ben, tea, invite } = team();
  const { body: before } = await say(ann, tea, 'Before');
  // The second member joined without the role of owner. The body is empty too, yet the answer is
  // 403 and not a complaint about missing fields.
  expect((await ben.ask('POST', '/guests/invitations', {})).status).toBe(403);
  expect((await invite('Gus@Mail.example')).body.email).toBe('gus@mail.example');
  // Said after the invitation and before the guest joins, so he may read it. It quotes a message
  // from before, which he may not.
  await say(ben, tea, 'Between', { quoteId: before.id });

  const [token = ''] = await linksTo('gus@mail.example');
  const preview = await server.fetch(`/api/v1/organizations/invitations/preview?token=${token}`);
  expect((await preview.json()) as InvitationPreview).toMatchObject({
    organizationName: 'Tea house',
    emailHint: 'gus@mail.example',
    state: 'open',
  });
  const eve = await newcomer('eve@mail.example');
  expect((await eve.ask('POST', '/organizations/invitations/accept', { token })).status).toBe(403);
  // The capitals differ from the invited address, and accepting has to work all the same.
  const gus = await newcomer('GUS@mail.example');
  const accept = () => gus.ask('POST', '/organizations/invitations/accept', { token });
  expect((await accept()).status).toBe(204);
  // The answer may have been lost.
  expect((await accept()).status).toBe(204);

  expect((await gus.ask<Me>('GET', '/me')).body.varnoGuest).toBe(true);
  const side = (await gus.ask<ChatSidebar>('GET', '/chat/sidebar')).body;
  // One channel and one unread message: "Between" counts, while the system message shown below it
  // does not.
  expect(side.channels.map(({ title, unread }) => [title, unread])).toEqual([['tea', 1]]);
  const { messages } = (await gus.ask<MessagePage>('GET', `/chat/conversations/${tea}/messages`)).body;
  expect(messages.map(({ text, kind }) => (kind === 'text' ? text : kind))).toEqual(['Between', 'system']);
  // The quote is left out, as it would show the text of a message from before the invitation.
  expect(messages[0]?.quote).toBeNull();
  const { guests, invitations } = (await ann.ask<Guests>('GET', '/guests')).body;
  expect(guests).toMatchObject([{ name: 'Gus', channels: [{ name: 'tea' }] }]);
  expect(invitations).toEqual([]);

  // Who comes back starts anew.
  endMembership(guests[0]?.membershipId ?? '');
  await invite('gus@mail.example');
  const next = (await linksTo('gus@mail.example')).at(-1) ?? '';
  await gus.ask('POST', '/organizations/invitations/accept', { token: next });
  const again = (await gus.ask<MessagePage>('GET', `/chat/conversations/${tea}/messages`)).body;
  // The new invitation was sent after "Between" was said, so the message he could read during his
  // first stay is hidden now.
  expect(again.messages.map(({ text }) => text)).not.toContain('Between');

  // An invitation to the whole past counts for somebody who is there already.
  await invite('gus@mail.example', { history: 'all' });
  const whole = (await linksTo('gus@mail.example')).at(-1) ?? '';
  await gus.ask('POST', '/organizations/invitations/accept', { token: whole });
  const all = (await gus.ask<MessagePage>('GET', `/chat/conversations/${tea}/messages`)).body;
  // The guest is in the channel already and accepts a second invitation. It has to widen what he
  // sees, back to the very first message.
  expect(all.messages.map(({ text }) => text)).toContain('Before');
});

test('an invitation is sent again with a new link, is over after two weeks, and can be cancelled', async () => {
  const { ann, invite } = team();
  const email = 'ivy@mail.example';
  const { id } = (await invite(email)).body;
  // Inviting the same address again keeps the invitation and its id, and only the link is new.
  expect((await invite(email)).body.id).toBe(id);
  await ann.ask('POST', `/guests/invitations/${id}/resend`);
  const links = await linksTo(email);
  const state = async (token = '') => {
    const answer = await server.fetch(`/api/v1/organizations/invitations/preview?token=${token}`);
    return answer.ok ? ((await answer.json()) as InvitationPreview).state : answer.status;
  };
  // Three mails went out: the first invitation, the repeated one and the resend. Each new link
  // ends the one before it, so only the third is open.
  expect(await Promise.all(links.map(state))).toEqual([404, 404, 'open']);
  // Fifteen days are one more than the two weeks an invitation lasts. An expired link still has a
  // preview that says so, while a cancelled one is not found.
  moveClock(15 * DAY_MS);
  expect(await state(links.at(-1))).toBe('expired');
  await ann.ask('DELETE', `/organization/invitations/${id}`);
  expect(await state(links.at(-1))).toBe(404);
  // The clock is moved by the same amount the other way, so that later tests run at the usual
  // time.
  moveClock(-15 * DAY_MS);
});

test('an address belongs to whoever is in a team with it', async () => {
  const { invite } = team();
  // Two accounts are made with one address and different passwords, before either has joined a
  // team with it.
  const squatter = await newcomer('kim@mail.example', 'not the right one');
  const kim = await newcomer('kim@mail.example');
  // The later account took over the address, and the session of the earlier one ended.
  expect((await squatter.ask('GET', '/me')).status).toBe(401);
  await invite('kim@mail.example');
  const [token] = await linksTo('kim@mail.example');
  // Joining by the link that was mailed to the address proves that it belongs to this account.
  expect((await kim.ask('POST', '/organizations/invitations/accept', { token })).status).toBe(204);
  // From now on the address cannot be taken over: the same form that worked before returns a page
  // with a message, and the session of the member stays valid.
  expect((await newcomer('kim@mail.example')).page).toContain('There is an account with this address.');
  expect((await kim.ask('GET', '/me')).status).toBe(200);
});
