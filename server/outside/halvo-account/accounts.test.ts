/*
 * Plays people and their browsers against one test server, to pin down who gets into an account:
 * with a password, a mailed code or link, an invitation or a desktop app. The helpers at the top
 * post the forms and read codes and keys from the newest mail to an address, so a mail has to be
 * asked for before it is read. Server, settings and counts of tries are shared by the tests: fresh
 * addresses and networks keep the counts apart, and a hook puts the settings back. Many expected
 * numbers follow from the limits in guessing.ts and change with them.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { appEmailsTo } from '#server/domains/mail/public/testing.ts';
import { openBrowser, type TestBrowser } from '#server/domains/sign-in/public/testing.ts';
import type { AddedMember } from '#shared/records/team.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';

const server = openTestServer();
/**
 * Read before any hook runs. forOthers writes into the shared settings object, so these copies are
 * what afterEach can put back.
 */
const { url, proxies } = settings;
/** A server for others, whose proxy tells where they are. */
const forOthers = () => Object.assign(settings, { url: 'https://varno.example', proxies: ['127.0.0.1'] });
beforeEach(forOthers);
afterEach(() => Object.assign(settings, { url, proxies }));

/** Each test's own: what went wrong in one counts in none of the others. */
const newAddress = (name: string) => `${name}-${randomUUID().slice(0, 8)}@mail.example`;
let networks = 0;
const newNetwork = () => `198.51.${Math.floor((networks += 1) / 250)}.${networks % 250}`;
/**
 * Without an argument each browser comes from a network of its own, so the limit per network stays
 * out of the way. Tests about that limit pass the network in.
 */
const browse = (network = newNetwork()) => openBrowser(server, { 'x-forwarded-for': network });

/**
 * Relies on the name standing right before the value in the markup.
 */
const secretIn = (page: string) => /name="secret" value="([^"]+)"/.exec(page)?.[1] ?? '';

/**
 * Login answers with a redirect, and the account forms have to carry the state found in it. The
 * localhost base only lets a relative address be parsed.
 */
async function begin(browser: TestBrowser, path = '/api/auth/login?returnTo=/app') {
  const { goesTo } = await browser.visit(path);
  return new URL(goesTo, 'http://localhost').searchParams.get('state') ?? '';
}

/**
 * Follows the redirect, since the browser is not in before that, but returns the page of the form
 * itself: that is where a refusal can be read.
 */
async function signIn(browser: TestBrowser, email: string, password: string) {
  const state = await begin(browser);
  const answer = await browser.visit('/halvo-account/sign-in', { state, email, password });
  if (answer.goesTo) await browser.visit(answer.goesTo);
  return answer.page;
}

const newest = async (email: string) => (await appEmailsTo(email)).at(-1) ?? { subject: '', text: '' };
/**
 * The code has to fill a line of its own, which is why the pattern is anchored and has the m flag:
 * a similar word inside a sentence does not match.
 */
const codeTo = async (email: string) => /^\w{4}-\w{4}$/m.exec((await newest(email)).text)?.[0] ?? '';
const keyTo = async (email: string) => /password\?key=([\w-]+)/.exec((await newest(email)).text)?.[1] ?? '';

type Making = { email: string; password?: string; invitation?: string; whose?: string };

/** Makes an account as somebody who reads what comes to the address. */
async function join(browser: TestBrowser, { email, password = 'tea at four', whose, ...more }: Making) {
  // Goes through as many steps as the server asks for: the form, then the mailed code, then whose
  // account it is. The last is answered only if the caller gave `whose`; otherwise join stops at
  // that page and returns it. Of the optional fields, just the invitation is left in `more` and
  // sent with the form.
  const state = await begin(browser);
  let answer = await browser.visit('/halvo-account/new', { state, name: 'Kim', email, password, ...more });
  if (answer.page.includes('name="code"')) {
    const secret = secretIn(answer.page);
    answer = await browser.visit('/halvo-account/code', { state, secret, code: await codeTo(email) });
  }
  if (whose && answer.page.includes('name="whose"')) {
    answer = await browser.visit('/halvo-account/code', { state, secret: secretIn(answer.page), whose });
  }
  if (answer.goesTo) await browser.visit(answer.goesTo);
  return answer.page;
}

