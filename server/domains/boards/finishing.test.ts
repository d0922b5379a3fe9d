/*
 * Runs the server with boards, people, chat and screens, and checks who sees which numbers and
 * what happens when a board ends. The tests share one server, one organization and its three
 * people, while each makes boards of its own. People act in two ways: with their account, through
 * `ask` on the person, and through an opened page of a board, whose key stands in the address.
 * What the server does after its answer is polled for. Drawing is replaced, so that the tests see
 * for whom a PDF was meant without painting one.
 */
import { randomUUID } from 'node:crypto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { sql } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { idOf, makeItem } from '#shared/boards/testing.ts';
import type { BoardList, BoardUpload, ReportData, TvPairing, TvState } from '#shared/records/boards.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import { type BoardRow, itemsWhere, type Sight } from './boards.ts';
import { finishIdleBoards } from './finishing.ts';
import { limits } from './limits.ts';
import { makeBoard } from './public/make-board.ts';
import { boardPages } from './testing.ts';

/** For whose eyes PDFs were drawn, and what was on the board then. */
const drawn: (Sight & { texts: string[] })[] = [];
// The real drawing starts threads. This one notes the sight it was given and the texts on the
// board at that moment, and returns just enough bytes to be stored as a file. `drawn` is touched
// only when a board is drawn, so it does not matter that vitest moves this call above the imports.
vi.mock('./drawing/draw-board.ts', () => ({
  drawBoard: async ({ id }: BoardRow, sight: Sight) => {
    const texts = itemsWhere(id, sql`true`).flatMap(({ data }) => ('text' in data ? [data.text] : []));
    drawn.push({ ...sight, texts });
    return new TextEncoder().encode('%PDF-1.7');
  },
}));

// Finishing does not wait for last words here, which keeps the other tests quick. The one test
// that is about them sets its own time and puts this back.
limits.lastWords.awaitedMs = 0;
const server = openTestServer();
const { openPage, pageOf, listen } = boardPages(server);
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann', 'owner');
const ben = server.join(organizationId, 'Ben');
const gus = server.join(organizationId, 'Gus', 'guest');

/**
 * `more` comes last, so a test can replace any of the usual values, such as the place that the PDF
 * goes to.
 */
const newBoard = (more: Partial<Parameters<typeof makeBoard>[0]> = {}) =>
  makeBoard({
    organizationId,
    title: 'Budget',
    format: 'blank',
    hostId: ann.membershipId,
    pages: [{ title: 'One', items: () => [] }],
    ...more,
  });

/**
 * The title repeats the visibility, so that a test can tell from a title which card it sees. The
 * numbers come from `makeItem`, with a row called Rent that the tests look for.
 */
const cardOn = (pageId: string, number: number, visibility: ReportData['visibility'], more = {}) =>
  makeItem('report', number, { pageId, data: { title: visibility, visibility, ...more } });

/**
 * All that is left of a card for those who may not see its numbers. Compared with toEqual, so any
 * further field in the data fails the test.
 */
const isLocked = { title: 'hosts', locked: true };

test('numbers that are taken from somebody are nowhere in what their page catches up on', async () => {
  const boardId = newBoard();
  const [here, there] = [await openPage(ann, boardId), await openPage(ben, boardId)];
  const told = await listen(there.key, there.seq);
  const card = cardOn(here.pageId, 1, 'members');
  await here.send([{ type: 'add', item: card }]);
  await expect.poll(() => told().text).toContain('"Rent"');
  expect(told().hasReset).toBe(false);
  // Ann hides a card whose numbers Ben's page already has.
  await here.send([
    { type: 'update', id: card.id, patch: { data: { visibility: 'hosts', title: 'hosts' } } },
  ]);
  // An update alone would leave the old numbers in the page, so it is told to start afresh, and
  // the snapshot it then gets has the locked card.
  await expect.poll(() => told().hasReset).toBe(true);
  expect((await there.snapshot()).items[0]?.data).toEqual(isLocked);
  // Who was away meanwhile is sent no past in which they could see them.
  const late = await listen(there.key, there.seq);
  await expect.poll(() => late().hasReset).toBe(true);
  expect(late().text).not.toContain('Rent');
});

