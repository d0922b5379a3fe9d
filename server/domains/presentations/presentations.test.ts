/*
 * Plays presentations through HTTP from both sides: the presenter's routes with a member's token,
 * and the open addresses under /api/p as a stranger would call them. Each test gets a new
 * organization with two members and a guest, while the server is shared. Most begin with present,
 * which uploads a file and starts a presentation, and go on with come, which joins by a code or
 * key and answers the addresses to follow by. The room is heard through enter, which reads its
 * event stream one event at a time. Time is moved by passTime rather than waited for.
 */
import { randomUUID } from 'node:crypto';
import { beforeEach, expect, test, vi } from 'vitest';
import { jobs } from '#server/core/jobs.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { type Asking, makeConversation, say } from '#server/domains/chat/public/testing.ts';
import type { MessagePage } from '#shared/records/chat.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type { RoomEvent } from '#shared/records/media-rooms.ts';
import type {
  Presentation,
  PresentationJoin,
  PresentationLive,
  PresentationPeople,
  PresentationViewer,
} from '#shared/records/presentations.ts';
import { PRESENTER_HEADER } from '#shared/vocabulary/presentations.ts';

const server = openTestServer();
let ann: Asking;
let ben: Asking;
let gus: Asking;
beforeEach(() => {
  const organizationId = server.organization();
  ann = server.join(organizationId, 'Ann');
  ben = server.join(organizationId, 'Ben');
  gus = server.join(organizationId, 'Gus', 'guest');
});

/**
 * The file is the raw body and its name a header, so this goes through fetch with the token set by
 * hand.
 */
async function upload({ token }: Asking): Promise<string> {
  const headers = {
    authorization: `Bearer ${token}`,
    'x-ketto-request': '1',
    'x-file-name': 'Autumn plan.pdf',
  };
  const answer = await server.fetch('/api/v1/files', { method: 'POST', headers, body: '%PDF-1.7' });
  return ((await answer.json()) as FileInfo).id;
}
/**
 * Uploads a file for the presenter unless one is given. The key of the link is what follows /p/ in
 * it, and the path is that of the presenter's own routes.
 */
async function present(
  who = ann,
  fileId?: string,
): Promise<Presentation & { path: string; linkKey: string }> {
  const about = { fileId: fileId ?? (await upload(who)), pages: 4 };
  const { body } = await who.ask<Presentation>('POST', '/presentations', about);
  return { ...body, path: `/presentations/${body.id}`, linkKey: body.link?.split('/p/')[1] ?? '' };
}
/**
 * A stranger unless somebody is given; then their token goes along, which decides whether a
 * member's key is theirs.
 */
const come = async (key: string, name = 'Zoe', who?: Asking) => {
  const headers = { 'x-ketto-request': '1', ...(who && { authorization: `Bearer ${who.token}` }) };
  const request = { method: 'POST', headers, body: JSON.stringify({ name }) };
  return (await (await server.fetch(`/api/p/${key}/join`, request)).json()) as PresentationJoin;
};
const statusOf = async (path: string) => (await server.fetch(path)).status;
/**
 * The newest message with a card, as this person sees it; what the card holds depends on who reads
 * it.
 */
const cardIn = async ({ ask }: Asking, id: string) =>
  (await ask<MessagePage>('GET', `/chat/conversations/${id}/messages`)).body.messages.findLast(
    ({ presentation }) => presentation,
  );
/**
 * The state of a page with nothing blacked out or marked, for a given slide; the rest can be
 * overridden.
 */
const state = (slide: number, more: object = {}) => ({ slide, black: false, marks: {}, ...more });