async function forget(browser: TestBrowser, email: string) {
  return (await browser.visit('/halvo-account/forgotten', { email })).page;
}

/** Sets a new password with the link, and follows the way into the app. */
async function setPassword(browser: TestBrowser, key: string, password: string, whose = 'mine') {
  // Only a new account needs a name. In the other case this is false, and spreading false adds no
  // field.
  const own = whose === 'new' && { name: 'Lee' };
  const answer = await browser.visit('/halvo-account/password', { key, password, whose, ...own });
  let { goesTo } = answer;
  // Stops short of /app itself, and also where there is no further redirect, as after a refusal.
  while (goesTo && goesTo !== '/app') ({ goesTo } = await browser.visit(goesTo));
  return answer.page;
}

/** From before addresses were proved, as on one's own computer. */
async function joinUnasked(browser: TestBrowser, email: string, password: string) {
  settings.url = '';
  await join(browser, { email, password });
  // Has to wait until join is done: its requests read the settings while they run, and a later
  // join must be asked for proof again.
  forOthers();
}

/** A desktop app, and what lets it in once a browser has said yes. */
function openApp() {
  // The verifier stays with the app, and the browser carries only its SHA-256 hash. A code from
  // codeFrom can therefore be redeemed only by `enter` of the same openApp call.
  const code_verifier = randomBytes(32).toString('base64url');
  const redirect_uri = 'halvovarno://auth';
  const code_challenge = createHash('sha256').update(code_verifier).digest('base64url');
  const asked = { redirect_uri, state: 'its-own', code_challenge, code_challenge_method: 'S256' };
  const start = `/api/auth/native/start?${new URLSearchParams({ ...asked, intent: 'login', device: 'your Mac' })}`;
  const codeFrom = async (browser: TestBrowser) => {
    // Comes before the approval, which names no app: the server has to know from this visit what
    // the browser is saying yes to.
    await browser.visit(start);
    const { goesTo } = await browser.visit('/api/auth/native/approve', { decision: 'allow' });
    return new URL(goesTo, 'http://localhost').searchParams.get('code') ?? '';
  };
  // Sent by the app itself, without the browser's cookies. The status is all the tests need: 200
  // lets it in, 400 refuses the code.
  const enter = async (code: string) => {
    const body = JSON.stringify({ grant_type: 'authorization_code', code, code_verifier, redirect_uri });
    return (await server.fetch('/api/auth/native/token', { method: 'POST', body })).status;
  };
  return { codeFrom, enter };
}

function team() {
  const organizationId = server.organization('Tea house');
  const ann = server.join(organizationId, 'Ann', 'owner');
  const invite = async (email: string) => {
    // Awaited before the mail is read, or the token would come from an older mail or be missing.
    await ann.ask('POST', '/team/seats/invite', { email, role: 'staff' });
    return /#token=([\w-]+)/.exec((await newest(email)).text)?.[1] ?? '';
  };
  return { organizationId, ann, invite };
}

test('whoever made an account for a colleague’s address first has no way into the colleague’s', async () => {
  const email = newAddress('kim');
  // Eve's account is made without proof, so its address is not marked as proved. That is what lets
  // Kim take the address later.
  const eve = browse();
  await joinUnasked(eve, email, 'all mine');
  const app = openApp();
  expect(await app.enter(await app.codeFrom(eve))).toBe(200);
  const before = (await eve.me()).user.id;
  const invitation = await team().invite(email);
  // Renewed for as long as it takes.
  const kept = await app.codeFrom(eve);

  const kim = browse();
  // Kim proves the address without claiming the account that has it. settleIn then gives her a new
  // id, moves Eve's account to a no-address one, replaces its password and ends its sessions. The
  // expectations below check each of these, including the app code that Eve had kept unused.
  await join(kim, { email, invitation });
  const accept = await server.asking(kim.token())('POST', '/organizations/invitations/accept', {
    token: invitation,
  });
  expect(accept.status).toBe(204);
  const me = await kim.me();
  expect(me).toMatchObject({ user: { email }, organization: { name: 'Tea house' } });
  expect(me.user.id).not.toBe(before);
  expect(await app.enter(kept)).toBe(400);
  expect((await server.asking(eve.token())('GET', '/me')).status).toBe(401);
  expect(await signIn(browse(), email, 'all mine')).toContain('is not right');
});

