/*
 * Plays whole stories against one running test server: people write messages, get mail or take
 * tickets through requests, and the tests then look at what reached their lists, badges, browsers
 * and mailboxes. Most steps go through the small helpers at the top, which ask as one person and
 * return the part that matters. The server, its jobs and its clock are shared by the tests, so
 * people are put into an organization made for the test, and the long shifts of the clock are
 * taken back at the end. Pushes and e-mails leave in the background, which is why tests wait for
 * them or poll.
 */
import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { fromNow, moveClock } from '#server/core/clock.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { notify } from '#server/core/notify.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { outboxFolder } from '#server/domains/mail/public/outbox.ts';
import { makeMailbox, rawMail, receive } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { pushesFor, subscribeBrowser } from '#server/outside/push-service/index.ts';
import type { MyWork } from '#shared/records/my-work.ts';
import type { NotificationItem, NotificationSettings, PushDevice } from '#shared/records/notifications.ts';
import type { PopupCard } from '#shared/records/popups.ts';
import type { NewsKind } from '#shared/vocabulary/notifications.ts';
import { allPushed } from './pushing/sending.ts';

const server = openTestServer();
type Person = ReturnType<typeof server.join>;

let stop: (() => void) | undefined;
// Without running jobs, neither held-back pushes nor e-mails about missed news would ever leave.
beforeAll(() => {
  stop = jobs.start?.();
});
afterAll(() => stop?.());

/**
 * The const type parameter keeps the names as a tuple, so the result has exactly one Person for
 * each name and can be taken apart without checks for undefined. The cast is needed because map
 * gives a plain array.
 */
function teamOf<const Names extends readonly string[]>(...names: Names) {
  const organizationId = server.organization();
  return names.map((name) => server.join(organizationId, name)) as { [Name in keyof Names]: Person };
}

/**
 * The newest comes first; several tests below rely on that order.
 */
const newsOf = async ({ ask }: Person) =>
  (await ask<{ data: NotificationItem[] }>('GET', '/notifications')).body.data;
const kindsOf = async (person: Person): Promise<NewsKind[]> => (await newsOf(person)).map(({ kind }) => kind);
const badgeOf = async ({ ask }: Person) => (await ask<{ badge: number }>('GET', '/push/badge')).body.badge;
const choose = ({ ask }: Person, change: Partial<NotificationSettings>) =>
  ask<NotificationSettings>('PUT', '/notifications/settings', change);

/**
 * Returns the subscription because pushesFor needs it to find what this browser received.
 */
async function addBrowser({ ask }: Person) {
  const subscription = subscribeBrowser();
  await ask('PUT', '/push/web', { subscription, label: 'Chrome on Windows' });
  return subscription;
}

const atWork = ({ ask }: Person) => ask('POST', '/push/active');
/** Resolves once every push that is due has left. */
async function allSent(): Promise<void> {
  // A job with a wait set does not count as due, so this does not hang on a push that is held back
  // for later. The jobs have to be through before allPushed is asked, because it is they that
  // start the sending.
  const isDue = () => get(sql`select 1 from jobs where job = 'push-news' and wait is null`) !== undefined;
  await expect.poll(isDue).toBe(false);
  await allPushed();
}

test('a message is one piece of news: a mention before a thread before the rest', async () => {
  const [ann, ben, cat, dan] = teamOf('Ann', 'Ben', 'Cat', 'Dan');
  const channel = makeConversation([ann, ben, cat, dan]);
  // Ben wrote the message that the thread hangs on, so a reply concerns him without a mention. Dan
  // is in the channel but not in the thread.
  const root = (await say(ben, channel, 'Lunch?')).body.id;
  const mentions = [cat.membershipId];
  await say(ann, channel, '@Cat come too', { parentId: root, mentions });
  expect([await kindsOf(ben), await kindsOf(cat), await kindsOf(dan)]).toEqual([
    ['thread_reply'],
    ['mention'],
    [],
  ]);
  // What one writes oneself is no news, though Ann is in the channel and the thread.
  expect(await kindsOf(ann)).toEqual([]);
  // Now she takes part in the thread too, and is told once all the same.
  await say(ann, channel, '@Cat?', { parentId: root, mentions });
  // Two messages make two entries, both mentions; being in the thread adds no thread_reply to
  // them.
  expect(await kindsOf(cat)).toEqual(['mention', 'mention']);

  // In a group a plain message is news of the kind direct, so Ben gets both, also the one that
  // mentions somebody else. For Cat, who muted the group, "Hello" brings nothing while the mention
  // still comes through: two from the channel and this one make three.
  const group = makeConversation([ann, ben, cat], { kind: 'group' });
  await cat.ask('PUT', `/chat/conversations/${group}/notify`, { notify: 'muted' });
  await say(ann, group, 'Hello');
  await say(ann, group, '@Cat', { mentions });
  expect(await kindsOf(ben)).toEqual(['direct', 'direct', 'thread_reply', 'thread_reply']);
  expect(await kindsOf(cat)).toEqual(['mention', 'mention', 'mention']);
});

