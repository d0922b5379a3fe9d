/*
 * Checks how the board store brings together one's own changes, those of others and the answers of
 * the server. A played server replaces `fetch`: a test sets what it holds and how it answers,
 * opens a store, commits ops, and tells the ops of others through `onOp`. Time is faked, so
 * retries happen only when a test moves the clock. The tests then look at the state, at the
 * batches that were sent and at what the device keeps.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ANN, BEN, idOf, makeItem, PAGE } from '#shared/boards/testing.ts';
import type { BoardItem, BoardOp, BoardSnapshot } from '#shared/records/boards.ts';
import { type BoardStore, createBoardStore } from './board-store.ts';

type Sent = { key: string; ops: BoardOp[] };

/** A server that a test plays: what it holds, what has come, and how it answers the next batch. */
const server = {
  items: [] as BoardItem[],
  seq: 0,
  received: [] as string[],
  sent: [] as Sent[],
  answer: (() => ({ status: 200, body: { seq: 0 } })) as (sent: Sent) => { status: number; body: unknown },
};
/**
 * Every opened store is kept here, so that it can be ended after its test.
 */
const stores: BoardStore[] = [];

/**
 * A function, so that each load reads what the server holds at that moment; tests change
 * `server.items` between loads.
 */
const snapshot = (): BoardSnapshot => ({
  board: { title: 'Plans', finished: null, locked: false, frozen: false, votesPerPerson: 3 } as never,
  pages: [{ id: PAGE, title: '', position: 0 }],
  items: server.items,
  people: [],
  me: { personId: ANN, role: 'host', kind: 'member' },
  seq: server.seq,
  received: server.received,
});

beforeEach(() => {
  // Must come before a store is opened, or its retries would run on real time.
  vi.useFakeTimers();
  localStorage.clear();
  Object.assign(server, { items: [], seq: 0, received: [], sent: [] });
  vi.stubGlobal(
    'fetch',
    async (url: string, { headers, body }: { headers: Record<string, string>; body: string }) => {
      if (url.includes('/snapshot')) return Response.json(snapshot());
      // Requests other than snapshots and batches get an empty answer and are not recorded.
      if (!url.endsWith('/ops')) return new Response(null, { status: 204 });
      const sent = { key: headers['X-Batch-Key'] ?? '', ops: JSON.parse(body) as BoardOp[] };
      // Recorded before the answer is worked out, so an `answer` that looks at
      // `server.sent.length` counts the present batch too.
      server.sent.push(sent);
      const answer = server.answer(sent);
      // Status 0 plays a lost connection: `fetch` throws, as it does in a browser, yet the batch
      // counts as sent.
      if (answer.status === 0) throw new TypeError('offline');
      return Response.json(answer.body, { status: answer.status });
    },
  );
});
afterEach(() => {
  for (const store of stores.splice(0)) store.destroy();
});

async function open(): Promise<BoardStore> {
  const store = createBoardStore('key');
  stores.push(store);
  await store.load();
  return store;
}
/**
 * Ben and a foreign key are the defaults, so that the store does not take the op for the echo of a
 * batch of its own.
 */
const told = (seq: number, op: BoardOp, personId = BEN, key = 'other-key') =>
  ({ type: 'op', seq, personId, op, key }) as const;