// Ben is a member and the card is for hosts. Its place on the board is his to change, its data is
// not.
test('nobody writes over numbers that they do not see, and such a card can still be moved', async () => {
  const boardId = newBoard();
  const [here, there] = [await openPage(ann, boardId), await openPage(ben, boardId)];
  const card = cardOn(here.pageId, 1, 'hosts');
  await here.send([{ type: 'add', item: card }]);
  const update = async (patch: object) => (await there.send([{ type: 'update', id: card.id, patch }])).status;
  // The patches are sent one after the other, the refused one first.
  expect([await update({ data: { rows: [] } }), await update({ x: 7 })]).toEqual([403, 200]);
  // Ann sees the move, and her row is still there although Ben sent an empty list.
  expect((await here.snapshot()).items[0]).toMatchObject({ x: 7, data: { rows: [{ key: 'Rent' }] } });
});

test('a page that was away hears what became of the board, and of its person', async () => {
  const boardId = newBoard();
  const [here, there] = [await openPage(ann, boardId), await openPage(ben, boardId)];
  await here.ask('POST', `/people/${there.personId}/role`, { role: 'host' });
  await ann.ask('POST', `/boards/${boardId}/finish`, { sendPdf: false });
  // Ben starts to listen only after both changes, so what he hears comes from catching up and not
  // from the moment itself. The board comes first and the people second.
  const told = await listen(there.key, there.seq);
  await expect
    .poll(() => told().events.slice(0, 2))
    .toMatchObject([
      { type: 'board', board: { finished: { pdfWanted: false } } },
      { type: 'people', people: [{}, { me: true, role: 'host' }] },
    ]);
});

test('visitors get the numbers that a card shows, and none that it keeps besides', async () => {
  const boardId = newBoard();
  const here = await openPage(ann, boardId);
  const [january, february] = ['2027-01-31', '2027-02-28'].map((asOf) => ({
    asOf,
    at: `${asOf}T12:00:00.000Z`,
    by: null,
    rows: [],
  }));
  // January stands in both lists and February in the history alone. A visitor is to get neither
  // copy of January, but still February.
  const kept = { history: [february, january], kept: [january] };
  await here.send([{ type: 'add', item: cardOn(here.pageId, 1, 'everyone', kept) }]);
  // Visitors have to be let in before the code is of use to them.
  await here.ask('PATCH', '/board', { visitorMode: 'watch' });
  const { body: share } = await ann.ask<{ code: string }>('POST', `/boards/${boardId}/share`, {
    code: 'new',
  });
  const joined = await root<{ key: string }>('/join', { key: share.code, name: 'Vera' });
  const seen = async (page: typeof here) => (await page.snapshot()).items[0]?.data;
  expect(await seen(here)).toMatchObject(kept);
  expect(await seen(await pageOf(joined.body.key))).toMatchObject({ history: [february], kept: [] });
});

test('the file behind a card is for those who see its numbers', async () => {
  const boardId = newBoard();
  const [here, there] = [await openPage(ann, boardId), await openPage(ben, boardId)];
  // The name travels percent-encoded in a header, since it may hold letters beyond ASCII:
  // L%C3%B6hne.csv is stored as Löhne.csv.
  const upload = (key: string) =>
    server.fetch(`/api/j/${key}/files?kind=report`, {
      method: 'POST',
      headers: { 'x-ketto-request': '1', 'x-file-name': 'L%C3%B6hne.csv' },
      body: 'Name;Lohn\nAda;1.000',
    });
  const { fileId, name } = (await (await upload(here.key)).json()) as BoardUpload;
  expect(name).toBe('Löhne.csv');
  // Until a card names the file nobody can read it here, since the right to it comes from the
  // cards that show it. This one is for hosts, so Ann gets the file and Ben hears that there is
  // none.
  await here.send([{ type: 'add', item: cardOn(here.pageId, 1, 'hosts', { fileId, fileName: name }) }]);
  const statusFor = async (key: string) => (await server.fetch(`/api/j/${key}/files/${fileId}`)).status;
  expect([await statusFor(here.key), await statusFor(there.key)]).toEqual([200, 404]);
  // Not by the way that other files take, either.
  expect((await ben.ask('GET', `/files/${fileId}`)).status).toBe(404);
  // Dora can open the board but not edit it, and an upload asks for the right to edit.
  const looking = await openPage(server.join(organizationId, 'Dora', 'read_only'), boardId);
  expect((await upload(looking.key)).status).toBe(403);
});