test('a ticket’s discussion is told to those who have to do with it, as long as they see it', async () => {
  const [ann, ben, cat, dan] = teamOf('Ann', 'Ben', 'Cat', 'Dan');
  const mailboxId = makeMailbox(ann.organizationId, [ann, ben, cat, dan]);
  // Ben has to do with the ticket as its assignee, Cat once she has written. Her message therefore
  // reaches Ben, and Ann's reaches both, which makes two and one. Dan could see the ticket but has
  // no part in it.
  const ticketId = makeTicket(ann.organizationId, { mailboxId, assigneeId: ben.membershipId });
  const { id } = (await ann.ask<{ id: string }>('GET', `/tickets/${ticketId}/discussion`)).body;
  await say(cat, id, 'I know them');
  await say(ann, id, 'Good');
  expect([await kindsOf(ben), await kindsOf(cat), await kindsOf(dan)]).toEqual([
    ['ticket_discussion', 'ticket_discussion'],
    ['ticket_discussion'],
    [],
  ]);
  // Only the access is deleted, not the notifications. They must leave both the list and the count
  // in the sidebar, or Ben would see a number with nothing behind it.
  write(() => run(sql`delete from mailboxPeople where membershipId = ${ben.membershipId}`));
  expect(await kindsOf(ben)).toEqual([]);
  expect((await ben.ask<{ myWork: { notifications: number } }>('GET', '/chat/sidebar')).body.myWork).toEqual({
    notifications: 0,
  });
});

test('reading a message reads its notification, and the other way round as far as nothing is skipped', async () => {
  const [ann, ben] = teamOf('Ann', 'Ben');
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  await say(ben, direct, 'One');
  // Puts a second between the messages, so that their order in the list is certain.
  passTime(1000);
  await say(ben, direct, 'Two');
  expect(await badgeOf(ann)).toBe(2);
  const [two, one] = await newsOf(ann);
  await ann.ask('POST', '/notifications/read', { ids: [two?.id] });
  // The first one is still unread, and so is the conversation from there on.
  expect(await badgeOf(ann)).toBe(2);
  // With "One" read there is no gap before "Two", which was read already, so the conversation is
  // read up to its end and the badge falls from 2 to 0 at once.
  await ann.ask('POST', '/notifications/read', { ids: [one?.id] });
  expect(await badgeOf(ann)).toBe(0);

  await say(ben, direct, 'Three');
  // The number is the place in the conversation: reading up to the third message also reads the
  // notification that "Three" brought.
  await ann.ask('POST', `/chat/conversations/${direct}/read`, { seq: 3 });
  expect((await newsOf(ann)).map(({ read }) => read)).toEqual([true, true, true]);
});

