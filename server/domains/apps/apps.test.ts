/*
 * Plays through what apps can do, with a test server on one side and a small server standing in
 * for the app on the other. The tests set `elsewhere.answer` to decide how the app replies, then
 * look at `elsewhere.heard` for what reached it. Organization, people, clock and that record are
 * shared by all tests, and nothing resets them: the clock moves forward, and `heard` keeps
 * growing. Counts in a later test therefore have to allow for what earlier ones sent.
 */
import { createHmac } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { moveClock, nowInMs } from '#server/core/clock.ts';
import { outgoing } from '#server/core/outgoing.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { CommandAnswer, IntegrationApp, LateCommandAnswer, NewAppAnswer } from '#shared/records/apps.ts';
import type { ChatCommand, MessagePage } from '#shared/records/chat.ts';
import { startApp } from './public/testing.ts';

const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann', 'owner');
const ben = server.join(organizationId, 'Ben');
/**
 * Stays undefined if `outgoing` has no `start`, hence the optional call at the end.
 */
let stop: (() => void) | undefined;

/**
 * Set in beforeAll, because starting the app has to be awaited; tests may read it, but code at the
 * top level may not.
 */
let elsewhere: Awaited<ReturnType<typeof startApp>>;
beforeAll(async () => {
  elsewhere = await startApp();
  stop = outgoing.start?.();
});
// Sending stops first, so that nothing is still on its way to a server that has gone.
afterAll(() => {
  stop?.();
  elsewhere.stop();
});

const addApp = async (name = 'CRM') =>
  (await ann.ask<NewAppAnswer>('POST', '/apps', { name, description: '' })).body;
/**
 * Asks anew at each call, which lets the polls below see a delivery change.
 */
const appNamed = async (id: string) =>
  (await ann.ask<{ data: IntegrationApp[] }>('GET', '/apps')).body.data.find((app) => app.id === id);
/**
 * Read as Ben, an ordinary member, and not as the owner who set up the app.
 */
const messagesIn = async (id: string) =>
  (await ben.ask<MessagePage>('GET', `/chat/conversations/${id}/messages`)).body.messages;
const postTo = (url: string, body: unknown) =>
  server.fetch(url.slice(url.indexOf('/api/')), { method: 'POST', body: JSON.stringify(body) });
/**
 * Counts from the start of the file, failed tries included.
 */
const eventsOf = (event: string) => elsewhere.heard.filter(({ body }) => body.event === event);

test('whoever has a webhook’s address posts into its channel, as the app', async () => {
  const { app } = await addApp('Website');
  const channel = makeConversation([ann, ben], { name: 'leads' });
  const hidden = makeConversation([ben], { private: true, name: 'hidden' });
  const add = (conversationId: string) =>
    ann.ask<IntegrationApp>('POST', `/apps/${app.id}/webhooks`, { conversationId });
  // Ann owns the organization but is not in this channel, so to her it does not exist: 404. The
  // direct conversation below is her own, and there the answer is 403.
  expect((await add(hidden)).status).toBe(404);
  expect((await add(makeConversation([ann, ben], { kind: 'direct' }))).status).toBe(403);
  const { url = '' } = (await add(channel)).body.webhooks[0] ?? {};
  // Nobody is told it again.
  expect((await appNamed(app.id))?.webhooks).toMatchObject([{ conversation: { title: 'leads' } }]);
  // The whole record is searched as text, so the address would be noticed under whatever key it
  // appeared.
  expect(JSON.stringify(await appNamed(app.id))).not.toContain('/api/hooks');

  const first = await postTo(url, { text: '*Hi*' });
  expect(first.status).toBe(200);
  const { id: threadId } = (await first.json()) as { id: string };
  // `threadId` is the id of the first message, so this becomes a reply to it; below it shows up in
  // `replyCount` and not as a second message.
  expect((await postTo(url, { text: 'More', threadId })).status).toBe(200);
  expect((await postTo(url, { text: ' ' })).status).toBe(422);
  expect((await postTo(`${url}x`, { text: 'Hi' })).status).toBe(404);
  // Ben can read this thread, but the webhook is bound to its own channel and may not reach into
  // another.
  const elsewhereId = (await say(ben, hidden, 'Elsewhere')).body.id;
  expect((await postTo(url, { text: 'Hi', threadId: elsewhereId })).status).toBe(404);
  // One entry in the list also proves that the three refused posts left nothing behind.
  expect(await messagesIn(channel)).toMatchObject([
    { text: '*Hi*', author: null, app: { name: 'Website' }, replyCount: 1 },
  ]);

  // Sent at once, so that they fall into the same span of time. More than 9 refusals out of 70
  // mean that at most 60 went through.
  const many = await Promise.all(Array.from({ length: 70 }, () => postTo(url, { text: 'Again' })));
  expect(many.filter(({ status }) => status === 429).length).toBeGreaterThan(9);
  const webhook = (await appNamed(app.id))?.webhooks[0];
  expect(webhook?.lastUsedAt).toBeTruthy();
  await ann.ask('DELETE', `/apps/${app.id}/webhooks/${webhook?.id}`);
  expect((await postTo(url, { text: 'Hi' })).status).toBe(404);
});