/**
 * For addresses that need no account. It posts when there is a body or the path is the one that
 * starts a pairing, and otherwise reads: `/tv/start` is a POST without a body, `/tv/{pairKey}` a
 * GET.
 */
const root = async <Body>(path: string, body?: unknown) => {
  const request = { method: 'POST', headers: { 'x-ketto-request': '1' }, body: JSON.stringify(body) ?? null };
  const response = await server.fetch(`/api/j${path}`, path.includes('start') || body ? request : undefined);
  return { status: response.status, body: (await response.json()) as Body };
};

test('a screen shows what members see when one of them puts the board there, and visitors’ numbers by code', async () => {
  const boardId = newBoard();
  const [here, there] = [await openPage(ann, boardId), await openPage(ben, boardId)];
  await here.send([
    { type: 'add', item: cardOn(here.pageId, 1, 'members') },
    { type: 'add', item: cardOn(here.pageId, 2, 'hosts') },
  ]);
  // The screen keeps `pairKey` to ask how things stand, and shows `pairCode` for somebody to type
  // in on their page.
  const { body: pairing } = await root<TvPairing>('/tv/start');
  const state = async () => root<TvState>(`/tv/${pairing.pairKey}`);
  expect((await state()).body).toEqual({ state: 'waiting', key: null });
  const put = (page: typeof here, pairCode = pairing.pairCode) => page.ask('POST', '/tv', { pairCode });
  // A wrong code is refused and does not use up the right one.
  expect((await put(there, 'ABCDEFGH')).status).toBe(404);
  // The answer was lost, and they press again. For another board the code is used up.
  expect([(await put(there)).status, (await put(there)).status]).toEqual([204, 204]);
  expect((await put(await openPage(ann, newBoard()))).status).toBe(404);
  const { key, boardId: shown } = (await state()).body as Extract<TvState, { state: 'joined' }>;
  expect(shown).toBe(boardId);
  const tv = await pageOf(key);
  const titles = async (page: typeof here) =>
    (await page.snapshot()).items.map(({ data }) =>
      'locked' in data ? 'locked' : (data as ReportData).title,
    );
  // Ben put it there and he is a member, so the screen shows what members see and keeps the card
  // for hosts locked.
  expect(await titles(tv)).toEqual(['members', 'locked']);
  expect((await tv.send([{ type: 'delete', ids: [idOf(1)] }])).status).toBe(403);

  // Even where visitors may edit, a screen that joins by code only watches.
  await here.ask('PATCH', '/board', { visitorMode: 'edit' });
  const { body: share } = await ann.ask<{ code: string }>('POST', `/boards/${boardId}/share`, {
    code: 'new',
  });
  const joined = await root<{ key: string }>('/join', { key: share.code, name: 'TV', tv: true });
  const byCode = await pageOf(joined.body.key);
  // By code it counts as a visitor, so the card for members is locked too.
  expect(await titles(byCode)).toEqual(['locked', 'locked']);
  expect((await byCode.snapshot()).me).toMatchObject({ kind: 'tv', role: 'viewer' });
  // This shuts out whoever came by code. The other screen was brought by a member and goes on.
  await here.ask('PATCH', '/board', { visitorMode: 'off' });
  expect((await byCode.ask('GET', '/snapshot')).status).toBe(403);
  expect((await tv.ask('GET', '/snapshot')).status).toBe(200);
  // Any browser can be a screen, also that of somebody who was taken off the board.
  await here.ask('POST', `/people/${there.personId}/remove`);
  // A screen depends on the person who brought it, and goes when they are removed.
  expect((await tv.ask('GET', '/snapshot')).status).toBe(403);
  // Eleven minutes are more than a pairing lasts, so its key leads nowhere any more.
  passTime(11 * 60_000);
  expect((await state()).status).toBe(404);
});

/**
 * Reads as Ann, so it works only for conversations that she is in.
 */