test('a new ticket is news until somebody has it, and whoever reaches for it second is told who', async () => {
  const [ann, ben, cat] = teamOf('Ann', 'Ben', 'Cat');
  const { organizationId } = ann;
  const address = 'service@test.example';
  const mailbox = { id: makeMailbox(organizationId, [ann, ben], { address }), organizationId, address };
  await receive(mailbox, rawMail({ Subject: 'No hot water' }));
  // A mail that says it was sent automatically makes no news, so one entry each is expected after
  // two mails. Cat has none because she is not among the mailbox's people.
  await receive(mailbox, rawMail({ Subject: 'Offers', 'Auto-Submitted': 'auto-generated' }));
  const [news] = await newsOf(ann);
  expect([await kindsOf(ann), await kindsOf(ben), await kindsOf(cat)]).toEqual([
    ['new_ticket'],
    ['new_ticket'],
    [],
  ]);
  const card = (await ben.ask<PopupCard>('GET', `/notifications/${news?.id}/popup`)).body;
  expect(card).toMatchObject({
    kind: 'new_ticket',
    whoName: 'Helen Ashworth',
    where: 'Service',
    subject: 'No hot water',
    canAssign: true,
  });
  // With ifUnassigned the change holds only while nobody has the ticket. Of two people who reach
  // for it, the second gets a 409 with the holder's name instead of taking it away unnoticed.
  const take = ({ ask, membershipId }: Person) =>
    ask('PATCH', `/tickets/${card.ticketId}`, { assigneeMembershipId: membershipId, ifUnassigned: true });
  expect((await take(ann)).status).toBe(200);
  expect(await take(ben)).toMatchObject({
    status: 409,
    body: { error: { message: 'Ann has this ticket already.' } },
  });
  // Once the ticket has somebody, new_ticket goes from both lists, and Ann hears nothing of having
  // assigned it to herself.
  expect([await kindsOf(ann), await kindsOf(ben)]).toEqual([[], []]);
  // Without ifUnassigned Ben may take the ticket over from Ann. Neither that nor Ann giving him
  // what he already has is news to him; being given it by somebody else is, as the last step
  // shows.
  await ben.ask('PATCH', `/tickets/${card.ticketId}`, { assigneeMembershipId: ben.membershipId });
  await ann.ask('PATCH', `/tickets/${card.ticketId}`, { assigneeMembershipId: ben.membershipId });
  expect(await kindsOf(ben)).toEqual([]);
  await ben.ask('PATCH', `/tickets/${card.ticketId}`, { assigneeMembershipId: ann.membershipId });
  expect(await kindsOf(ann)).toEqual(['assigned']);
});

test('cards and pushes keep to what the person chose; urgent messages come through', async () => {
  const [ann, ben] = teamOf('Ann', 'Ben');
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  const browser = await addBrowser(ann);
  // Settings stay from one call to the next, so each expectation builds on those before it. The
  // titles are those that came since the last look, which is why a paused call gives an empty list
  // although a push arrived earlier.
  const told = async (change: Partial<NotificationSettings>, more = {}) => {
    await choose(ann, change);
    await say(ben, direct, 'Hello', more);
    await allSent();
    return pushesFor(browser).map(({ title }) => title);
  };
  expect(await told({})).toEqual(['New direct message']);
  expect(await told({ pausedUntil: fromNow(60_000) })).toEqual([]);
  // The pause of the call before still runs; being urgent is what gets this one through. With
  // urgentThrough off, the next one is held back as well.
  expect(await told({}, { urgent: true })).toEqual(['Urgent: New direct message']);
  expect(await told({ urgentThrough: false }, { urgent: true })).toEqual([]);
  expect(await told({ pausedUntil: null })).toEqual(['New direct message']);
  expect(await told({ pushOff: ['direct'] })).toEqual([]);
  // Six messages made six entries though only three were pushed: these choices govern pushes and
  // cards, not the list.
  expect(await kindsOf(ann)).toHaveLength(6);

  // Direct messages are still switched off here from the last call above, so the first message
  // must bring no card.
  const next = await ann.listen();
  await say(ben, direct, 'Nothing pops up');
  await choose(ann, { pushOff: [] });
  await say(ben, direct, 'This does');
  const heard: string[] = [];
  // Reads events up to the first card. Two messages heard by then prove that the card belongs to
  // the second one; had the first popped up, the loop would have ended after one.
  while (heard.at(-1) !== 'popup') heard.push((await next()).type);
  expect(heard.filter((type) => type === 'message')).toHaveLength(2);
});

test('who is at work is not told twice; what they did not read follows after a minute', async () => {
  const [ann, ben] = teamOf('Ann', 'Ben');
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  const browser = await addBrowser(ann);
  await atWork(ann);
  await say(ben, direct, 'One');
  await allSent();
  expect(pushesFor(browser)).toEqual([]);
  // Clears "One", so that the single push expected later can only be about "Two".
  await ann.ask('POST', '/notifications/read', { all: true });
  await say(ben, direct, 'Two');
  await allSent();
  // One second more than the minute for which the push is held back. The shift is undone below
  // because other tests use the same clock.
  moveClock(61_000);
  await expect.poll(() => pushesFor(browser)).toMatchObject([{ title: 'New direct message' }]);
  moveClock(-61_000);
});