test('an address counts once it was proved, and the page says the same of every address', async () => {
  const email = newAddress('kim');
  const asStranger = async () => {
    const eve = browse();
    const state = await begin(eve);
    const answer = await eve.visit('/halvo-account/new', {
      state,
      name: 'Kim',
      email,
      password: 'all mine',
    });
    // Has the shape of a real code, so it is refused for being wrong and not for its form.
    const guess = { state, secret: secretIn(answer.page), code: 'abcd-efgh' };
    expect((await eve.visit('/halvo-account/code', guess)).page).toContain('not the code');
    // Values and states differ from one request to the next. Without them the two pages can be
    // compared word for word.
    return answer.page.replaceAll(/value="[^"]*"|state=[\w-]+/g, '');
  };
  const ofUnknown = await asStranger();
  const kim = browse();
  await join(kim, { email });
  expect((await kim.me()).user.email).toBe(email);
  expect(await asStranger()).toBe(ofUnknown);
  // Only the mailbox tells the difference, and only its reader sees that.
  expect((await newest(email)).text).toContain('There is a Halvo Account with this address already.');
  expect((await kim.me()).user.email).toBe(email);
});

test('somebody who works with an address that nobody proved goes on, until its reader says that it is not them', async () => {
  const { ann } = team();
  const add = async (email: string) => {
    const person = { displayName: 'Kim', email, role: 'staff', temporaryPassword: '' };
    return (await ann.ask<AddedMember>('POST', '/organization/members/direct', person)).body;
  };
  // A temporary password does not let anybody in yet: the answer is a page with a secret, with
  // which they choose their own password first.
  const enter = async (email: string, temporaryPassword: string) => {
    const browser = browse();
    const state = await begin(browser);
    const typed = { state, email, password: temporaryPassword };
    const secret = secretIn((await browser.visit('/halvo-account/sign-in', typed)).page);
    const own = { state, secret, password: 'my own words' };
    await browser.visit((await browser.visit('/halvo-account/own-password', own)).goesTo);
    return browser;
  };
  const found = (browser: TestBrowser) =>
    server.asking(browser.token())('POST', '/organizations', {
      name: 'Kim & Co',
      timezone: 'Asia/Tokyo',
      clientKey: randomUUID(),
    });

  // Her address can be confirmed later, and her team is there after a forgotten password.
  const email = newAddress('kim');
  const kim = await enter(email, (await add(email)).temporaryPassword);
  expect((await kim.me()).organization?.name).toBe('Tea house');
  // Being at work in a team does not prove an address, so founding an organization is refused
  // until the code comes back.
  expect((await found(kim)).body).toMatchObject({ error: { code: 'address' } });
  // The empty form asks for the mail, the next one brings its code. The other way round there
  // would be no code to read.
  await kim.visit('/halvo-account/confirm', {});
  await kim.visit('/halvo-account/confirm', { code: await codeTo(email) });
  expect((await found(kim)).status).toBe(200);

  const other = newAddress('lee');
  const stranger = await enter(other, (await add(other)).temporaryPassword);
  const lee = browse();
  await forget(lee, other);
  // Opening the link does not use it up: the same key still sets the password below.
  expect((await lee.visit(`/halvo-account/password?key=${await keyTo(other)}`)).page).toContain(
    'Is it yours?',
  );
  await setPassword(lee, await keyTo(other), 'tea at four', 'new');
  expect((await lee.me()).organizations).toEqual([]);
  expect((await server.asking(stranger.token())('GET', '/me')).status).toBe(401);
  const members = (await ann.ask<{ data: { email: string }[] }>('GET', '/organization/members')).body.data;
  expect(members.map((one) => one.email)).not.toContain(other);
  // Ann and the two she added. The stranger's account stays a member, but under another address,
  // since losing the address takes away the way in and not the membership.
  expect(members).toHaveLength(3);
});