const move = (dx: number): BoardOp => ({ type: 'move', ids: [idOf(1)], dx, dy: 0 });
const xOf = (store: BoardStore) => store.getState().items.get(idOf(1))?.x;
/**
 * Moves the clock by nothing, which still lets waiting promises and timers that are due run.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

test('two people move one thing at once, and see it in the same place', async () => {
  server.items = [makeItem('note', 1)];
  server.answer = () => ({ status: 200, body: { seq: 2 } });
  const store = await open();
  store.commit([{ type: 'update', id: idOf(1), patch: { x: 500 } }]);
  expect(xOf(store)).toBe(500);
  // The other one was first at the server, so one's own is the last.
  store.onOp(told(1, { type: 'update', id: idOf(1), patch: { x: 90 } }));
  expect(xOf(store)).toBe(500);
  await settle();
  // The key is the one the batch was sent under. By it the store knows its own change and takes it
  // off the pending ones.
  store.onOp(told(2, { type: 'update', id: idOf(1), patch: { x: 500 } }, ANN, server.sent[0]?.key));
  expect(xOf(store)).toBe(500);
  expect(store.getState().pending).toEqual([]);
  // A change of one's own from another window is a change like any other.
  store.onOp(told(3, move(10), ANN));
  // 500 + 10: the foreign key makes this count as new, although the person is the same.
  expect(xOf(store)).toBe(510);
});

test('a batch whose answer is lost goes again under the same key, and counts once', async () => {
  server.items = [makeItem('note', 1)];
  // The first two sendings fail and the third gets through.
  server.answer = () => ({ status: server.sent.length < 3 ? 0 : 200, body: { seq: 1 } });
  const store = await open();
  store.commit([move(100)]);
  await vi.advanceTimersByTimeAsync(500);
  expect(store.getState().saving).toBe('retrying');
  // The device keeps it until it is there.
  expect(localStorage.length).toBe(1);
  // The batch did arrive, only its answers were lost. Its echo settles it: x is 100 and not 200,
  // and the device lets go of its copy.
  store.onOp(told(1, move(100), ANN, server.sent[0]?.key));
  expect(xOf(store)).toBe(100);
  expect(localStorage.length).toBe(0);
  store.commit([move(5)]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(store.getState().saving).toBe('ok');
  expect(xOf(store)).toBe(105);
});

test('a change that is missing loads the board anew, with one’s own waiting work', async () => {
  // The store starts at seq 0 with an empty board.
  const store = await open();
  server.answer = () => ({ status: 503, body: {} });
  store.commit([{ type: 'add', item: makeItem('note', 7) }]);
  // The server has moved on to seq 5 without the store hearing of it.
  Object.assign(server, { items: [makeItem('note', 1, { x: 40 })], seq: 5 });
  // Seq 4 does not follow 0, so the store must load again. The snapshot at 5 already holds this
  // move; only seq 6 is added to it, and 40 + 2 gives 42.
  store.onOp(told(4, move(1)));
  store.onOp(told(6, move(2)));
  await settle();
  expect(xOf(store)).toBe(42);
  expect(store.getState()).toMatchObject({ seq: 6, status: 'live' });
  // The note that the server never accepted is laid over the fresh snapshot again.
  expect(store.getState().items.has(idOf(7))).toBe(true);
});

test('what the server refuses is taken back, and the rest is sent', async () => {
  const store = await open();
  server.answer = ({ ops }) => {
    const isFirst = ops[0]?.type === 'add' && ops[0].item.id === idOf(1);
    return isFirst
      ? { status: 403, body: { error: { code: 'forbidden', message: 'You cannot do that on this board.' } } }
      : { status: 200, body: { seq: 1 } };
  };
  // Two commits go as two batches, so refusing the first does not take the second along.
  store.commit([{ type: 'add', item: makeItem('note', 1) }]);
  store.commit([{ type: 'add', item: makeItem('note', 2) }]);
  await settle();
  expect([...store.getState().items.keys()]).toEqual([idOf(2)]);
  expect(store.getState().error).toBe('You cannot do that on this board.');
});

test('what cannot be read is no answer: the words go again', async () => {
  const store = await open();
  // The first answer has status 200 but no `seq`, so it proves nothing and the batch has to go
  // again.
  server.answer = () => ({ status: 200, body: server.sent.length === 1 ? {} : { seq: 1 } });
  store.commit([{ type: 'add', item: makeItem('note', 1) }]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(server.sent.map(({ key }) => key)).toEqual([server.sent[0]?.key, server.sent[0]?.key]);
});

test('words that were written before the host stopped everyone wait, and votes do not', async () => {
  server.items = [makeItem('note', 1)];
  const store = await open();
  let isHeld = true;
  server.answer = ({ ops }) =>
    isHeld && ops[0]?.type !== 'vote'
      ? { status: 423, body: { error: { code: 'held', message: 'You cannot do that on this board.' } } }
      : { status: 200, body: { seq: 9 } };
  store.commit([move(10)]);
  store.commit([{ type: 'vote', id: idOf(1), delta: 1 }]);
  await settle();
  expect(xOf(store)).toBe(10);
  // The held move stays visible and waits, while the vote passes it and has its answer. It is
  // still pending, as its op at seq 9 has not been told yet.
  expect(store.getState()).toMatchObject({ error: null, pending: [{ held: 'paused' }, { ackSeq: 9 }] });
  isHeld = false;
  // Long enough for the store to try the held batch again by itself.
  await vi.advanceTimersByTimeAsync(8000);
  expect(server.sent.at(-1)?.ops).toEqual([move(10)]);
  expect(store.getState().pending.some(({ held }) => held)).toBe(false);
});

const refusal = (status: number, code: string) => ({ status, body: { error: { code, message: code } } });
/**
 * `over` is the text the writer had before them, which need not be what the note holds by now.
 */