test('anybody follows by code or link, until the presenter ends it', async () => {
  const { code, linkKey, path } = await present();
  // Six characters without I, L, O, 0 and 1, which are easily mistaken for each other.
  expect(code).toMatch(/^[A-HJKMNP-Z2-9]{6}$/);
  for (const key of [code, linkKey]) {
    expect(await (await server.fetch(`/api/p/${key}`)).json()).toEqual({
      title: 'Autumn plan',
      presenter: 'Ann',
    });
  }
  const { fileUrl, stateUrl, state: first } = await come(code);
  expect(first).toEqual(state(0));
  // Codes are guessed at, so nothing that goes on depends on them.
  expect(stateUrl + fileUrl).not.toContain(code);
  expect(await (await server.fetch(fileUrl)).text()).toBe('%PDF-1.7');

  const before = await server.fetch(stateUrl);
  // The tag of the first answer is sent each time: it gives 304 while nothing has changed, and the
  // whole state once the slide has.
  const known = { headers: { 'if-none-match': before.headers.get('etag') ?? '', 'accept-encoding': 'gzip' } };
  expect((await server.fetch(stateUrl, known)).status).toBe(304);
  await ann.ask('PUT', `${path}/state`, state(2));
  const after = await server.fetch(stateUrl, known);
  // Asked for with gzip, the body arrives packed and is unpacked here by hand.
  const unpacked = after.body?.pipeThrough(new DecompressionStream('gzip'));
  expect(await new Response(unpacked).json()).toEqual(state(2));

  const presenterIs = async () => (await server.fetch(stateUrl, known)).headers.get(PRESENTER_HEADER);
  // Reading the list of people counts as hearing from the presenter, so the header is absent right
  // after it and says silent seven seconds later.
  await ann.ask('GET', `${path}/people`);
  expect(await presenterIs()).toBeNull();
  passTime(7000);
  expect(await presenterIs()).toBe('silent');

  expect((await ann.ask('DELETE', path)).status).toBe(204);
  // The end closes the ways in as well as the addresses already handed out.
  const doors = [stateUrl, fileUrl, `/api/p/${code}`, `/api/p/${linkKey}`];
  expect(await Promise.all(doors.map(statusOf))).toEqual([404, 404, 404, 404]);
  expect((await ann.ask('PUT', `${path}/state`, state(1))).status).toBe(404);
});

test('whoever types wrong codes has to wait, and a hall that types right ones does not', async () => {
  const { code, linkKey } = await present();
  const ended = await present(ben);
  await ben.ask('DELETE', ended.path);
  const ask = (key: string, times: number) =>
    Promise.all(Array.from({ length: times }, () => statusOf(`/api/p/${key}`)));
  // Three times the hundred wrong tries that a network has in a minute, to show that right codes
  // use up none.
  expect(new Set(await ask(code, 300))).toEqual(new Set([200]));
  // The code of an ended presentation leads nowhere, but is not counted as wrong either.
  expect(new Set(await ask(ended.code, 300))).toEqual(new Set([404]));
  // Has to come before the wrong codes, since nobody joins by code from this network after them.
  const { stateUrl } = await come(code);
  // A hundred wrong codes are let through to a 404, and the next one is refused.
  expect((await ask('AAAAAA', 101)).at(-1)).toBe(429);
  // Nobody learns then which code is right; those who follow notice nothing.
  expect(await statusOf(`/api/p/${code}`)).toBe(429);
  expect(await Promise.all([stateUrl, `/api/p/${linkKey}`].map(statusOf))).toEqual([200, 200]);
  // Just over the minute for which wrong codes are remembered.
  passTime(61_000);
  expect(await statusOf(`/api/p/${code}`)).toBe(200);
});

