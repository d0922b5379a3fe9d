/*
 * Renders the card stack with the real card store and actions and checks, through the DOM, what
 * becomes of cards as time passes, somebody writes or the window narrows. Each test mounts the
 * stack with `show`, puts cards into the store with `news`, then drives them with DOM events and
 * `pass`. `fetch`, the clock and the toast are mocked, so countdowns, retries and request bodies
 * can be followed exactly. The store belongs to the module rather than to a render, so the tests
 * share it and have to leave it empty.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PopupCard } from '#shared/records/popups.ts';
import { popupActions } from './popup-actions.ts';
import { PopupStack } from './popup-stack.tsx';
import { popupStore } from './popup-store.ts';

const server = vi.fn<(path: string, request: { body: string }) => Promise<Response>>();
const toast = vi.fn<(text: unknown) => void>();

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', server);
  // The reset also forgets the calls of the test before, which the count of requests further down
  // relies on. Unless a test says otherwise, the server then answers 204 without a body.
  server.mockReset().mockImplementation(async () => new Response(null, { status: 204 }));
});
afterEach(() => {
  // `remove` puts a new array into the store instead of changing the old one, so the loop can go
  // on over the list it began with.
  for (const { card } of popupStore.list()) popupStore.remove(card.notificationId);
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const news = (notificationId: string, more: Partial<PopupCard> = {}) =>
  act(() =>
    popupStore.add({
      notificationId,
      readerId: 'me',
      kind: 'direct',
      who: null,
      whoName: 'Ben',
      where: null,
      subject: null,
      text: notificationId,
      conversationId: 'c1',
      messageId: 'm1',
      threadId: null,
      ticketId: null,
      url: '/app/chat/c1',
      canAssign: false,
      ...more,
    }),
  );

/** Answers what makes the window narrow. */
function show(staySec: 0 | 5) {
  // Navigation does nothing here: the tests judge by the cards, the storage and the requests, not
  // by the page that would open.
  const actions = popupActions(() => {}, { toast, meId: async () => 'me' });
  const stack = (isNarrow: boolean) => (
    <PopupStack
      prefs={{ corner: 'bottom-right', size: 'compact', staySec, fullScreen: true }}
      {...{ actions, isNarrow }}
    />
  );
  const { rerender } = render(stack(false));
  return () => rerender(stack(true));
}

/**
 * The async form lets promises settle between timers, so `pass(0)` is enough to finish work that
 * waits for no timer. `act` has React apply the updates before the next expectation.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
/**
 * Gives the cards from top to bottom by the first `x` and digit in their text. This works because
 * `news` uses the id as the text; a card without such a text would come out as undefined.
 */
const shown = () => screen.queryAllByRole('group').map((card) => card.textContent?.match(/x\d/)?.[0]);

test('a card goes when its time is over, without the time for which the pointer was on it', async () => {
  show(5);
  news('x1');
  await pass(1000);
  fireEvent.pointerEnter(screen.getByRole('group'));
  await pass(3000);
  fireEvent.pointerLeave(screen.getByRole('group'));
  // 1000 ms before the pointer came and 3800 ms after it left make 4800 of the 5000, so the card
  // still stands. The next 400 bring it to 5200. Had the 3000 under the pointer counted, it would
  // be gone by now.
  await pass(3800);
  expect(shown()).toEqual(['x1']);
  await pass(400);
  expect(shown()).toEqual([]);
});

test('where somebody writes nothing moves, and “Clear all” leaves it', async () => {
  show(0);
  for (const id of ['x1', 'x2']) news(id);
  // The newest card is on top, so index 1 is `x1`, the older of the two. Opening its box is what
  // holds it.
  fireEvent.click(screen.getAllByRole('button', { name: 'Reply' })[1] as HTMLElement);
  expect(shown()).toEqual(['x2', 'x1']);
  for (const id of ['x3', 'x4', 'x5']) news(id);
  // New cards go in right behind the held one, so the store has x2, x1, x5, x4, x3. Three are
  // shown: `x1` because it is held, and the first two of the others, `x2` and `x5`.
  expect(shown()).toEqual(['x2', 'x1', 'x5']);
  fireEvent.click(screen.getByRole('button', { name: 'Clear all' }));
  // The two cards that were not shown, `x3` and `x4`, are closed as well; otherwise they would
  // move up now.
  expect(shown()).toEqual(['x1']);
  // The first Escape leaves the box, the next one the card.
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Escape' });
  expect(screen.queryByRole('textbox')).toBeNull();
  fireEvent.keyDown(screen.getByRole('group'), { key: 'Escape' });
  expect(shown()).toEqual([]);
});