test('an app hears what it asked for, signed anew at each try, and nothing that is closed to others', async () => {
  const { app, signingSecret } = await addApp();
  const channel = makeConversation([ann, ben], { name: 'news' });
  const change = (changes: object, who = ann) => who.ask('PATCH', `/apps/${app.id}`, changes);
  const events = ['message.created', 'ticket.created', 'ticket.updated'];
  await change({ eventsUrl: `${elsewhere.address}/events`, events, eventChannels: [channel] });

  // The first try has to fail, so that there is a second one to compare it with.
  elsewhere.answer = { status: 500 };
  await say(ben, channel, 'Tea?');
  // Neither this nor the app's own 'Coffee' may turn up: the expected list of deliveries has one
  // entry, and toMatchObject compares the length of arrays too.
  await say(ben, makeConversation([ann, ben], { name: 'other' }), 'Not this');
  const { url = '' } =
    (await ann.ask<IntegrationApp>('POST', `/apps/${app.id}/webhooks`, { conversationId: channel })).body
      .webhooks[0] ?? {};
  // Its own message is no news to it.
  await postTo(url, { text: 'Coffee' });
  const deliveries = async () => (await appNamed(app.id))?.deliveries;
  await expect
    .poll(deliveries)
    .toMatchObject([{ event: 'message.created', status: 'waiting', attempts: 1, lastStatus: 500 }]);
  elsewhere.answer = { status: 204 };
  // Makes the next try due without a real minute of waiting.
  moveClock(60_000);
  await expect.poll(deliveries).toMatchObject([{ status: 'sent', attempts: 2, lastStatus: 204 }]);
  const [one, two] = eventsOf('message.created');
  expect(two?.body).toMatchObject({
    organizationId,
    data: { message: { text: 'Tea?', author: { name: 'Ben' }, conversation: { title: 'news' } } },
  });
  // The delivery keeps its id from try to try, by which a receiver can recognize a repeat.
  expect(two?.headers['x-halvo-delivery']).toBe(one?.headers['x-halvo-delivery']);
  // If the header does not have this form, `t` becomes '' and counts as 0, so the comparison with
  // the clock fails.
  const [, t = '', signature] =
    /^t=(\d+),v1=([0-9a-f]+)$/.exec(two?.headers['x-halvo-signature'] ?? '') ?? [];
  // The clock has moved on by 60 seconds between the tries, so a signature reused from the first
  // would be too old here.
  expect(Math.abs(nowInMs() / 1000 - Number(t))).toBeLessThan(30);
  // The signature covers the time, a dot and the body exactly as it arrived; turning the parsed
  // body back into JSON could give other bytes.
  expect(signature).toBe(createHmac('sha256', signingSecret).update(`${t}.${two?.raw}`).digest('hex'));

  // What waits for another try when its channel is taken from the app does not go any more.
  elsewhere.answer = { status: 500 };
  await say(ben, channel, 'For us alone');
  // Two tries for 'Tea?' and the first one for this message.
  await expect.poll(() => eventsOf('message.created')).toHaveLength(3);
  elsewhere.answer = { status: 204 };
  await change({ eventChannels: [] });
  moveClock(60_000);
  // The waiting delivery is dropped and the one for 'Tea?' remains. The count below stays at 3, so
  // no further try went out.
  await expect.poll(deliveries).toHaveLength(1);
  expect(eventsOf('message.created')).toHaveLength(3);

  // A ticket in Ben's own mailbox stands against one that is open to others; the app must hear of
  // the second alone.
  const own = makeMailbox(organizationId, [ben], { address: 'ben@office.example' });
  makeTicket(organizationId, { mailboxId: own, subject: 'Secret' });
  const open = makeTicket(organizationId, { subject: 'Open' });
  await ben.ask('PATCH', `/tickets/${open}`, { priority: 'high' });
  await expect
    .poll(() => eventsOf('ticket.updated').map(({ body }) => body.data))
    .toMatchObject([
      {
        ticket: { id: open, priority: 'high', customer: { email: 'helen@mail.example' } },
        change: { kind: 'priority', to: 'high' },
        by: { name: 'Ben' },
      },
    ]);
  expect(eventsOf('ticket.created')).toHaveLength(1);
  // Looks through the raw text of all requests so far, so that the subject would be found in any
  // event.
  expect(elsewhere.heard.map(({ raw }) => raw).join()).not.toContain('Secret');
});