test('members come by the invitation that they read, and not any more once they left the team', async () => {
  const { id, path } = await present();
  const viewer = (who: Asking) => who.ask<PresentationViewer>('POST', `${path}/viewer`);
  expect((await viewer(ben)).status).toBe(404);
  // Ben is not in the channel, and Ann is not in the private conversation, so she cannot post
  // there.
  const [channel, elsewhere] = [makeConversation([ann, gus]), makeConversation([ben], { private: true })];
  const invite = (conversationIds: string[], membershipIds: string[] = []) =>
    ann.ask('POST', `${path}/invite`, { conversationIds, membershipIds, clientKey: 'once-only' });
  expect((await invite([channel, elsewhere])).status).toBe(404);
  // The channel alone would have been fine, but the refused invitation left no card there for Gus
  // to come by.
  expect((await viewer(gus)).status).toBe(404);
  // The second round repeats the client key: it answers the same counts, and the channel still
  // holds one message below.
  for (const _ of [1, 2]) {
    expect((await invite([channel], [ben.membershipId])).body).toEqual({ conversations: 1, people: 1 });
  }
  const { messages } = (await gus.ask<MessagePage>('GET', `/chat/conversations/${channel}/messages`)).body;
  expect(messages).toMatchObject([
    { text: 'Ann is hosting a meeting: Autumn plan', presentation: { id, live: true, title: 'Autumn plan' } },
  ]);
  // It leads the presenter back, and nobody else.
  expect(messages[0]?.presentation).not.toHaveProperty('file');
  expect((await cardIn(ann, channel))?.presentation?.file).toMatchObject({ name: 'Autumn plan.pdf' });
  const { people } = (await ann.ask<PresentationPeople>('GET', `${path}/people`)).body;
  expect(people.map(({ name }) => name)).toEqual(['Ben']);

  const { body: hers } = await viewer(gus);
  expect(hers).toMatchObject({ name: 'Gus', join: { state: state(0) } });
  expect(await statusOf(hers.join.stateUrl)).toBe(200);
  // The page was loaded anew: they are still themselves. Whoever got its address from them is not.
  const self = { identity: `m-${gus.membershipId}`, name: 'Gus' };
  // He has joined twice by now, by the card and by its key, yet is listed once, since both give
  // the same identity.
  expect(await peopleFrom(await come(hers.key, 'Gus', gus))).toMatchObject([{ name: 'Ann' }, self]);
  // Ben's session is not the one that the key was made for, so he gets a stranger's identity and
  // the name he typed.
  const passedOn = await peopleFrom(await come(hers.key, 'Zoe', ben));
  expect(passedOn).toMatchObject([
    { name: 'Ann' },
    self,
    { identity: expect.stringMatching(/^g-/), name: 'Zoe' },
  ]);

  const remind = () => ann.ask('POST', `${path}/nudge`, { membershipId: ben.membershipId });
  expect([(await remind()).status, (await remind()).status]).toEqual([204, 429]);
  // One second more than the two minutes between reminders.
  passTime(121_000);
  expect((await remind()).status).toBe(204);

  const { endMembership } = await import('#server/domains/people/public/end-membership.ts');
  const { write } = await import('#server/core/database.ts');
  write(() => endMembership(gus.membershipId));
  // The key went with the membership, although the presentation is still running.
  expect(await statusOf(hers.join.stateUrl)).toBe(404);
  await ann.ask('DELETE', path);
  // The card stays on its message and only stops being live.
  expect((await cardIn(ann, channel))?.presentation?.live).toBe(false);
  expect((await viewer(ben)).status).toBe(404);
});

test('it ends ten minutes after the presenter was last heard of, and has its file until then', async () => {
  // The background jobs run during this test, and are stopped at its end.
  const stop = jobs.start?.();
  const talk = makeConversation([ann]);
  const fileId = await upload(ann);
  const { body: message } = await say(ann, talk, 'The plan', { fileIds: [fileId] });
  const { path, linkKey } = await present(ann, fileId);
  // The message that carried the file is deleted while it is presented, and followers can still
  // load it.
  await ann.ask('DELETE', `/chat/messages/${message.id}`);
  const { fileUrl } = await come(linkKey);
  expect(await statusOf(fileUrl)).toBe(200);
  passTime(9 * 60_000);
  // At 9 minutes. The heartbeat starts Ann's ten minutes anew.
  expect((await ann.ask('POST', `${path}/heartbeat`, { listeners: 1 })).body).toEqual({ ended: false });
  // The page was closed, and opens again in the last minute.
  passTime(9.2 * 60_000);
  // At 18.2 minutes. Ben is not heard of again after this.
  const left = await present(ben);
  passTime(0.5 * 60_000);
  // At 18.7 minutes, 9.7 after the heartbeat: opening the page counts as being heard of too.
  expect((await ann.ask('GET', path)).status).toBe(200);
  passTime(9.7 * 60_000);
  // At 28.4 minutes Ben has been silent for 10.2 and Ann for 9.7, so only his has ended. The end
  // follows the clock with some delay, hence the waiting.
  await vi.waitFor(async () => expect(await statusOf(`/api/p/${left.linkKey}`)).toBe(404));
  expect(await statusOf(fileUrl)).toBe(200);
  // Now Ann has been silent for about 10.7 minutes.
  passTime(61_000);
  await vi.waitFor(async () => expect(await statusOf(fileUrl)).toBe(404));
  expect((await ann.ask('POST', `${path}/heartbeat`, { listeners: 1 })).status).toBe(404);
  stop?.();
});

test('it goes on while the presenter is at work in another organization of theirs', async () => {
  const { path, code } = await present();
  const other = server.organization();
  // The same user with another membership, which is what her requests now come from.
  const elsewhere = server.join(other, 'Ann', 'staff', ann.userId);
  const { membershipId } = server.join(other, 'Olga');
  const beat = await elsewhere.ask('POST', `${path}/heartbeat`, { listeners: 1 });
  expect(beat.body).toEqual({ ended: false });
  const olga = { conversationIds: [], membershipIds: [membershipId], clientKey: 'once-only' };
  // Olga belongs to the organization where Ann is at work now, but not to that of the
  // presentation.
  expect((await elsewhere.ask('POST', `${path}/invite`, olga)).status).toBe(409);
  expect((await elsewhere.ask('DELETE', path)).status).toBe(204);
  expect(await statusOf(`/api/p/${code}`)).toBe(404);
});