test('whoever forgot their password is back by a link, which works once, for an hour, and ends their other sessions', async () => {
  const email = newAddress('tom');
  const [tom, elsewhere, app] = [browse(), browse(), openApp()];
  await join(tom, { email, password: 'tea at four' });
  await signIn(elsewhere, email, 'tea at four');
  const code = await app.codeFrom(elsewhere);
  const { id } = (await tom.me()).user;
  const unknown = newAddress('nobody');
  // The page repeats the address that was typed, so that is cut out before comparing. Whatever
  // else differed would tell whether there is an account.
  expect((await forget(tom, unknown)).replaceAll(unknown, '')).toBe(
    (await forget(tom, email)).replaceAll(email, ''),
  );

  const late = await keyTo(email);
  // A link is dead at exactly one hour, not just after it.
  moveClock(HOUR_MS);
  expect(await setPassword(tom, late, 'too late for it')).toContain('no longer works');
  await forget(tom, email);
  const key = await keyTo(email);
  const back = browse();
  await setPassword(back, key, 'coffee at five');
  expect((await back.me()).user.id).toBe(id);
  expect(await setPassword(browse(), key, 'mine from now on')).toContain('no longer works');
  const status = async (browser: TestBrowser) => (await server.asking(browser.token())('GET', '/me')).status;
  expect([await status(tom), await status(elsewhere), await app.enter(code)]).toEqual([401, 401, 400]);
  expect(await signIn(browse(), email, 'tea at four')).toContain('is not right');

  // The same when they change it themselves, except where they do.
  await signIn(tom, email, 'coffee at five');
  const change = (before: string) =>
    tom.visit('/halvo-account/change-password', { before, password: 'water at six' });
  expect((await change('tea at four')).page).toContain('current password is not right');
  expect((await change('coffee at five')).page).toContain('is changed');
  expect([await status(tom), await status(back)]).toEqual([200, 401]);
});

test('nobody guesses at an account for long, and nobody locks its person out', async () => {
  const email = newAddress('ann');
  const ann = browse();
  await join(ann, { email, password: 'tea for two' });
  // At once, and each from a network of its own.
  const guesses = await Promise.all(Array.from({ length: 30 }, () => signIn(browse(), email, 'tea for one')));
  expect(guesses.filter((page) => page.includes('is not right'))).toHaveLength(10);
  // Even the right password is refused here, as the account's ten tries are spent. Ann's own
  // browser is known by its cookie and counts separately, so she still gets in.
  expect(await signIn(browse(), email, 'tea for two')).toContain('Too many attempts');
  expect(await signIn(ann, email, 'tea for two')).toBe('');
  const onNewPhone = browse();
  await forget(onNewPhone, email);
  await setPassword(onNewPhone, await keyTo(email), 'tea for three');
  expect((await onNewPhone.me()).user.email).toBe(email);
  // Exactly the window of countTry: a count that began 15 minutes ago is already dropped.
  moveClock(15 * 60_000);
  expect(await signIn(browse(), email, 'tea for three')).toBe('');
});

