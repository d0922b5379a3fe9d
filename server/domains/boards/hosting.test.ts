/*
 * Runs the board routes against one test server, from creating a board to sharing, joining,
 * finishing and taking people off it. Signed-in members speak through `person.ask`, while whatever
 * happens on an open board goes through `ask` with a key in the path. Such a key comes from
 * opening the board as a member or from joining with a code or link. Server, organization, Ann and
 * Ben are shared by the tests, so each test that needs a board makes its own and changes the
 * membership only of people it joined itself.
 */
import { randomUUID } from 'node:crypto';
import { expect, onTestFinished, test } from 'vitest';
import { write } from '#server/core/database.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import { giveRole } from '#server/domains/people/public/members.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { idOf, makeItem } from '#shared/boards/testing.ts';
import type {
  BoardLink,
  BoardList,
  BoardPerson,
  BoardShareState,
  BoardSnapshot,
  ItemOf,
  JoinedBoard,
  OpenedBoard,
} from '#shared/records/boards.ts';
import type { BoardRole } from '#shared/vocabulary/boards.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import type { MemberRole } from '#shared/vocabulary/membership.ts';
import { calendarPages } from './calendar.ts';
import { limits } from './limits.ts';
import { linkNote } from './links.ts';

/**
 * Ann has to be the owner, because a later test expects her, and not Ben, to become host once a
 * board's last host has left.
 */
const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann', 'owner');
const ben = server.join(organizationId, 'Ben');
type Person = typeof ann;

/**
 * `request` is spread last, so it can replace the title and format. The status is dropped here, so
 * a test that expects a refusal has to call `person.ask` itself.
 */
const newBoard = async (person: Person, request: object = {}): Promise<string> => {
  const body = { title: 'Plans', format: 'blank', ...request };
  return (await person.ask<{ id: string }>('POST', '/boards', body)).body.id;
};
/**
 * Opening does more than hand out the key: it puts the person on the board's list, which the tests
 * on roles and removal build on.
 */
const keyFor = async (person: Person, boardId: string) =>
  (await person.ask<OpenedBoard>('POST', `/boards/${boardId}/open`)).body.key;

/**
 * Without a body this is a GET, with one a POST; only PATCH has to be named. Each call carries a
 * fresh batch key, so sending the same change twice counts as two batches. `Body` is a cast that
 * nothing checks at run time.
 */
async function ask<Body>(path: string, body?: unknown, method = body === undefined ? 'GET' : 'POST') {
  const response = await server.fetch(`/api/j${path}`, {
    method,
    headers: { 'x-ketto-request': '1', 'x-batch-key': randomUUID() },
    body: body === undefined ? null : JSON.stringify(body),
  });
  // Read as text first, since a 204 has an empty body and `JSON.parse('')` would throw.
  const text = await response.text();
  return { status: response.status, body: (text ? JSON.parse(text) : undefined) as Body };
}
const snapshot = async (key: string) => (await ask<BoardSnapshot>(`/${key}/snapshot`)).body;
const change = async (key: string, settings: object) =>
  (await ask(`/${key}/board`, settings, 'PATCH')).status;
const share = async (person: Person, boardId: string, settings: object = {}) =>
  (await person.ask<BoardShareState>('POST', `/boards/${boardId}/share`, settings)).body;
/**
 * With the random default, two joins under one name are two people. Passing the same `clientKey`
 * again stands for a retry after a lost answer.
 */
const join = (key: string, name: string, clientKey: string = randomUUID()) =>
  ask<JoinedBoard>('/join', { key, name, clientKey });

/** A board with its code. */
async function openBoard(visitorMode = 'notes') {
  // Ann makes the board and so is its host. `host` is her key, not her person id.
  const boardId = await newBoard(ann);
  const host = await keyFor(ann, boardId);
  await change(host, { visitorMode });
  const { code } = await share(ann, boardId, { code: 'new' });
  return { boardId, host, code: code ?? '' };
}