type Room = { next: () => Promise<RoomEvent>; leave: () => Promise<void> };
/**
 * Takes each chunk of the stream for one event and parses its data line; a chunk without one gives
 * an empty object. Whoever enters has to leave, or the stream stays open.
 */
async function enter({ url, token }: PresentationLive): Promise<Room> {
  const answer = await server.fetch(`${url}/${token}/signals`);
  const reader = answer.body?.pipeThrough(new TextDecoderStream()).getReader();
  return {
    next: async () =>
      JSON.parse(/data: (.+)/.exec((await reader?.read())?.value ?? '')?.[1] ?? '{}') as RoomEvent,
    leave: async () => reader?.cancel(),
  };
}

async function peopleFrom({ live }: PresentationJoin) {
  if (!live) throw new Error('There is no room.');
  const { next, leave } = await enter(live);
  // The welcome comes first and is passed over; the list of people follows it.
  await next();
  const event = await next();
  await leave();
  return event.type === 'people' ? event.people : [];
}

test('the room has twelve places; who speaks there, the presenter decides', async () => {
  const { live, linkKey, path } = await present();
  if (!live) throw new Error('There is no room.');
  const host = await enter(live);
  expect([await host.next(), await host.next()]).toMatchObject([
    { type: 'welcome' },
    { people: [{ identity: 'presenter', name: 'Ann', mayPublish: true }] },
  ]);
  const others: PresentationJoin[] = [];
  // One after the other, so that it is certain who comes last. The presenter has one of the twelve
  // places, which leaves eleven: the twelfth to come gets no live part.
  for (let count = 0; count < 12; count++) others.push(await come(linkKey));
  expect(others.map(({ live: way }) => way !== undefined)).toEqual([...Array(11).fill(true), false]);

  const follow = async () => {
    const event = await host.next();
    return event.type === 'people' ? event.people : [];
  };
  let people = await follow();
  // Arrivals are told one by one, so the events are read until the list is full; otherwise later
  // reads would lag behind.
  while (people.length < 12) people = await follow();
  const [, zoe, max] = people.map(({ identity }) => identity);
  // Reads exactly one event, so it has to be called once after each change and not more, or it
  // would wait for an event that does not come.
  const speakers = async () =>
    (await follow()).filter(({ mayPublish }) => mayPublish).map(({ identity }) => identity);
  const openTo = (on: boolean) => ann.ask('POST', `${path}/open-mic`, { on });
  const word = (identity: string | undefined, allow: boolean) =>
    ann.ask('POST', `${path}/speakers`, { identity, allow });
  await word(zoe, true);
  expect(await speakers()).toEqual(['presenter', zoe]);
  await openTo(true);
  expect(await speakers()).toHaveLength(12);
  // A word about one person outweighs the open microphone: the others may still speak.
  await word(max, false);
  expect(await speakers()).not.toContain(max);
  // What a page saved of it does not count.
  await ann.ask('PUT', `${path}/state`, state(0));
  // The saved state says nothing of the microphone, yet it is still open.
  expect((await ann.ask<Presentation>('GET', path)).body.state).toEqual(state(0, { openMic: true }));
  await host.leave();
  await openTo(false);
  const again = (await ann.ask<Presentation>('GET', path)).body;
  expect(again.state).toEqual(state(0));
  // Comes in anew after the microphone was closed, with nobody listening as presenter: what was
  // decided about zoe and max has outlasted both.
  const second = await enter(again.live ?? live);
  await second.next();
  expect(await second.next()).toMatchObject({
    people: expect.arrayContaining([
      expect.objectContaining({ identity: zoe, mayPublish: true }),
      expect.objectContaining({ identity: max, mayPublish: false }),
    ]),
  });
  const unknown = { identity: 'presenter', allow: false };
  // Presenters cannot take the word from themselves.
  expect((await ann.ask('POST', `${path}/speakers`, unknown)).status).toBe(422);

  // Presenting from another window, the first one is told.
  await ann.ask('GET', path);
  expect(await second.next()).toEqual({ type: 'over', why: 'moved' });
  // A token that belongs to nobody does not open the stream.
  expect(await statusOf(`/api/present/${randomUUID()}/signals`)).toBe(403);
});