const write = (text: string, over = ''): BoardOp => ({
  type: 'update',
  id: idOf(1),
  patch: { data: { text } },
  over,
});
const textsOf = (store: BoardStore) =>
  [...store.getState().items.values()].flatMap((item) =>
    item.kind === 'note' && !item.deleted ? [item.data.text] : [],
  );

test('a full board keeps the words with their writer until there is room', async () => {
  server.items = [makeItem('note', 1), makeItem('note', 2)];
  const store = await open();
  let isFull = true;
  // Deleting is let through even on a full board, since it is what makes room.
  server.answer = ({ ops: [op] }) =>
    isFull && op?.type !== 'delete' ? refusal(422, 'full') : { status: 200, body: { seq: 9 } };
  store.commit([write('Tea')]);
  store.commit([{ type: 'add', item: makeItem('note', 3, { data: { text: 'Milk' } }) }]);
  store.commit([write('Green tea', 'Tea')]);
  await settle();
  expect(textsOf(store)).toEqual(['Green tea', '', 'Milk']);
  // After the first refusal the other two batches are not even tried, and the writer sees no
  // error.
  expect([server.sent.length, store.getState().error]).toEqual([1, null]);
  isFull = false;
  store.commit([{ type: 'delete', ids: [idOf(2)] }]);
  await settle();
  const [, ...others] = server.sent.map(({ ops: [op] }) => op?.type);
  // The delete overtakes the waiting words. Once it is through they follow in the order they were
  // written, which matters as the last update builds on the first.
  expect(others).toEqual(['delete', 'update', 'add', 'update']);
});

test('words for something that was deleted meanwhile come back in a note', async () => {
  server.items = [makeItem('note', 1)];
  const store = await open();
  server.answer = ({ ops: [op] }) =>
    op?.type === 'update' ? refusal(404, 'missing') : { status: 200, body: { seq: 9 } };
  store.commit([write('Tea')]);
  // Set after the commit and before the answer, so that the note is there when written on and gone
  // when the board is read anew.
  server.items = [makeItem('note', 1, { deleted: true })];
  await settle();
  expect(textsOf(store)).toEqual(['Tea']);
  expect(server.sent.at(-1)?.ops).toMatchObject([{ type: 'add', item: { data: { text: 'Tea' } } }]);
  // Where they may not write any more, they can still copy it.
  server.answer = () => refusal(403, 'forbidden');
  store.commit([{ type: 'add', item: makeItem('note', 4, { data: { text: 'Milk' } }) }]);
  await settle();
  expect(store.getState().error).toContain('Milk');
});

test.each([
  // The board is read anew meanwhile, and that takes its time.
  ['until they have another place', refusal(404, 'missing'), new Promise<never>(() => {})],
  ['for a new key, and come but once', refusal(403, 'no_board'), Promise.resolve(refusal(403, 'no_board'))],
])('refused words stay on the device %s', async (_, answer, ofSnapshot) => {
  server.items = [makeItem('note', 1)];
  const store = await open();
  server.answer = () => answer;
  // Taken after the store was opened, so the first load works as usual and only later snapshots
  // are replaced.
  const usual = fetch;
  vi.stubGlobal('fetch', async (url: string, request: RequestInit) => {
    if (!url.includes('/snapshot')) return usual(url, request);
    const { status, body } = await ofSnapshot;
    return Response.json(body, { status });
  });
  store.commit([write('Tea')]);
  await settle();
  // The words have left the pending ones, yet the device still holds one entry with them.
  expect([store.getState().pending.length, localStorage.length]).toEqual([0, 1]);
});

test('two people write in one note at the same time, and undo takes back only one’s own', async () => {
  server.items = [makeItem('note', 1)];
  const store = await open();
  // Nothing gets through, so one's own words are still pending when the other's arrive.
  server.answer = () => ({ status: 0, body: {} });
  store.commit([write('Tea')]);
  store.onOp(told(1, { type: 'update', id: idOf(1), patch: { data: { text: 'Milk' } } }));
  // Both began from the same text, so neither is lost: the other's words come first and one's own
  // go on a new line.
  expect(textsOf(store)).toEqual(['Milk\nTea']);
  store.undo();
  expect(textsOf(store)).toEqual(['Milk']);
});

test('a person whose role changes may do at once what it allows', async () => {
  const store = await open();
  const ann = { id: ANN, name: 'Ann', kind: 'member', present: true, me: true, colour: 0 } as const;
  store.onPeople([{ ...ann, role: 'viewer' }]);
  // The store refuses by itself and at once, without asking the server.
  expect(store.commit([{ type: 'add', item: makeItem('note', 1) }])).toBe(false);
  store.onPeople([{ ...ann, role: 'editor' }]);
  expect(store.commit([{ type: 'add', item: makeItem('note', 1) }])).toBe(true);
});

