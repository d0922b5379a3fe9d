/*
 * Tests boards from outside: people open pages, send batches of changes, read snapshots and listen
 * to events. Server, organization, Ann and Ben are shared, but each test makes boards of its own,
 * so none meets the items of another. Ann is the host, Ben a member without her rights. Events
 * arrive after the answer to a request, so they are polled for. Where a board needs many items at
 * once, `keepItem` writes them directly instead of sending them.
 */
import { randomUUID } from 'node:crypto';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { carryFiles } from '#server/domains/files/public/carriers.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import { idOf, makeItem } from '#shared/boards/testing.ts';
import type { BoardOp, ItemOf } from '#shared/records/boards.ts';
import { keepItem } from './changes.ts';
import { limits } from './limits.ts';
import { makeBoard } from './public/make-board.ts';
import { boardPages } from './testing.ts';

const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann', 'owner');
const ben = server.join(organizationId, 'Ben');
const { openPage, listen } = boardPages(server);

const newBoard = () =>
  makeBoard({
    organizationId,
    title: 'Plans',
    format: 'blank',
    hostId: ann.membershipId,
    pages: [{ title: 'One', items: () => [] }],
  });

/**
 * The note belongs to the person whose page is handed in, and lies on that page.
 */
const noteOn = ({ pageId, personId }: { pageId: string; personId: string }) =>
  makeItem('note', 0, { id: randomUUID(), pageId, createdBy: personId });

test('what one changes, the others hear, once and in its order', async () => {
  const boardId = newBoard();
  const [here, there] = [await openPage(ann, boardId), await openPage(ben, boardId)];
  // Ben listens from the number at which he opened the board, so he hears only what comes after
  // it.
  const told = await listen(there.key, there.seq);
  const note = noteOn(here);
  const move: BoardOp = { type: 'move', ids: [note.id], dx: 10, dy: 0 };
  // The move names a note that the same batch has just added, so the changes must be carried out
  // in turn. Two changes bring the board to 2.
  expect((await here.send([{ type: 'add', item: note }, move], 'first-batch')).body).toEqual({ seq: 2 });
  // Its answer was lost.
  expect((await here.send([{ type: 'add', item: note }, move], 'first-batch')).body).toEqual({ seq: 2 });
  // Exactly two events: the batch that was sent again was answered from its key and not carried
  // out twice.
  await expect
    .poll(() => told().events.filter(({ type }) => type === 'op'))
    .toMatchObject([
      { seq: 1, personId: here.personId, key: 'first-batch', op: { type: 'add', item: note } },
      { seq: 2, op: move },
    ]);
  // Moved once, the note stands at 10; twice would be 20. `received` lets a page see which of its
  // batches arrived.
  const { items, received } = await here.snapshot();
  expect(items).toMatchObject([{ id: note.id, x: 10 }]);
  expect(received).toEqual(['first-batch']);
  // Somebody who was away hears what they missed; a page from another time starts afresh.
  const late = await listen(there.key, 1);
  // Having heard 1, the page gets 2 first.
  await expect.poll(() => late().events[0]).toMatchObject({ seq: 2 });
  // The board has never reached 99, so there is nothing to go on from.
  const old = await listen(there.key, 99);
  await expect.poll(() => old().hasReset).toBe(true);
});

test('all of a batch or nothing, and nothing that the rules forbid', async () => {
  const boardId = newBoard();
  const [here, there] = [await openPage(ann, boardId), await openPage(ben, boardId)];
  const note = noteOn(here);
  // No item has this id, so the second change fails and the note added before it must not stay.
  const gone: BoardOp = { type: 'delete', ids: [randomUUID()] };
  expect((await here.send([{ type: 'add', item: note }, gone])).status).toBe(404);
  expect((await here.snapshot()).items).toEqual([]);

  // Only the host may lock: Ben is refused, Ann is not.
  expect((await there.ask('PATCH', '/board', { locked: true })).status).toBe(403);
  expect((await here.ask('PATCH', '/board', { locked: true })).status).toBe(204);
  // Its page tries again until the host lets everyone go on.
  expect((await there.send([{ type: 'add', item: noteOn(there) }])).status).toBe(423);
  // The lock does not hold back the host.
  expect((await here.send([{ type: 'add', item: note }])).status).toBe(200);
  // Locking stops no votes; each person has three.
  const votes = [1, 2, 3, 4].map(() => there.send([{ type: 'vote', id: note.id, delta: 1 }]));
  // The four are sent without waiting for each other, so the limit has to hold for votes that
  // arrive together.
  expect((await Promise.all(votes)).map(({ status }) => status)).toEqual([200, 200, 200, 422]);
  const [counted] = (await here.snapshot()).items as ItemOf<'note'>[];
  expect(counted?.data.votes).toEqual({ [there.personId]: 3 });
});