test('an administrator chooses among the channels that they read, and keeps what others chose', async () => {
  const { app } = await addApp();
  const ada = server.join(organizationId, 'Ada', 'admin');
  const hidden = makeConversation([ann], { private: true, name: 'boss' });
  const open = makeConversation([ann, ben], { name: 'open' });
  const choose = (who: typeof ann, eventChannels: string[]) =>
    who.ask<IntegrationApp>('PATCH', `/apps/${app.id}`, { eventChannels });
  // Ada is an administrator, but the channel has Ann alone in it.
  expect((await choose(ada, [hidden])).status).toBe(404);
  await choose(ann, [hidden]);
  // The same channel is accepted from Ada now, because Ann has chosen it already; Ada merely sends
  // it back along with her own.
  expect((await choose(ada, [hidden, open])).body.eventChannels).toHaveLength(2);
  // Or she would read there what is said in the other one.
  const sendTo = (who: typeof ann, eventsUrl: string) =>
    who.ask('PATCH', `/apps/${app.id}`, { eventsUrl, events: [] });
  // While `hidden` is chosen, Ada may not send the events to a new address. Ann reads both
  // channels and may.
  expect((await sendTo(ada, `${elsewhere.address}/ada`)).status).toBe(403);
  expect((await sendTo(ann, `${elsewhere.address}/ann`)).status).toBe(200);
  // This is the address that Ann has just set, so nothing changes and Ada is not refused.
  expect((await sendTo(ada, `${elsewhere.address}/ann`)).status).toBe(200);
  // Leaving `hidden` out removes it, even though Ada cannot read it.
  expect((await choose(ada, [open])).body.eventChannels).toEqual([{ id: open }]);
  // Nobody chose it as what it is now.
  await ann.ask('PATCH', `/chat/conversations/${open}`, { private: true });
  expect((await appNamed(app.id))?.eventChannels).toEqual([]);
  const { body } = await ann.ask<MessagePage>('GET', `/chat/conversations/${open}/messages`);
  // Those in the channel are told by a system message which apps no longer hear it.
  expect(body.messages.at(-1)).toMatchObject({ kind: 'system', appsLeft: [app.name] });
});