test('a folded answer stays with its card, which stays too, and only a card at rest opens', async () => {
  show(5);
  news('x1');
  const box = () => screen.getByRole<HTMLInputElement>('textbox');
  const reply = () => fireEvent.click(screen.getByRole('button', { name: 'Reply' }));
  reply();
  fireEvent.change(box(), { target: { value: 'Nearly' } });
  // A click on the words opens a card at rest. Here the box is open, so the card must stay and
  // keep what was written.
  fireEvent.click(screen.getByText('x1'));
  expect(box().value).toBe('Nearly');
  fireEvent.keyDown(box(), { key: 'Escape' });
  // Four times the five seconds a card stays. The box is folded, but the answer begun in it keeps
  // the card.
  await pass(20_000);
  reply();
  expect(box().value).toBe('Nearly');
});

// Each row ends with the place under which the unsent text is looked for: the conversation, a dot
// and the thread. Without a thread nothing follows the dot, as in `c7.`.
test.each([
  ['opened by its words', { conversationId: 'c7' }, () => fireEvent.click(screen.getByText('x1')), 'c7.'],
  [
    'closed',
    { kind: 'thread_reply', threadId: 't7' },
    () => fireEvent.click(screen.getByRole('button', { name: 'Close' })),
    'c1.t7',
  ],
] as const)('what was begun on a card that is %s goes on in the box there', async (_, card, leave, place) => {
  show(0);
  news('x1', card);
  fireEvent.click(screen.getByRole('button', { name: 'Reply' }));
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Nearly' } });
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Escape' });
  leave();
  await pass(0);
  expect(shown()).toEqual([]);
  expect(localStorage.getItem(`varno.unsent.chat.me.${place}`)).toContain('"text":"Nearly"');
});

test('a window that gets narrow keeps the card in which somebody writes, and no other', () => {
  const narrow = show(0);
  for (const id of ['x1', 'x2']) news(id);
  fireEvent.click(screen.getAllByRole('button', { name: 'Reply' })[1] as HTMLElement);
  const box = screen.getByRole<HTMLInputElement>('textbox');
  fireEvent.change(box, { target: { value: 'Nearly' } });
  narrow();
  expect(shown()).toEqual(['x1']);
  // It has to be the same element and not just an equal one: a box that is mounted anew would lose
  // the focus and the cursor.
  expect(screen.getByRole('textbox')).toBe(box);
});

test('an answer goes to its thread, once however often it is tried, and other words take its place', async () => {
  show(0);
  news('x1', { kind: 'thread_reply', threadId: 't1' });
  fireEvent.click(screen.getByRole('button', { name: 'Reply' }));
  const send = async (text: string) => {
    fireEvent.change(screen.getByRole('textbox'), { target: { value: text } });
    fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' });
    // It is tried again by itself.
    for (const ms of [0, 1000, 4000]) await pass(ms);
  };
  // `fetch` rejects with a TypeError when the network fails, so no try in this test gets an
  // answer.
  server.mockRejectedValue(new TypeError('offline'));
  await send('   ');
  await send('Yes');
  await send('Yes');
  await send('Yes, today');
  const bodies = server.mock.calls.map(([, { body }]) => JSON.parse(body) as Record<string, string>);
  // Tries of one answer share a `clientKey`, so the map leaves one body for each key, in the order
  // in which the keys first came.
  const answers = [...new Map(bodies.map((body) => [body.clientKey, body])).values()];
  expect(answers).toMatchObject([
    { text: 'Yes', parentId: 't1' },
    { text: 'Yes, today', insteadOf: [answers[0]?.clientKey] },
  ]);
  // Three sends with three tries each. The blank text sends nothing, and the second “Yes” goes out
  // under the key of the first.
  expect(bodies).toHaveLength(9);
  expect(toast).toHaveBeenCalledWith('That did not work. Try again.', 'error');
});

test('a test card does all that others do, without the server', async () => {
  show(0);
  news('test-1');
  fireEvent.click(screen.getByRole('button', { name: 'Mark as read' }));
  await pass(0);
  expect(popupStore.list()).toEqual([]);
  expect(server).not.toHaveBeenCalled();
});