test('whoever knew an earlier password guesses no longer at the new one, from however many browsers', async () => {
  const email = newAddress('ann');
  const ann = browse();
  await join(ann, { email, password: 'tea for two' });
  const thiefs = [browse(), browse()];
  // Signing in makes both browsers known. They stay so after the change, because the cookie is
  // signed over browser and user id, not over the password.
  for (const browser of thiefs) await signIn(browser, email, 'tea for two');
  await ann.visit('/halvo-account/change-password', { before: 'tea for two', password: 'tea for three' });
  const guesses = await Promise.all(
    thiefs.flatMap((browser) => Array.from({ length: 20 }, () => signIn(browser, email, 'tea for one'))),
  );
  // Known browsers of one address share a single count of 30, so of 2 × 20 = 40 guesses 10 are
  // turned away. Counted per browser, all 40 would be answered.
  expect(guesses.filter((page) => page.includes('is not right'))).toHaveLength(30);
});

test('however many links a stranger has sent, the next one comes once a password was set', async () => {
  const email = newAddress('kim');
  const kim = browse();
  await join(kim, { email });
  // Three links go to one address, the 4th and 5th are not sent. The newest mail still holds a
  // working key, and using it clears the count. Otherwise the next request would mail nothing, and
  // the last step would try the used key again.
  for (let time = 0; time < 5; time += 1) await forget(browse(), email);
  await setPassword(kim, await keyTo(email), 'coffee at five');
  await forget(kim, email);
  expect(await setPassword(kim, await keyTo(email), 'water at six')).toBe('');
});

test('nobody guesses with an account of their own, or from the many addresses of one network', async () => {
  const mine = newAddress('eve');
  // The addresses differ only in their last group, so they count as one network.
  const guesser = (place: number) => browse(`2001:db8:0:7::${place.toString(16)}`);
  const guess = (_: unknown, place: number) => signIn(guesser(place), newAddress('any'), 'tea for one');
  await join(guesser(0), { email: mine });
  // Each guess is about another address, so only the network's count grows, to 29. The right
  // password then takes the 30th place and gives it back, the next wrong one keeps it, and the one
  // after that is refused. If success cleared the count, the last guess would still be answered.
  await Promise.all(Array.from({ length: 29 }, guess));
  expect(await signIn(guesser(77), mine, 'tea at four')).toBe('');
  expect(await guess(0, 88)).toContain('is not right');
  expect(await guess(0, 99)).toContain('Too many attempts');
});

test('forms of other websites are refused before they count', async () => {
  const email = newAddress('ann');
  const network = newNetwork();
  await join(browse(), { email });
  const lured = (more: Record<string, string>) =>
    openBrowser(server, { 'x-forwarded-for': network, ...more }).visit('/halvo-account/sign-in', { email });
  // 31 rounds of two forms are 62 tries, beyond both the network's 30 and the account's 10. The
  // sign-in below comes from the same network in an unknown browser, so it would fail if even half
  // of them had counted.
  for (let time = 0; time < 31; time += 1) {
    expect((await lured({ 'sec-fetch-site': 'cross-site' })).page).toContain('forbidden');
    expect((await lured({ origin: 'http://evil.example' })).page).toContain('forbidden');
  }
  expect(await signIn(browse(network), email, 'tea at four')).toBe('');
});

test('a whole office makes its accounts on one morning', async () => {
  const { invite } = team();
  const office = newNetwork();
  const arrive = async (more: { invitation?: string } = {}, email = newAddress('colleague')) => {
    const browser = browse(office);
    const page = await join(browser, { email, ...more });
    return browser.token() ? 'in' : page;
  };
  const ask = () => forget(browse(office), newAddress('any'));
  // Leaves one of the network's 30 mails. Each arrival takes that place and gives it back once the
  // address is proved, so three in a row fit. The request after them keeps the place, and the next
  // arrival is refused.
  await Promise.all(Array.from({ length: 29 }, ask));
  // Each turns out to read what comes to their address.
  expect([await arrive(), await arrive(), await arrive()]).toEqual(['in', 'in', 'in']);
  await ask();
  expect(await arrive()).toContain('Too many attempts');
  const email = newAddress('invited');
  // The invitation came by mail to this same address, so its holder gets in although the network's
  // count is full. Both calls need the same address.
  expect(await arrive({ invitation: await invite(email) }, email)).toBe('in');
});