test('anybody joins with the code and a name, and is the same person when the answer was lost', async () => {
  const { host, code } = await openBoard();
  // The code is typed as people would copy it: split by a hyphen after four characters and in
  // small letters. It must still be found.
  const typed = `${code.slice(0, 4)}-${code.slice(4)}`.toLowerCase();
  const first = await join(typed, 'Vera', 'one-and-the-same');
  const second = await join(typed, 'Vera', 'one-and-the-same');
  expect(second.body).toEqual(first.body);
  const other = await join(code, 'Otto');
  const { me, pages, people } = await snapshot(first.body.key);
  expect(people.map(({ name, role, kind, me }) => [name, role, kind, me])).toEqual([
    ['Ann', 'host', 'member', false],
    ['Vera', 'notes', 'visitor', true],
    ['Otto', 'notes', 'visitor', false],
  ]);
  // In the mode `notes` a visitor may add a note and rewrite it, but not somebody else's. Vera's
  // note therefore answers 403 to Otto and 200 to her, and the text is read back through the
  // host's key.
  const note = makeItem('note', 1, { id: randomUUID(), pageId: pages[0]?.id ?? '' });
  expect(
    (await ask(`/${first.body.key}/ops`, [{ type: 'add', item: { ...note, createdBy: me.personId } }]))
      .status,
  ).toBe(200);
  const rewrite = [{ type: 'update', id: note.id, patch: { data: { text: 'Mine' } } }];
  expect((await ask(`/${other.body.key}/ops`, rewrite)).status).toBe(403);
  expect((await ask(`/${first.body.key}/ops`, rewrite)).status).toBe(200);
  expect((await snapshot(host)).items).toMatchObject([{ data: { text: 'Mine' } }]);
});

test('who came first and is away makes room on a board that very many have joined', async () => {
  // `limits` is one object shared with the server code, so it is changed in place and put back
  // even when an expectation fails. A shallow copy is enough, as only the number `visitors` is
  // altered.
  const usual = { ...limits };
  onTestFinished(() => void Object.assign(limits, usual));
  limits.visitors = 2;
  const { host, code } = await openBoard();
  const first = (await join(code, 'Vera')).body.key;
  const stream = new AbortController();
  // The open stream is what makes Vera present. With room for two, Pia is the third visitor: Vera
  // came first but is here, so Otto gives way. Ann does not count towards the limit.
  await server.fetch(`/api/j/${first}/stream?tf=1`, { signal: stream.signal });
  await join(code, 'Otto');
  expect((await join(code, 'Pia')).status).toBe(200);
  expect((await snapshot(host)).people.map(({ name }) => name)).toEqual(['Ann', 'Vera', 'Pia']);
  stream.abort();
});

test('visitors may do what the host lets them, and nothing any more once guests are off', async () => {
  const { host, code } = await openBoard('watch');
  const { key } = (await join(code, 'Vera')).body;
  // Read anew through the same key each time, which shows that a change of mode reaches visitors
  // who have already joined.
  const roleOf = async () => (await snapshot(key)).me.role;
  expect(await roleOf()).toBe('viewer');
  await change(host, { visitorMode: 'edit' });
  expect(await roleOf()).toBe('editor');
  // An editor may work on the board but not change its settings.
  expect(await change(key, { locked: true })).toBe(403);
  await change(host, { visitorMode: 'off' });
  expect((await ask(`/${key}/snapshot`)).status).toBe(403);
  expect((await join(code, 'Otto')).status).toBe(403);
  // Turning guests off blocks the key without destroying it: once they are let in again, Vera
  // reads on with the one she had.
  await change(host, { visitorMode: 'watch' });
  expect(await roleOf()).toBe('viewer');
});

test('codes last a day and can be renewed; links until they are replaced', async () => {
  const { boardId, code } = await openBoard();
  const { link } = await share(ann, boardId, { link: 'on' });
  const linkKey = link?.split('/j/')[1] ?? '';
  expect((await join(linkKey, 'Vera')).status).toBe(200);
  // 25 hours are just past the day that a code lasts. The link is not bound to it.
  passTime(25 * HOUR_MS);
  expect((await join(code, 'Vera')).status).toBe(404);
  // `renew` gives the same code another day, so what people wrote down works again, whereas `new`
  // replaces the link and the old one answers 404.
  expect(await share(ann, boardId, { code: 'renew', link: 'new' })).toMatchObject({ code });
  expect((await join(code, 'Vera')).status).toBe(200);
  expect((await join(linkKey, 'Vera')).status).toBe(404);
  expect(await share(ann, boardId, { code: 'off', link: 'off' })).toMatchObject({ code: null, link: null });
  expect((await join(code, 'Vera')).status).toBe(404);
  expect((await ben.ask('POST', `/boards/${boardId}/share`, {})).status).toBe(403);
});

test('code and link end with the board, and who was on it goes on reading it', async () => {
  const { boardId, code } = await openBoard();
  const { link } = await share(ann, boardId, { link: 'on' });
  const { key } = (await join(code, 'Vera')).body;
  // No PDF is asked for, so finishing starts no drawing in the background.
  await ann.ask('POST', `/boards/${boardId}/finish`, { sendPdf: false });
  const entrances = [code, link?.split('/j/')[1] ?? ''];
  expect((await Promise.all(entrances.map((one) => join(one, 'Otto')))).map(({ status }) => status)).toEqual([
    404, 404,
  ]);
  expect((await snapshot(key)).people.map(({ name }) => name)).toEqual(['Ann', 'Vera']);
});

