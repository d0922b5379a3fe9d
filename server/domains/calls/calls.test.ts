/*
 * Plays whole calls against a test server, through the same routes that pages use. People ask with
 * their sign-in, while a device in a call asks with the `deviceKey` that starting or joining gave
 * it, so a test keeps the answer of each join to speak as that very device. Nobody waits for time
 * to go by: `pass` moves the clock and then ends what is over. Because silence counts from the
 * last beat, tests with long spans send beats in between for whoever has to stay.
 */
import { createServer } from 'node:http';
import { beforeEach, expect, test, vi } from 'vitest';
import { accountOfToken, endSession } from '#server/core/accounts.ts';
import { moveClock } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import { closeStreamsOf } from '#server/core/event-streams.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { type Asking, makeConversation } from '#server/domains/chat/public/testing.ts';
import type { Call, CallBeat, CallCard, LiveCall, RingablePeople } from '#shared/records/calls.ts';
import type { MessagePage } from '#shared/records/chat.ts';
import type { RoomEvent } from '#shared/records/media-rooms.ts';
import type { NotificationItem } from '#shared/records/notifications.ts';
import { listenAnywhere } from '../../../tests/support/ports.ts';
import { endWhatIsOver } from './minding.ts';

const server = openTestServer();
type Person = Asking;

let ann: Person;
let ben: Person;
let cat: Person;
let gus: Person;
// Each test gets an organization and people of its own, but the database stays, so calls that
// earlier tests left running are still there when `pass` ends what is over.
beforeEach(() => {
  const organizationId = server.organization();
  [ann, ben, cat] = ['Ann', 'Ben', 'Cat'].map((name) => server.join(organizationId, name)) as [
    Person,
    Person,
    Person,
  ];
  gus = server.join(organizationId, 'Gus', 'guest');
});

const talk = (...people: Person[]) =>
  makeConversation(people, { kind: people.length > 2 ? 'group' : 'direct' });
/**
 * `more` can hold `ring`, the people to ring. Without it, the small conversations here ring
 * everyone else in them.
 */
const start = async ({ ask }: Person, conversationId: string, more: object = {}) =>
  (await ask<Call>('POST', '/calls', { conversationId, ...more })).body;
/**
 * Each join gives a new device key, also to somebody who is in the call already, and the key from
 * before then counts as moved.
 */
const join = async ({ ask }: Person, { id }: Call) => (await ask<Call>('POST', `/calls/${id}/join`)).body;
const read = async ({ ask }: Person, { id }: Call) => (await ask<Call>('GET', `/calls/${id}`)).body;
/**
 * Goes by name, so two people of the same name in one call would become one entry.
 */
const states = ({ people }: Call) => Object.fromEntries(people.map(({ name, state }) => [name, state]));
const messagesIn = async ({ ask }: Person, id: string) =>
  (await ask<MessagePage>('GET', `/chat/conversations/${id}/messages`)).body.messages;
/**
 * The newest message with a card counts, as a conversation can have had several calls. Undefined
 * if it had none.
 */
const cardIn = async (person: Person, conversationId: string): Promise<CallCard | undefined> =>
  (await messagesIn(person, conversationId)).findLast(({ call }) => call)?.call;
/**
 * Asks as the page of a call does: the key in the path is all that tells who it is, with no
 * sign-in sent along. An answer that is not JSON gives an undefined body, so that its status can
 * still be checked.
 */
const byKey = async <Answer>({ deviceKey }: Call, method: string, path = '', body?: object) => {
  const answer = await server.fetch(`/api/c/${deviceKey}${path}`, {
    method,
    headers: { 'x-ketto-request': '1' },
    ...(body && { body: JSON.stringify(body) }),
  });
  return { status: answer.status, body: (await answer.json().catch(() => undefined)) as Answer };
};
const beat = (call: Call) => byKey<CallBeat>(call, 'POST', '/beat', { camera: false });
function pass(ms: number): void {
  // The clock goes first, as the sweep judges by the new time. One long step also skips whatever
  // beats would have come within it, so spans over 100 seconds are split where somebody has to
  // stay.
  moveClock(ms);
  endWhatIsOver();
}