test('undo takes back one’s own latest change alone', async () => {
  server.items = [makeItem('note', 1)];
  const store = await open();
  store.commit([move(10)]);
  store.onOp(told(1, move(100)));
  store.undo();
  // 10 + 100 is 110, and taking back one's own 10 leaves 100. Going back to the state before the
  // move would have lost the other's 100.
  expect(xOf(store)).toBe(100);
  store.redo();
  expect(xOf(store)).toBe(110);
  expect(store.commit([{ type: 'delete', ids: [idOf(9)] }])).toBe(false);
  expect(store.getState().error).toBe('That item is not on the board.');
});

test('undo brings back what somebody wrote and left out, with its note', async () => {
  const store = await open();
  store.commit([{ type: 'add', item: makeItem('note', 1) }]);
  // The first list holds words that are not applied, the second what is done instead. One undo
  // covers both: the note returns and has the words.
  store.drop([write('Tea')], [{ type: 'delete', ids: [idOf(1)] }]);
  expect(textsOf(store)).toEqual([]);
  store.undo();
  expect(textsOf(store)).toEqual(['Tea']);
  // With no op to carry out the board looks the same, yet there is still a step to undo.
  store.drop([write('Milk', 'Tea')], []);
  expect(textsOf(store)).toEqual(['Tea']);
  store.undo();
  expect(textsOf(store)).toEqual(['Milk']);
});

test('what still waits when one leaves the board goes on to the server', async () => {
  const store = await open();
  server.answer = () => ({ status: 0, body: {} });
  store.commit([{ type: 'add', item: makeItem('note', 1) }]);
  store.commit([{ type: 'add', item: makeItem('note', 2) }]);
  await vi.advanceTimersByTimeAsync(500);
  store.destroy();
  server.answer = () => ({ status: 200, body: { seq: 0 } });
  // Emptied, so that only what is sent after the store has ended is counted.
  server.sent = [];
  await vi.advanceTimersByTimeAsync(10_000);
  // Each note goes up once and in the order it was added.
  expect(server.sent.map(({ ops: [op] }) => op?.type === 'add' && op.item.id)).toEqual([idOf(1), idOf(2)]);
  // Or a page that comes later would send it again.
  expect(localStorage.length).toBe(0);
});

test('a card whose change is on its way stays whole while others draw', async () => {
  const report = makeItem('report', 1);
  server.items = [report, makeItem('note', 2)];
  const store = await open();
  // The patch names one field of `data`. When another's op arrives and the pending change is laid
  // on again, the card's other fields must still be there.
  store.commit([{ type: 'update', id: idOf(1), patch: { data: { asOf: '2027-01-31' } } }]);
  store.onOp(told(1, { type: 'move', ids: [idOf(2)], dx: 5, dy: 0 }));
  expect(store.getState().items.get(idOf(1))?.data).toEqual({ ...report.data, asOf: '2027-01-31' });
});

test('words that were half written when the board finished go up, and are told to their writer where they come too late', async () => {
  server.items = [makeItem('note', 1)];
  const store = await open();
  const { board } = store.getState();
  store.onBoard({ ...board, finished: { pdfWanted: false, pdfPosted: false, pdfProblem: null } } as never);
  expect(store.commit([write('Anything new')])).toBe(false);
  // The refused commit left an error; without clearing it the check for null below would say
  // nothing about `commitLater`.
  store.clearError();
  // Unlike `commit`, this still takes words once the board is finished and leaves the decision to
  // the server.
  store.commitLater([write('Order chalk')]);
  await settle();
  expect(server.sent.map(({ ops }) => ops)).toEqual([[write('Order chalk')]]);
  expect(store.getState().error).toBeNull();
  server.answer = () => refusal(403, 'forbidden');
  store.commitLater([write('Order slates')]);
  await settle();
  // The refused words are quoted in the error, so that their writer can still copy them.
  expect(store.getState().error).toContain('“Order slates”');
});

test('whoever became a host while their page was away gets the numbers for hosts', async () => {
  const store = await open();
  server.items = [makeItem('report', 1)];
  // The role told here differs from the one that was loaded. No op is told, so the report can only
  // come from a snapshot that is read again.
  store.onPeople([{ id: ANN, role: 'editor' }] as never);
  await settle();
  expect(store.getState().items.size).toBe(1);
});