const messagesIn = async (conversationId: string) =>
  (await ann.ask<{ messages: ChatMessage[] }>('GET', `/chat/conversations/${conversationId}/messages`)).body
    .messages;

test('a finished board stays readable, and its PDF comes to the chat once', async () => {
  const finishTo = makeConversation([ann, ben], { name: 'plans' });
  const boardId = newBoard({ finishTo });
  const [here, there] = [await openPage(ann, boardId), await openPage(ben, boardId)];
  const told = await listen(there.key, there.seq);
  await here.send([{ type: 'add', item: cardOn(here.pageId, 1, 'members') }]);
  // Ben is on the board but not its host.
  expect((await ben.ask('POST', `/boards/${boardId}/finish`, {})).status).toBe(403);
  const finish = () => ann.ask('POST', `/boards/${boardId}/finish`, { sendPdf: true });
  // Two requests at once, as from a double click. Both succeed, and the check of the messages
  // below shows that a single PDF was posted.
  expect((await Promise.all([finish(), finish()])).map(({ status }) => status)).toEqual([204, 204]);
  // The answer comes before the PDF is drawn and posted, so this has to be polled.
  await expect
    .poll(async () => (await there.snapshot()).board.finished)
    .toEqual({ pdfWanted: true, pdfPosted: true, pdfProblem: null });
  // Finishing takes nobody off the board, unlike deleting it.
  expect(told().events.some(({ type }) => type === 'removed')).toBe(false);
  expect(told().events).toContainEqual(
    expect.objectContaining({
      board: expect.objectContaining({ finishTo: { name: '#plans', conversationId: finishTo } }),
    }),
  );
  const messages = await messagesIn(finishTo);
  expect(messages.map(({ files }) => files.map(({ name }) => name))).toEqual([['Budget.pdf']]);
  const { boards } = (await ben.ask<BoardList>('GET', '/boards')).body;
  expect(boards.find(({ id }) => id === boardId)).toMatchObject({ finished: true, finishedByName: 'Ann' });
});

test('what people write while the host finishes is on the board and in its PDF, and nothing later', async () => {
  // A copy, since `limits` is shared by the whole file and changed in place.
  const usual = { ...limits.lastWords };
  onTestFinished(() => void Object.assign(limits.lastWords, usual));
  // Time enough for Ben's last update to arrive between the finish and the drawing.
  limits.lastWords.awaitedMs = 400;
  const boardId = newBoard({ finishTo: makeConversation([ann, ben], { name: 'workshop' }) });
  const [here, there] = [await openPage(ann, boardId), await openPage(ben, boardId)];
  await listen(there.key, there.seq);
  const note = makeItem('note', 9, { id: randomUUID(), pageId: here.pageId });
  await there.send([{ type: 'add', item: note }]);
  // Their words waited for the host to let everyone go on.
  await here.ask('PATCH', '/board', { frozen: true });
  const write = async (text: string) =>
    (await there.send([{ type: 'update', id: note.id, patch: { data: { text } } }])).status;
  // While the board is frozen the server answers 423, and the page has to keep the words for
  // later.
  expect(await write('Order')).toBe(423);
  await ann.ask('POST', `/boards/${boardId}/finish`, { sendPdf: true });
  // The finish lifts the freeze for such words: the same kind of update that was just refused is
  // taken now, although the board is already over.
  expect(await write('Order chalk')).toBe(200);
  await expect.poll(async () => (await there.snapshot()).board.finished?.pdfPosted).toBe(true);
  // The drawing came after the last words, or there would be an older text here.
  expect(drawn.at(-1)?.texts).toEqual(['Order chalk']);
  // Once `takenMs` has gone by, a finished board takes nothing more.
  passTime(limits.lastWords.takenMs);
  expect(await write('Order slates')).toBe(403);
});