test('a batch that would keep everyone waiting is refused, a large one is not', async () => {
  const boardId = newBoard();
  const here = await openPage(ann, boardId);
  // Three values to a point, the third always 0.5. That makes 1000 points a stroke, and with 200
  // strokes a board of 600,000 numbers.
  const points = Array.from({ length: 3000 }, (_, index) => (index % 3 === 2 ? 0.5 : index + 0.123));
  const strokes = Array.from({ length: 200 }, () =>
    makeItem('ink', 0, { id: randomUUID(), pageId: here.pageId, createdBy: here.personId, data: { points } }),
  );
  write(() => strokes.forEach((stroke) => keepItem(boardId, stroke)));
  const move: BoardOp = { type: 'move', ids: strokes.map(({ id }) => id), dx: 1, dy: 0 };
  // Two changes of 200 strokes each are let through.
  expect((await here.send([move, move])).status).toBe(200);
  // 50 times 200 strokes would be 10,000 moves in one batch.
  expect((await here.send(Array.from({ length: 50 }, () => move))).status).toBe(422);
  // Moved by 2 in all: nothing of the refused batch was carried out.
  expect((await here.snapshot()).items[0]?.x).toBe((strokes[0]?.x ?? 0) + 2);
});

test('a full board takes nothing more until something on it is deleted', async () => {
  // A copy, because the limits themselves are changed below.
  const usual = { ...limits };
  const boardId = newBoard();
  const here = await openPage(ann, boardId);
  const stroke = (deleted = false) =>
    makeItem('ink', 0, {
      id: randomUUID(),
      pageId: here.pageId,
      createdBy: here.personId,
      deleted,
    });
  const keep = (count: number, deleted = false) =>
    write(() => {
      for (let left = count; left > 0; left -= 1) keepItem(boardId, stroke(deleted));
    });
  const add = (count = 1) =>
    here.send(Array.from({ length: count }, () => ({ type: 'add', item: stroke() })));
  // 40 strokes that are there and 40 deleted ones, which still take up room.
  keep(40);
  keep(40, true);
  const size = JSON.stringify(stroke()).length;
  // Set before the limits change, so they are put back even if the test fails.
  onTestFinished(() => void Object.assign(limits, usual));
  // Room for about 58 strokes, while 80 are kept. The limits are measured in strokes so that the
  // test does not depend on how long one is.
  Object.assign(limits, { bytes: 58 * size, remembered: { changes: 9, letters: 5 * size } });
  // What lies there no more makes room, and whoever missed too much loads the board anew.
  expect([(await add(5)).status, (await add(5)).status]).toEqual([200, 200]);
  const { items } = await here.snapshot();
  const left = items.filter(({ deleted }) => !deleted);
  // 40 and twice 5 are 50. Had no deleted stroke been cleared away, there would be 90 items.
  expect([left.length, items.length < 70]).toEqual([50, true]);
  // Ten strokes were added, more than the 9 changes that are remembered, so the gap after 1 can no
  // longer be filled.
  const late = await listen(here.key, 1);
  await expect.poll(() => late().hasReset).toBe(true);

  // Now 70 strokes are there, over the limit, and clearing away deleted ones no longer helps.
  keep(20);
  expect((await add()).body).toMatchObject({ error: { code: 'full' } });
  const ids = left.slice(0, 20).map(({ id }) => id);
  // A full board still lets its items be moved and deleted. Otherwise nobody could make room.
  expect((await here.send([{ type: 'move', ids, dx: 1, dy: 0 }])).status).toBe(200);
  expect((await here.send([{ type: 'delete', ids }])).status).toBe(200);
  expect((await add()).status).toBe(200);
});

test('numbers reach only those who may see them', async () => {
  const boardId = newBoard();
  const [here, there] = [await openPage(ann, boardId), await openPage(ben, boardId)];
  const told = await listen(there.key, there.seq);
  const report = makeItem('report', 0, {
    id: randomUUID(),
    pageId: here.pageId,
    data: { visibility: 'hosts' },
  });
  await here.send([{ type: 'add', item: report }]);
  const locked = { title: 'Costs', locked: true };
  // Compared in full: Ben gets the title and the lock, and no other field of the report.
  expect((await there.snapshot()).items[0]?.data).toEqual(locked);
  // The change speaks only of who may see it, yet Ben must now get the rows too, as he never had
  // them.
  await here.send([{ type: 'update', id: report.id, patch: { data: { visibility: 'everyone' } } }]);
  await expect
    .poll(() => told().events.flatMap((event) => (event.type === 'op' ? [event.op] : [])))
    .toMatchObject([{ item: { data: locked } }, { patch: { data: { rows: [{ key: 'Rent' }] } } }]);
});