test('a push tells no words; a browser that is gone is forgotten', async () => {
  const [ann, ben] = teamOf('Ann', 'Ben');
  const channel = makeConversation([ann, ben]);
  const browser = await addBrowser(ann);
  const { id } = (await say(ben, channel, 'The lease is signed')).body;
  await allSent();
  const pushes = pushesFor(browser);
  // The push names neither the sender nor the text; it carries a general title and the message's
  // id, with which the device asks for the preview itself.
  expect(JSON.stringify(pushes)).not.toMatch(/lease|Ben/);
  expect(pushes).toMatchObject([
    { title: 'New message in a channel', url: `/app/chat/${channel}#msg-${id}`, data: { messageId: id } },
  ]);
  // Nothing waits in My work for what one only wants to hear of.
  expect(await kindsOf(ann)).toEqual([]);
  const preview = async () =>
    (await ann.ask<{ body: string }>('GET', `/chat/messages/${id}/push-preview`)).body;
  expect(await preview()).toMatchObject({ senderName: 'Ben', body: 'The lease is signed' });
  // With the preview set to the name, the sender is still told but a fixed sentence stands in for
  // the text.
  await choose(ann, { preview: 'name' });
  expect(await preview()).toMatchObject({ senderName: 'Ben', body: 'Open Halvo Varno to read it.' });

  // Rewrites the stored address so that the next push goes to one that is gone. That failure is
  // what must remove the device, and since it happens in the background the list is polled until
  // it is empty.
  write(() =>
    run(sql`update pushDevices set token = 'x',
        subscription = replace(subscription, 'varno.localhost/', 'varno.localhost/gone') where userId = ${ann.userId}`),
  );
  await say(ben, channel, 'Anybody?');
  const devices = async () => (await ann.ask<{ data: PushDevice[] }>('GET', '/push/devices')).body.data;
  await expect.poll(devices).toEqual([]);
});

test('news of another organization than the one at work reach the app and the browser all the same', async () => {
  const [ann, ben] = teamOf('Ann', 'Ben');
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  // Passing the user's id makes this the same person with a second membership, not another Ann.
  const there = server.join(server.organization(), 'Ann', 'staff', ann.userId);
  const addApp = ({ ask }: Person, token: string) =>
    ask('PUT', '/push/devices', { platform: 'desktop', token, appVersion: '1.0.0' });
  const [open, closed] = ['o'.repeat(43), 'c'.repeat(43)];
  // Ann is at work in the other organization, and one desktop app is registered from each of the
  // two. Only the first app listens below.
  await Promise.all([addApp(there, open), addApp(ann, closed), atWork(there)]);
  const browser = await addBrowser(there);
  const next = await there.listen(open);
  const { id } = (await say(ben, direct, 'The boiler has come')).body;
  const push = { url: `/app/chat/${direct}#msg-${id}`, data: { orgId: ann.organizationId, messageId: id } };
  // A connected app gets the push over its live connection, with the organization's id in it,
  // since the news is not from the one that is open.
  expect(await next()).toMatchObject({ type: 'push', push });
  await allSent();
  // No card tells of it there.
  expect(pushesFor(browser)).toMatchObject([push]);
  // Asked from the other organization, the preview is still given, because the person is a member
  // where the message was written.
  const preview = await there.ask('GET', `/chat/messages/${id}/push-preview`);
  expect(preview.body).toMatchObject({ senderName: 'Ben', body: 'The boiler has come' });
  const devices = (await there.ask<{ data: PushDevice[] }>('GET', '/push/devices')).body.data;
  // The one without a time is the desktop app that was not listening; the listening app and the
  // browser were both reached.
  expect(devices.map(({ lastPushAt }) => lastPushAt !== null)).toEqual([true, false, true]);
});

/** E-mails of the app to the person. */
function outboxFor({ userId }: Person): string[] {
  // The folder may not exist before the first mail is written. Line ends are made plain so that
  // patterns with \n match, and mails are told apart by the user's id at the start of the address.
  const folder = outboxFolder();
  const names = existsSync(folder) ? readdirSync(folder) : [];
  const mails = names.map((name) => readFileSync(join(folder, name), 'utf8').replaceAll('\r\n', '\n'));
  return mails.filter((mail) => mail.includes(`To: ${userId}@`));
}