test('whoever is taken off the board does not come back from the list', async () => {
  const boardId = await newBoard(ann);
  const [host, key] = [await keyFor(ann, boardId), await keyFor(ben, boardId)];
  const people = async (): Promise<BoardPerson[]> => (await snapshot(host)).people;
  // Hides the imported `idOf` within this test: here it looks a person up by name in the host's
  // list.
  const idOf = async (name: string) => (await people()).find((person) => person.name === name)?.id;
  // Kept from before the removal, since the list no longer holds Ben afterwards.
  const bensId = await idOf('Ben');
  expect((await ask(`/${host}/people/${bensId}/role`, { role: 'viewer' })).status).toBe(204);
  expect((await snapshot(key)).me.role).toBe('viewer');
  // Nobody loses the board by mistake.
  expect((await ask(`/${host}/people/${await idOf('Ann')}/role`, { role: 'viewer' })).status).toBe(403);
  expect((await ask(`/${key}/people/${await idOf('Ann')}/remove`, {})).status).toBe(403);
  expect((await ask(`/${host}/people/${bensId}/remove`, {})).status).toBe(204);
  expect((await ask(`/${key}/snapshot`)).status).toBe(403);
  // Being a member is not enough to get back in: opening again is refused like the old key.
  expect((await ben.ask('POST', `/boards/${boardId}/open`)).status).toBe(403);
  expect(await idOf('Ben')).toBeUndefined();
});

test('who only reads in the organization from now on does so on open boards, unless a host has said otherwise since', async () => {
  const cleo = server.join(organizationId, 'Cleo');
  const boardId = await newBoard(ann);
  const [host, key] = [await keyFor(ann, boardId), await keyFor(cleo, boardId)];
  const roleOf = async () => (await snapshot(key)).me;
  // `giveRole` has to run inside a write. The person is Cleo unless another is passed, as for Dora
  // below.
  const become = (role: MemberRole, { membershipId } = cleo) =>
    write(() => giveRole(organizationId, membershipId, role));
  const choose = async (role: BoardRole) => {
    expect((await ask(`/${host}/people/${(await roleOf()).personId}/role`, { role })).status).toBe(204);
  };
  const roles = [(await roleOf()).role];
  // The steps run one after the other, as each builds on the role before it. Starting as editor,
  // `read_only` makes Cleo a viewer and the host then chooses `notes`. Becoming staff leaves that
  // choice alone, and so does becoming admin after the host chose `viewer`.
  for (const step of [
    async () => become('read_only'),
    () => choose('notes'),
    async () => become('staff'),
    () => choose('viewer'),
    async () => become('admin'),
  ]) {
    await step();
    roles.push((await roleOf()).role);
  }
  expect(roles).toEqual(['editor', 'viewer', 'notes', 'notes', 'viewer', 'viewer']);
  const dora = server.join(organizationId, 'Dora', 'read_only');
  expect((await snapshot(await keyFor(dora, boardId))).me.role).toBe('viewer');
  // No host has chosen anything for Dora, so her role on the board follows the one in the
  // organization.
  become('staff', dora);
  expect((await snapshot(await keyFor(dora, boardId))).me.role).toBe('editor');
});

test('nobody learns the names that the host hides', async () => {
  const boardId = await newBoard(ann);
  const host = await keyFor(ann, boardId);
  await change(host, { namesHidden: true });
  // The entry stays in the list with an empty name, even for the host who hid it.
  expect((await snapshot(host)).people.map(({ name }) => name)).toEqual(['']);
});

test('when the last host has left, those in charge are hosts', async () => {
  const cleo = server.join(organizationId, 'Cleo');
  const boardId = await newBoard(cleo);
  const roleOf = async (person: Person) => (await snapshot(await keyFor(person, boardId))).me.role;
  // While Cleo is host, even the owner is a plain editor. Each call opens the board again, so the
  // role is worked out afresh after Cleo has gone.
  expect(await roleOf(ann)).toBe('editor');
  endMembership(cleo.membershipId);
  expect([await roleOf(ben), await roleOf(ann)]).toEqual(['editor', 'host']);
});