test('a PDF without a place waits until a host picks one', async () => {
  const boardId = newBoard();
  const there = await openPage(ann, boardId);
  await ann.ask('POST', `/boards/${boardId}/finish`, { sendPdf: true });
  const finished = async () => (await there.snapshot()).board.finished;
  // The board is finished all the same. Only its PDF waits, with the reason noted on the board.
  await expect.poll(finished).toMatchObject({ pdfProblem: 'no_place' });
  const secret = makeConversation([ben], { name: 'secret', private: true });
  const send = (conversationId: string) => ann.ask('POST', `/boards/${boardId}/send-pdf`, { conversationId });
  // Ann is not in Ben's private conversation, so she is told that it does not exist.
  expect((await send(secret)).status).toBe(404);
  const conversationId = makeConversation([ann], { name: 'results' });
  expect((await send(conversationId)).status).toBe(204);
  await expect.poll(finished).toMatchObject({ pdfPosted: true });
  expect(await messagesIn(conversationId)).toHaveLength(1);
});

test('where a setting says so, a board that nobody changes finishes by itself', async () => {
  settings.boardHours = 2;
  // The settings are shared with the other tests, whose boards must not run out.
  onTestFinished(() => {
    settings.boardHours = 0;
  });
  const boardId = newBoard();
  const page = await openPage(ann, boardId);
  expect((await page.snapshot()).board.minutesLeft).toBe(120);
  // After 115 of the 120 minutes five are left. Six more make 121, and the next round finishes the
  // board. Reading the snapshot in between does not put off the end.
  passTime(115 * 60_000);
  finishIdleBoards();
  expect((await page.snapshot()).board).toMatchObject({ minutesLeft: 5, finished: null });
  passTime(6 * 60_000);
  finishIdleBoards();
  expect((await page.snapshot()).board.finished).toMatchObject({ pdfWanted: true });
});

// Goes through what a draft refuses: other people cannot find it, and its own host can neither
// finish it nor put it on a screen.
test('a draft is its person’s alone until they approve it, and a sample for ever', async () => {
  const draftOf = ann.membershipId;
  const boardId = newBoard({ draftOf });
  const seenBy = async (person: typeof ann) =>
    (await person.ask<BoardList>('GET', '/boards')).body.boards.some(({ id }) => id === boardId);
  expect([await seenBy(ann), await seenBy(ben)]).toEqual([true, false]);
  // Ben gets 404 and not 403, so that he does not learn of the draft.
  expect((await ben.ask('POST', `/boards/${boardId}/open`)).status).toBe(404);
  expect((await ann.ask('POST', `/boards/${boardId}/finish`, {})).status).toBe(403);
  const { pairCode } = (await root<TvPairing>('/tv/start')).body;
  expect((await (await openPage(ann, boardId)).ask('POST', '/tv', { pairCode })).status).toBe(403);
  const conversationId = makeConversation([ann], { name: 'drafts' });
  const approve = () => ann.ask('POST', `/boards/${boardId}/approve`, { conversationId });
  // Approving twice succeeds both times, but the conversation gets one message.
  expect([(await approve()).status, (await approve()).status]).toEqual([204, 204]);
  expect(await messagesIn(conversationId)).toHaveLength(1);
  expect(await seenBy(ben)).toBe(true);
  const sample = newBoard({ draftOf, sample: true });
  expect((await ann.ask('POST', `/boards/${sample}/approve`, {})).status).toBe(403);
});

test('guests get the numbers for members only from somebody who was asked', async () => {
  const finishTo = makeConversation([ann, gus], { name: 'outside' });
  // Finishes a new board into a conversation that Gus, a guest, can read, and returns the sight of
  // the latest drawing. It waits until the PDF is posted, since before that `drawn` could still
  // end with the previous board.
  const sightAfter = async (body: object) => {
    const boardId = newBoard({ finishTo });
    const page = await openPage(ann, boardId);
    expect((await page.snapshot()).board.finishToHasGuests).toBe(true);
    await ann.ask('POST', `/boards/${boardId}/finish`, body);
    await expect.poll(async () => (await page.snapshot()).board.finished?.pdfPosted).toBe(true);
    return drawn.at(-1);
  };
  // Cards for hosts stay locked in any case.
  expect(await sightAfter({ sendPdf: true })).toMatchObject({ role: 'viewer', kind: 'visitor' });
  // With the host's consent the kind becomes member, which opens the cards for members. The role
  // stays viewer.
  expect(await sightAfter({ sendPdf: true, toGuests: true })).toMatchObject({
    role: 'viewer',
    kind: 'member',
  });
});