test('an e-mail tells once what stayed unread, in words for one and for several', async () => {
  const [ann, ben] = teamOf('Ann', 'Ben');
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  const mentions = [ann.membershipId];
  await say(ben, direct, '@Ann', { mentions });
  await say(ben, direct, 'One');
  await say(ben, direct, 'Two');
  await say(ann, direct, 'Hello');
  // Ben switches e-mail off after Ann's message has come, so the choice must be looked at when the
  // mail is due and not just when the news arrives.
  await choose(ben, { email: false });
  // One minute past a delay of 30 minutes. Ann then has one mention and two direct messages, which
  // shows the wording for one and for several in the same mail.
  passTime(31 * 60_000);
  await expect
    .poll(() => outboxFor(ann))
    .toEqual([expect.stringMatching(/- 1 mention\n- 2 direct messages\n/)]);
  // By now the hour between two e-mails is over too, so it is the mark on the news already told
  // that keeps a second one away.
  passTime(61 * 60_000);
  await allSent();
  expect(outboxFor(ann)).toHaveLength(1);
  expect(outboxFor(ben)).toHaveLength(0);
  // Takes back 31 and 61 minutes together.
  passTime(-92 * 60_000);
});

test('the badge counts what is unread where the person wants to hear of it', async () => {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  // Both conversations get one unread message, yet the badge must be 1: the muted one does not
  // count.
  const [heard, muted] = [
    makeConversation([ann, ben]),
    makeConversation([ann, ben], {}, { notify: 'muted' }),
  ];
  const post = (conversationId: string) =>
    ben.ask('POST', `/chat/conversations/${conversationId}/messages`, {
      text: 'Tea is ready',
      clientKey: randomUUID(),
    });
  await Promise.all([post(heard), post(muted)]);
  expect((await ann.ask('GET', '/push/badge')).body).toEqual({ badge: 1 });
});

test('a browser’s subscription is renewed, unless the person switched it off from elsewhere', async () => {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  // A fresh address for each run, as the table holds one row for each platform and token.
  const endpoint = `https://push.example/${randomUUID()}`;
  const subscription = { endpoint, expirationTime: null, keys: { p256dh: 'BPk', auth: 'c2E' } };
  const put = async ({ ask }: typeof ann, change: object) =>
    (await ask('PUT', '/push/web', { subscription, label: 'Chrome on Windows', ...change })).body;

  expect(await put(ann, {})).toEqual({ renewed: true });
  expect(await put(ann, { renew: true })).toEqual({ renewed: true });
  // Stands for switching the browser off from another device. A mere renewal must then leave it
  // off and answer false, while a request without renew switches it on again.
  write(() => run(sql`update pushDevices set active = 0 where token = ${endpoint}`));
  expect(await put(ann, { renew: true })).toEqual({ renewed: false });
  expect(await put(ann, {})).toEqual({ renewed: true });
  // Ben uses the same browser now, so the row passes to him; a renewal is refused only to the
  // person who had switched it off.
  expect(await put(ben, { renew: true })).toEqual({ renewed: true });
  // An address on the server's own machine is turned down, with the field named in the error.
  const inside = { ...subscription, endpoint: 'http://localhost/' };
  expect(await put(ann, { subscription: inside })).toMatchObject({
    error: { details: [{ path: 'subscription.endpoint' }] },
  });
});

test('what a person wants stands above new tickets, and hundreds of those do not hide it', async () => {
  const [ann, ben] = teamOf('Ann', 'Ben');
  const channel = makeConversation([ann, ben]);
  await say(ann, channel, '@Ben?', { mentions: [ben.membershipId] });
  const { organizationId } = ann;
  // The mention is older than all 110 tickets, so by time alone it would come last. It must still
  // head My work and be in the list. Calling notify directly spares the test from receiving 110
  // mails.
  for (let times = 0; times < 110; times += 1) {
    const ticketId = makeTicket(organizationId);
    write(() => notify({ organizationId, ticketId, to: { new_ticket: [ben.membershipId] } }));
  }
  const { body } = await ben.ask<MyWork>('GET', '/my-work');
  expect(body.notifications.map(({ kind }) => kind).slice(0, 2)).toEqual(['mention', 'new_ticket']);
  expect(await kindsOf(ben)).toContain('mention');
});

test('a live chat that somebody answered is news to nobody else', async () => {
  const [ann, ben] = teamOf('Ann', 'Ben');
  const { organizationId } = ann;
  const ticketId = makeTicket(organizationId, { liveChat: true }, { via: 'chat' });
  write(() => notify({ organizationId, ticketId, to: { live_chat: [ann.membershipId, ben.membershipId] } }));
  expect((await newsOf(ben)).map(({ read }) => read)).toEqual([false]);
  await ann.ask('POST', `/tickets/${ticketId}/messages`, { kind: 'reply', text: 'Hello' });
  // Ann's reply leaves the entry in Ben's list but marks it read, unlike new_ticket above, which
  // disappears when somebody takes the ticket.
  expect((await newsOf(ben)).map(({ read }) => read)).toEqual([true]);
});