test('it rings, is answered, and ends for both when one hangs up', async () => {
  const place = talk(ann, ben);
  const next = await ben.listen();
  const call = await start(ann, place);
  expect(call).toMatchObject({ title: 'Ben', callOnly: false, answeredAt: null });
  // The key becomes part of a path, so it may hold just characters that need no escaping there.
  expect(call.deviceKey).toMatch(/^[\w-]{43}$/);
  expect(states(call)).toEqual({ Ann: 'joined', Ben: 'ringing' });
  // The ring may be any of these three events, so the test does not depend on their order.
  const heard = [await next(), await next(), await next()];
  expect(heard).toContainEqual({ type: 'call', action: 'ring', callId: call.id, conversationId: place });
  // One person, not two: whoever is still ringing does not count as talking.
  expect(await cardIn(ben, place)).toEqual({ id: call.id, status: 'live', people: 1, minutes: null });

  const his = await join(ben, call);
  expect(states(his)).toEqual({ Ann: 'joined', Ben: 'joined' });
  expect(his.answeredAt).not.toBeNull();
  // Each change of a running call raises `changes`, so the higher number belongs to the later
  // state.
  expect(his.changes).toBeGreaterThan(call.changes);
  await byKey(his, 'POST', '/leave', { hangUp: true });
  expect(await read(ann, call)).toMatchObject({ reason: 'hung_up', live: null });
  // No clock was moved here, and the card still shows one minute.
  expect(await cardIn(ann, place)).toMatchObject({ status: 'ended', minutes: 1 });
  // It was no news, so nothing of it is unread.
  const news = await ben.ask<{ data: NotificationItem[] }>('GET', '/notifications');
  expect(news.body.data).toEqual([]);
});

test('who lets it ring has missed it, and is told once the caller has given up', async () => {
  const place = talk(ann, ben);
  const call = await start(ann, place);
  // 44 seconds still ring and 46 do not, so the two steps close in on the end of the ringing from
  // both sides.
  pass(44_000);
  await beat(call);
  expect(states(await read(ann, call))).toEqual({ Ann: 'joined', Ben: 'ringing' });
  pass(2000);
  expect(await read(ann, call)).toMatchObject({ endedAt: null, aloneSince: expect.any(String) });
  expect(states(await read(ann, call))).toEqual({ Ann: 'joined', Ben: 'missed' });
  pass(60_000);
  // Ann's last beat was at 44 seconds. Without this one at 106, she would have been silent for 123
  // seconds at the next step, and would be out for that instead of for being alone, which by then
  // has lasted 121.
  await beat(call);
  pass(61_000);
  expect(await read(ann, call)).toMatchObject({ reason: 'alone' });
  expect(await cardIn(ben, place)).toMatchObject({ status: 'missed' });
  // `endCall` is what tells of a missed call, and just when nobody ever answered. So the news
  // comes with the end of the call, not when the ringing stops.
  const news = await ben.ask<{ data: NotificationItem[] }>('GET', '/notifications');
  expect(news.body.data.map(({ kind, message }) => [kind, message?.text])).toEqual([
    ['direct', 'Missed call'],
  ]);
});

test('a device that is silent for 100 seconds is out, but not one that has the call on hold', async () => {
  const place = talk(ann, ben, cat);
  const call = await start(ann, place);
  const his = await join(ben, call);
  const hers = await join(cat, call);
  await byKey(his, 'POST', '/hold', { on: true });
  pass(60_000);
  // At the next check Ann has been silent for 41 seconds and Cat for 101, which is over the limit.
  // Ben has been silent just as long as Cat, but holds the call.
  await beat(call);
  pass(41_000);
  expect(states(await read(ann, call))).toEqual({ Ann: 'joined', Ben: 'joined', Cat: 'missed' });
  // Here `ended` speaks of Cat's device: the call itself goes on with Ann and Ben.
  expect((await beat(hers)).body).toMatchObject({ ended: true, reason: 'lost' });
  // Nobody can come back to it from a sign-in that has ended.
  write(() => run(sql`delete from sessions where userId = ${ben.userId}`));
  pass(90_000);
  await beat(call);
  pass(11_000);
  expect(states(await read(ann, call))).toMatchObject({ Ben: 'missed' });
});

test('whoever closes the page is out soon, unless it was only loaded anew', async () => {
  const call = await start(ann, talk(ann, ben));
  const close = (his: Call) => byKey(his, 'POST', '/beat', { isClosing: true });
  // Closing leaves 20 seconds to come back. The join that follows counts as a new sign of life, so
  // 21 seconds later Ben is still in.
  await close(await join(ben, call));
  const his = await join(ben, call);
  pass(21_000);
  expect(states(await read(ann, call))).toEqual({ Ann: 'joined', Ben: 'joined' });
  // This time nobody comes back: after 19 seconds Ben is in, after 21 he is out. Ann needs no
  // beat, as the whole test takes 42 seconds.
  await close(his);
  pass(19_000);
  expect(states(await read(ann, call))).toMatchObject({ Ben: 'joined' });
  pass(2000);
  expect(states(await read(ann, call))).toMatchObject({ Ben: 'missed' });
});