test('a new board says in its maker’s language what is on it, and is made once', async () => {
  const request = {
    format: 'kanban',
    words: { 'To do': 'Offen', Kanban: 'Tafel' },
    clientKey: 'the-same-board',
  };
  const boardId = await newBoard(ann, request);
  const finishTo = makeConversation([ann], { name: 'walls' });
  // The same `clientKey` finds the board already made, yet the later title and conversation are
  // taken over.
  expect(await newBoard(ann, { ...request, title: 'Better name', finishTo })).toBe(boardId);
  const { board, pages, items } = await snapshot(await keyFor(ann, boardId));
  expect([board.title, pages[0]?.title]).toEqual(['Better name', 'Tafel']);
  expect(board.finishTo?.conversationId).toBe(finishTo);
  const frames = items.filter((item): item is ItemOf<'frame'> => item.kind === 'frame');
  // `words` has no entry for the other two labels, so they stay in English.
  expect(frames.map(({ data }) => data.label)).toEqual(['Offen', 'Doing', 'Done']);
  const { boards } = (await ben.ask<BoardList>('GET', '/boards')).body;
  expect(boards.find(({ id }) => id === boardId)).toMatchObject({ format: 'kanban', canManage: false });

  const secret = makeConversation([ben], { name: 'secret', private: true });
  // Ann is not in this conversation, and the answer is 404 instead of 403.
  const refused = await ann.ask('POST', '/boards', { title: 'x', format: 'blank', finishTo: secret });
  expect(refused.status).toBe(404);
});

// Both starts run through 28 February, which makes 28 days from the 1st and 29 from 31 January.
// The last number is the column of the first day: a Monday is column 0 where weeks begin on
// Monday, and 1 where they begin on Sunday. The locale `x` gives the same as `en`.
test.each([
  ['2027-02-01', 'de', 28, 'Mo., 1. Feb.', 'Montag', 0],
  ['2027-02-01', 'en', 28, 'Mon, Feb 1', 'Sunday', 1],
  ['2027-01-31', 'en', 29, 'Sun, Jan 31', 'Sunday', 0],
  ['2027-02-01', 'x', 28, 'Mon, Feb 1', 'Sunday', 1],
])('a calendar from %s in %s', (start, locale, count, first, weekday, column) => {
  const { month, week } = calendarPages(start, locale);
  expect([month.length, month[0]?.label, week[0]?.label]).toEqual([count, first, weekday]);
  // The first day must stand exactly below its weekday's heading.
  expect(month[0]?.x).toBe(week[column]?.x);
  expect(Math.max(...month.map(({ x, w }) => x + w))).toBeLessThanOrEqual(7900);
  expect(Math.max(...month.map(({ y, h }) => y + h))).toBeLessThanOrEqual(4900);
});

test('the timer runs for everyone, and the address goes to a channel once', async () => {
  const { boardId, host, code } = await openBoard();
  const { key } = (await join(code, 'Vera')).body;
  expect((await ask(`/${key}/timer`, { seconds: 60 })).status).toBe(403);
  await ask(`/${host}/timer`, { seconds: 90 });
  const endsAt = (await snapshot(key)).board.timer?.endsAt ?? '';
  // Without a timer the text is empty and parses to NaN, which is not greater than 0, so the test
  // fails here.
  expect(Date.parse(endsAt)).toBeGreaterThan(0);
  await ask(`/${host}/timer`, { seconds: null });
  expect((await snapshot(key)).board.timer).toBeNull();

  const conversationId = makeConversation([ann], { name: 'plans' });
  const sharing = { conversationId, clientKey: 'shared-once' };
  // Both requests are under way before either is awaited. They share a `clientKey`, so both
  // succeed but only one message is posted.
  const shared = [1, 2].map(() => ann.ask('POST', `/boards/${boardId}/share-to`, sharing));
  expect((await Promise.all(shared)).map(({ status }) => status)).toEqual([204, 204]);
  const { body } = await ann.ask<{ messages: { text: string }[] }>(
    'GET',
    `/chat/conversations/${conversationId}/messages`,
  );
  expect(body.messages.map(({ text }) => text)).toEqual([`Plans\n/app/lumra/${boardId}`]);
});

test('a note that stands for a ticket ticks it off', async () => {
  const boardId = await newBoard(ann);
  const ticketId = makeTicket(organizationId);
  // The link is written directly, and no note is put on the board for it. Ben can tick it although
  // he has not opened the board, and the ticket itself becomes done.
  write(() => linkNote(boardId, idOf(5), { ticketId }));
  const links = async () =>
    (await ben.ask<{ links: BoardLink[] }>('GET', `/boards/${boardId}/links`)).body.links;
  expect(await links()).toEqual([
    { itemId: idOf(5), kind: 'ticket', done: false, canTick: true, url: `/app/tickets/${ticketId}` },
  ]);
  await ben.ask('POST', `/boards/${boardId}/links/${idOf(5)}`, { done: true });
  expect(await links()).toMatchObject([{ done: true }]);
  expect((await ann.ask<{ status: string }>('GET', `/tickets/${ticketId}`)).body.status).toBe('done');
});