test('what people do right now is told, and kept nowhere', async () => {
  const boardId = newBoard();
  const [here, there] = [await openPage(ann, boardId), await openPage(ben, boardId)];
  const told = await listen(there.key, there.seq);
  const { pageId } = here;
  await here.ask('POST', '/live', { cursor: { pageId, x: 1, y: 2 } });
  // Sent right after the first, so the two reach Ben as one event with the later cursor.
  await here.ask('POST', '/live', {
    cursor: { pageId, x: 3, y: 4 },
    view: { pageId, x: 0, y: 0, z: 1 },
    follow: there.personId,
  });
  await expect
    .poll(() => told().events.filter(({ type }) => type === 'live'))
    .toMatchObject([{ personId: here.personId, cursor: { x: 3, y: 4 } }]);
  await expect.poll(() => told().events).toContainEqual({ type: 'followers', count: 1 });
  // Ann is the host, so her view is given to whoever loads the board.
  expect((await there.snapshot()).board.hostView).toMatchObject({ z: 1 });

  // Who may only look can point, and draws nothing.
  const looking = await openPage(server.join(organizationId, 'Dora', 'read_only'), boardId);
  const ink = {
    id: idOf(1),
    pageId,
    tool: 'pen',
    colour: '#111111',
    width: 4,
    points: [1, 2, 0.5],
    done: false,
  };
  await looking.ask('POST', '/live', { cursor: { pageId, x: 5, y: 6 }, ink });
  const ofLooking = () =>
    told().events.filter((event) => event.type === 'live' && event.personId === looking.personId);
  // Compared in full, so the event must carry the cursor and no ink.
  await expect
    .poll(ofLooking)
    .toEqual([{ type: 'live', personId: looking.personId, cursor: { pageId, x: 5, y: 6 } }]);
});

test('a key opens the pictures of its own board alone', async () => {
  const [boardId, otherId] = [newBoard(), newBoard()];
  const [here, there] = [await openPage(ann, boardId), await openPage(ann, otherId)];
  const picture = await sharp({ create: { width: 30, height: 20, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const file = await addFile([picture], { organizationId, name: 'plan.png', uploadedById: null });
  // This ties the file to the first board, and a key is measured by that.
  write(() => carryFiles([file.id], { area: 'boards', placeId: boardId, id: randomUUID() }));
  const statusFor = async ({ key }: { key: string }) =>
    (await server.fetch(`/api/j/${key}/files/${file.id}`)).status;
  // Both keys are Ann's. The second gets 404 because the picture lies on another board, not
  // because of who she is.
  expect([await statusFor(here), await statusFor(there)]).toEqual([200, 404]);
});

test('a key lasts as long as its person is there', async () => {
  const boardId = newBoard();
  const cleo = server.join(organizationId, 'Cleo');
  const page = await openPage(cleo, boardId);
  // Opening the board again gives the same key, so the pages of one person share it.
  expect((await openPage(cleo, boardId)).key).toBe(page.key);
  const told = await listen(page.key, page.seq);
  // The end of the membership works at once: the key is refused, and the stream that is already
  // open ends.
  endMembership(cleo.membershipId);
  expect((await page.ask('GET', '/snapshot')).status).toBe(403);
  await expect.poll(() => told().isOver).toBe(true);

  const outsider = server.join(server.organization(), 'Oda', 'owner');
  // To somebody from another organization the board does not exist, even if they are an owner
  // there. Ben may know of it, so he gets 403 for deleting it.
  expect((await outsider.ask('POST', `/boards/${boardId}/open`)).status).toBe(404);
  expect((await outsider.ask('DELETE', `/boards/${boardId}`)).status).toBe(404);
  expect((await ben.ask('DELETE', `/boards/${boardId}`)).status).toBe(403);
  expect((await ann.ask('DELETE', `/boards/${boardId}`)).status).toBe(204);
  // Once deleted, the board is not found even by its host.
  expect((await ann.ask('POST', `/boards/${boardId}/open`)).status).toBe(404);
});