test('a second device takes the call over, and what the first one says then counts for nothing', async () => {
  const call = await start(ann, talk(ann, ben));
  const first = await join(ben, call);
  await join(ben, call);
  expect((await beat(first)).body).toMatchObject({ ended: true, reason: 'moved' });
  // Ben's hanging up would end a call of two, so both still being in it shows that the old device
  // was not heard.
  await byKey(first, 'POST', '/leave', { hangUp: true });
  expect(states(await read(ann, call))).toEqual({ Ann: 'joined', Ben: 'joined' });
  write(() => run(sql`delete from sessions where userId = ${ben.userId}`));
  expect((await byKey(first, 'GET')).status).toBe(403);
});

test('the others let go of a page at once when its sign-in ends', async () => {
  const call = await start(ann, talk(ann, ben));
  await join(ben, call);
  const response = await server.fetch(`/api/c/${call.deviceKey}/signals`);
  const reader = response.body?.pipeThrough(new TextDecoderStream()).getReader();
  // Takes each read for one event and looks at its first data line. Once the stream has ended, it
  // gives null.
  const next = async () => {
    const { value } = (await reader?.read()) ?? {};
    return JSON.parse(/^data: (.+)$/m.exec(value ?? '')?.[1] ?? 'null') as RoomEvent;
  };
  const names = (event: RoomEvent) => event.type === 'people' && event.people.map(({ name }) => name);
  expect(await next()).toMatchObject({ type: 'welcome' });
  expect(names(await next())).toEqual(['Ann', 'Ben']);
  // The names stay the same, but joining again sends an event, which has to be read here so that
  // the next read gets the one after the sign-in ends.
  const his = await join(ben, call);
  expect(names(await next())).toEqual(['Ann', 'Ben']);
  // Opens Ben's stream and leaves it open, for `closeStreamsOf` to have something to close.
  await server.fetch(`/api/c/${his.deviceKey}/signals`);
  const { sessionId = '' } = accountOfToken(ben.token) ?? {};
  endSession(sessionId);
  closeStreamsOf(sessionId);
  expect(names(await next())).toEqual(['Ann']);
});

test('a media service is told who is out of a call without having left it', async () => {
  const removed: string[] = [];
  // Stands in for LiveKit: it notes the identity in each request to remove somebody, and answers
  // every request with an empty object.
  const service = createServer((request, response) => {
    if (request.url?.endsWith('/RemoveParticipant')) {
      request.on('data', (body: Buffer) =>
        removed.push((JSON.parse(`${body}`) as { identity: string }).identity),
      );
    }
    response.setHeader('content-type', 'application/json').end('{}');
  });
  const port = await listenAnywhere(service);
  // The calls of other tests are no business of this service.
  pass(300_000);
  pass(300_000);
  const before = settings.liveKit;
  const url = `ws://127.0.0.1:${port}`;
  // The settings are shared by all tests of this file, so they are put back even when an
  // expectation fails.
  settings.liveKit = { url, key: 'key', secret: 'a secret of 32 letters at least.' };
  try {
    const call = await start(ann, talk(ann, ben, cat));
    await join(ben, call);
    pass(60_000);
    await beat(call);
    pass(41_000);
    // The request goes out after the write and nobody waits for it, so the test looks again for up
    // to five seconds.
    await vi.waitFor(() => expect(removed).toContain(ben.membershipId), 5000);
    expect(removed).not.toContain(ann.membershipId);
  } finally {
    settings.liveKit = before;
    service.close();
  }
});