test('a command goes to its app, whose answer everyone reads, or the person alone', async () => {
  const { app } = await addApp('Leads');
  const add = (name: string) =>
    ann.ask('POST', `/apps/${app.id}/commands`, {
      name,
      description: 'Look up a lead',
      url: `${elsewhere.address}/${name}`,
    });
  // Refused before the app has any command, with the same 409 as the second 'lead': a name can be
  // taken without an app having it.
  expect((await add('help')).status).toBe(409);
  expect((await add('lead')).status).toBe(200);
  expect((await add('lead')).status).toBe(409);
  const { data } = (await ben.ask<{ data: ChatCommand[] }>('GET', '/chat/commands')).body;
  // Taken from the end of the list, since other commands may stand before it.
  expect(data.at(-1)).toEqual({
    name: 'lead',
    description: 'Look up a lead',
    usageHint: null,
    app: { name: 'Leads' },
  });

  const channel = makeConversation([ann, ben], { name: 'sales' });
  // `clientKey` marks one typed command, so asking again with the same key means the same command
  // and not a new one.
  const run = (clientKey: string, name = 'lead') =>
    ben.ask<CommandAnswer>('POST', `/chat/conversations/${channel}/commands`, {
      name,
      text: 'bob',
      clientKey,
    });
  // Filtered by path, because `heard` still holds the events of the earlier tests.
  const asked = () => elsewhere.heard.filter(({ path }) => path === '/lead');
  elsewhere.answer = { status: 200, body: { text: 'Bob is cold.' } };
  // The app does not say who reads its answer, so it comes back as a note to Ben and is not
  // posted.
  expect((await run('first-key')).body).toEqual({ note: 'Bob is cold.', posted: false });
  // The answer was lost on its way.
  expect((await run('first-key')).body).toEqual({ note: 'Bob is cold.', posted: false });
  // The second request got the stored answer; the app was not asked again.
  expect(asked()).toHaveLength(1);
  expect(await messagesIn(channel)).toEqual([]);
  elsewhere.answer = { status: 200, body: { text: 'Bob is *warm*.', response_type: 'in_channel' } };
  expect((await run('second-key')).body).toEqual({ note: null, posted: true });
  expect(await messagesIn(channel)).toMatchObject([{ text: 'Bob is *warm*.', app: { name: 'Leads' } }]);

  // An empty answer is allowed: nothing to show yet, and the app can use `responseUrl` later.
  elsewhere.answer = { status: 200 };
  expect((await run('third-key')).body).toEqual({ note: null, posted: false });
  const responseUrl = String(asked().at(-1)?.body.responseUrl);
  const told = await ben.listen();
  // Waits for the event before the answer is posted, or it could slip by unheard.
  const next = told();
  expect((await postTo(responseUrl, { text: 'Bob bought.' })).status).toBe(204);
  expect((await next).type).toBe('command_answers');
  const late = async (who: typeof ben) =>
    (await who.ask<{ data: LateCommandAnswer[] }>('GET', '/chat/command-answers')).body.data;
  expect(await late(ben)).toMatchObject([{ app: 'Leads', text: 'Bob bought.', conversationId: channel }]);
  // Ann owns the organization and added the app, yet the answer is for Ben alone.
  expect(await late(ann)).toEqual([]);
  // One minute more than LATE_MS allows.
  moveClock(31 * 60_000);
  expect((await postTo(responseUrl, { text: 'Too late' })).status).toBe(404);

  elsewhere.answer = { status: 500 };
  expect(await run('fourth-key')).toMatchObject({
    status: 502,
    body: { error: { message: 'Leads answered with an error (500). Try again later.' } },
  });
  // Kept from the failed try, to show further down that its address still takes a late answer.
  const failed = String(asked().at(-1)?.body.responseUrl);
  // Whoever did not hear that it failed asks again, and so does the server.
  elsewhere.answer = { status: 200, body: { text: 'Bob is back.' } };
  // A failure is not stored as the answer: the same key asks the app once more, unlike 'first-key'
  // above.
  expect((await run('fourth-key')).body).toEqual({ note: 'Bob is back.', posted: false });
  expect((await postTo(failed, { text: 'Here at last.' })).status).toBe(204);
  // 'nobody' is not a visibility that the rule knows, so the answer counts as an error of the app.
  elsewhere.answer = { status: 200, body: { text: 'Bob', visibility: 'nobody' } };
  expect((await run('unreadable')).status).toBe(502);
  await ann.ask('DELETE', `/apps/${app.id}`);
  expect((await run('fifth-key')).status).toBe(404);
  // What it posted stays.
  expect(await messagesIn(channel)).toMatchObject([{ app: { name: 'Leads' } }]);
});