test('two calls become one, and those who come along follow', async () => {
  const [first, second] = [talk(ann, ben), talk(cat, ben)];
  const withAnn = await start(ann, first);
  const hers = await start(cat, second);
  const held = await join(ben, hers);
  await byKey(held, 'POST', '/hold', { on: true });
  const his = await join(ben, withAnn);
  const merge = () => ben.ask<Call>('POST', `/calls/${his.id}/merge`, { from: hers.id });
  const merged = await merge();
  // By the second merge Cat's call has already ended. The same number of changes shows that
  // nothing was written again.
  expect((await merge()).body.changes, 'a lost answer changes nothing').toBe(merged.body.changes);
  expect(states(merged.body)).toEqual({ Ann: 'joined', Ben: 'joined', Cat: 'joined' });
  expect((await byKey<Call>(hers, 'GET')).body).toMatchObject({ reason: 'merged', mergedInto: his.id });
  // She does not know the conversation between the two.
  expect(await join(cat, withAnn)).toMatchObject({
    title: 'Ann, Ben',
    callOnly: true,
    addedBy: { name: 'Ben' },
  });
  // Of three only one goes, and two minutes later the last one is alone no longer.
  await ben.ask('POST', `/calls/${his.id}/leave`, { hangUp: true });
  // Unlike in the first test, hanging up does not end it here although two are left, since three
  // people have come to this call.
  await cat.ask('POST', `/calls/${his.id}/leave`, { hangUp: true });
  expect(await read(ann, withAnn)).toMatchObject({ endedAt: null, aloneSince: expect.any(String) });
  pass(90_000);
  // Keeps Ann's silence at 31 seconds, while she has been alone for 121.
  await beat(withAnn);
  pass(31_000);
  expect(await read(ann, withAnn)).toMatchObject({ reason: 'alone' });
});

test('guests come to a call, and begin or change none', async () => {
  const channel = makeConversation([ann, ben, gus]);
  expect((await gus.ask('POST', '/calls', { conversationId: channel })).status).toBe(403);
  const call = await start(ann, channel);
  expect(states(call)).toEqual({ Ann: 'joined', Ben: 'ringing', Gus: 'ringing' });
  // Gus has to be in the call before he asks to add Cat. Otherwise the 403 could come from his
  // absence rather than from his being a guest.
  await join(gus, call);
  const more = { membershipIds: [cat.membershipId] };
  expect((await gus.ask('POST', `/calls/${call.id}/people`, more)).status).toBe(403);
  // Whoever starts one where one runs comes to that.
  expect((await start(ben, channel)).id).toBe(call.id);
  const found = await gus.ask<LiveCall>('GET', `/calls?conversationId=${channel}`);
  expect(found.body.call).toMatchObject({ id: call.id });
  // In a direct conversation, where nobody knows him, he cannot be called.
  const other = await start(cat, talk(cat, ben));
  const him = { membershipIds: [gus.membershipId] };
  expect((await cat.ask('POST', `/calls/${other.id}/people`, him)).status).toBe(403);
});

test('in larger channels it rings for those who are picked, and only for people of the channel', async () => {
  const many = Array.from({ length: 9 }, (_, at) => server.join(ann.organizationId, `P${at}`));
  const channel = makeConversation([ann, ben, ...many]);
  const ringable = await ann.ask<RingablePeople>('GET', `/calls/ringable?conversationId=${channel}`);
  expect(ringable.body.all).toBe(false);
  // The channel has eleven members, and Ann does not ring herself.
  expect(ringable.body.people).toHaveLength(10);
  const stranger = await ann.ask('POST', '/calls', { conversationId: channel, ring: [cat.membershipId] });
  expect(stranger.status).toBe(422);
  expect(states(await start(ann, channel, { ring: [ben.membershipId] }))).toEqual({
    Ann: 'joined',
    Ben: 'ringing',
  });
});

test('a call follows people into another organization', async () => {
  const place = talk(ann, ben);
  // The same user with a second membership. `identity` still has to be the membership in the
  // call's organization, as that is the one the call knows Ben by.
  const elsewhere = server.join(server.organization(), 'Ben', 'staff', ben.userId);
  const call = await start(ann, place);
  expect(await read(elsewhere, call)).toMatchObject({ identity: ben.membershipId });
  expect((await join(elsewhere, call)).deviceKey).toBeDefined();
  const stranger = server.join(server.organization(), 'Olga');
  expect((await stranger.ask('GET', `/calls/${call.id}`)).status).toBe(404);
});

test('a page that opens while it rings rings too', async () => {
  const call = await start(ann, talk(ann, ben));
  const next = await ben.listen();
  // Ben began to listen after the ring was sent, so the server has to tell him of it again, and
  // first of all.
  expect(await next()).toMatchObject({ type: 'call', action: 'ring', callId: call.id });
});

test('whoever goes on with the call in another page has stopped sharing the screen of the first', async () => {
  const call = await start(ann, talk(ann, ben));
  await join(ben, call);
  await ben.ask('POST', `/calls/${call.id}/present`, { kind: 'screen' });
  // Ann's joining again is the counterpart: it leaves Ben's screen alone, and just his own second
  // join clears it.
  await join(ann, call);
  expect(await read(ann, call)).toMatchObject({ presenting: { kind: 'screen' } });
  expect(await join(ben, call)).toMatchObject({ presenting: null });
});
