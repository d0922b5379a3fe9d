/*
 * Checks how something is presented and drawn on in a call, from Ann's side, with the real
 * callStore and session. Requests go to whatever function a test puts into `server.present`, and
 * messages for the others are decoded into `sent`. `changes` counts as the server would: an answer
 * with a lower count than the page already knows must not win. beforeEach clears the call, the
 * messages and the count, and `show` then decides who presents.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Call, CallPresenting, PresentAnswer } from '#shared/records/calls.ts';
import type { PresentInCall } from '#shared/rules/calls.ts';
import type { CallMarkMessage, SlideMark } from '#shared/rules/marks.ts';
import { ApiError } from '#web/foundation/api.ts';
import { callStore, NO_CALL } from '#web/foundation/call-state.ts';
import {
  applyMark,
  type CallMarks,
  callLaser,
  callMarks,
  followPresented,
  MOST_MARKS,
  mark,
  takeMark,
} from './marks.ts';
import { askedPage, presentFile, stopPresenting, turnPage } from './presenting.ts';
import { applyCall, session } from './session.ts';

/**
 * vi.mock is moved above the imports, so what its factory uses has to be hoisted too. Nothing
 * resets `present` between tests: one that presents sets its own.
 */
const server = vi.hoisted(() => ({
  present: null as unknown as (what: PresentInCall) => Promise<PresentAnswer>,
}));
vi.mock('../queries.ts', () => ({ presentInCall: (_: string, what: PresentInCall) => server.present(what) }));

const [ann, ben, cat] = ['ann', 'ben', 'cat'];
const file = '7d444840-9dc0-41d1-b245-5ffdce74fad2';

let sent: [message: CallMarkMessage, to: readonly string[] | undefined][];
let changes: number;

/** Ann's page, while somebody presents the file. */
function show(by: string): void {
  const presenting: CallPresenting = { by, kind: 'file', fileId: file, page: 0 };
  callStore.set({
    ...NO_CALL,
    phase: 'live',
    call: { id: 'call', identity: ann, presenting, changes } as Call,
  });
  followPresented();
}
const now = () => callStore.get().call?.presenting;
const markOf = (id: string, more: Partial<SlideMark> = {}): SlideMark => ({
  id,
  color: '#e0312b',
  width: 2,
  alpha: 1,
  pts: [1, 1, 5, 5],
  ...more,
});

beforeEach(() => {
  vi.useFakeTimers();
  sent = [];
  // session.ts keeps its presentedAt from test to test, and they all use the id `call`. The first
  // test leaves it at 3, so a later answer has to count at least 3 to be taken; the ready one in
  // the next test counts 4.
  changes = 1;
  callStore.set(NO_CALL);
  followPresented();
  session.media = {
    sendData: (bytes: Uint8Array, { to }: { to?: readonly string[] }) =>
      sent.push([JSON.parse(new TextDecoder().decode(bytes)) as CallMarkMessage, to]),
    setScreenShare: async () => {},
  } as unknown as typeof session.media;
  return () => {
    session.media = null;
    vi.useRealTimers();
  };
});

test('two quick presses turn two pages, and no older answer turns back', async () => {
  show(ann);
  const asked: (number | undefined)[] = [];
  const answers: (() => void)[] = [];
  server.present = ({ page, fileId }) => {
    asked.push(page);
    const { promise, resolve } = Promise.withResolvers<PresentAnswer>();
    const presenting = { by: ann, kind: 'file', fileId, page } as CallPresenting;
    changes += 1;
    const answer: PresentAnswer = { status: 'ready', presenting, changes };
    answers.push(() => resolve(answer));
    return promise;
  };
  const turning = turnPage(1);
  void turnPage(2);
  void turnPage(3);
  // Only the first turn sends a request. The other two just overwrite askedPage while isTurning is
  // set, so page 2 is never asked for.
  expect([asked, askedPage.get()]).toEqual([[1], 3]);
  answers[0]?.();
  await vi.advanceTimersByTimeAsync(0);
  expect([asked, askedPage.get()]).toEqual([[1, 3], 3]);
  answers[1]?.();
  await turning;
  expect([now()?.page, askedPage.get()]).toEqual([3, null]);
  // Read before the last turn, it only comes now.
  applyCall({
    ...(callStore.get().call as Call),
    changes: 2,
    presenting: { by: ann, kind: 'file', page: 1 },
  });
  // The late call counts 2, which is not older than the 1 of the call in the store, so it is
  // applied. Its page is not, because the last turn was answered with 3 and newestPresenting keeps
  // that.
  expect(now()?.page).toBe(3);
});

test('a file that is made ready is asked for until it is there, and not after that was called off', async () => {
  show(ben);
  const states: PresentAnswer['status'][] = ['preparing', 'preparing', 'ready'];
  const kinds: (string | null)[] = [];
  server.present = async ({ kind, fileId }) => {
    kinds.push(kind);
    changes += 1;
    const status = kind === null ? 'ready' : (states.shift() ?? 'ready');
    const presenting = kind === null ? null : ({ by: ann, kind, fileId } as CallPresenting);
    return { status, presenting, changes };
  };
  const presented = presentFile(file, new AbortController().signal);
  // Requests go out at 0, 1500 and 3000 ms, and the third finds the file ready.
  await vi.advanceTimersByTimeAsync(3000);
  await presented;
  expect([kinds.length, now()?.by]).toEqual([3, ann]);

  const closing = new AbortController();
  states.push('preparing');
  void presentFile(file, closing.signal);
  await vi.advanceTimersByTimeAsync(100);
  // This falls into the wait after a `preparing` answer. Nobody sees the file yet, so nothing has
  // to be taken back and the fourth request stays the last.
  closing.abort();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(kinds).toHaveLength(4);
  // It was ready at the very moment in which the sheet was closed.
  const late = new AbortController();
  const calledOff = presentFile(file, late.signal);
  late.abort();
  // The request was already out when the signal was aborted, and its answer is `ready`.
  // presentFile therefore sends one more with kind null to take the file away.
  await calledOff;
  expect([kinds.at(-1), now()]).toEqual([null, null]);

  server.present = () => Promise.reject(new ApiError(422, 'not_shown', 'This file could not be opened.'));
  // A refusal is thrown at once. Another try would wait on the fake timers, which nobody moves on
  // here.
  await expect(presentFile(file, new AbortController().signal)).rejects.toThrow('could not be opened');
});

test('whoever cannot take their file away again is told', async () => {
  show(ann);
  server.present = () => Promise.reject(new TypeError('offline'));
  await stopPresenting();
  // No answer came, so the file stays as it was. The notice is due because no screen was shared:
  // with one, a failure here stays silent.
  expect([now()?.by, callStore.get().notice]).toEqual([ann, 'That did not work. Try again.']);
});

/**
 * Each `after` starts from this same object, so applyMark must not change what it is given.
 */
const blank: CallMarks = { file, pages: {}, over: new Set() };
const after = (...messages: Record<string, unknown>[]) =>
  messages.reduce<CallMarks>(
    (marks, message) => applyMark(marks, { f: file, slide: 0, ...message } as CallMarkMessage),
    blank,
  );
const ink = (id: string, pts = [1, 1]) => ({ t: 'ink', ...markOf(id, { pts }) });

test('strokes grow as they come, and nothing that is over comes back', () => {
  expect(after(ink('a'), ink('a', [2, 2])).pages[0]?.[0]?.pts).toEqual([1, 1, 2, 2]);
  const long = Array.from({ length: 3990 }, () => 1);
  // Two parts of 3990 numbers would make 7980, and the stroke is cut at 4000.
  expect(after(ink('a', long), ink('a', long)).pages[0]?.[0]?.pts).toHaveLength(4000);
  const finished = [ink('a'), { t: 'mark', mark: markOf('a') }];
  // A finished mark replaces the points collected so far, and ink that arrives late adds nothing
  // to it.
  expect(after(...finished, ink('a', [9, 9])).pages[0]?.[0]?.pts).toEqual([1, 1, 5, 5]);
  expect(after(...finished, { t: 'erase', ids: ['a'] }, ink('a')).pages).toEqual({});
  expect(after(ink('a'), { t: 'clear' }, ink('a')).pages).toEqual({});
});

test('a page holds 400 marks for everybody, and whoever draws more is told', () => {
  const full = Array.from({ length: MOST_MARKS }, (_, at) => ({ t: 'mark', mark: markOf(`m${at}`) }));
  const marks = after(...full, ink('more'), { t: 'mark', mark: markOf('more') });
  expect(marks.pages[0]).toHaveLength(MOST_MARKS);
  // A full page still takes a mark whose id it has, as that replaces one. The marks beside it stay
  // the very same objects.
  const again = applyMark(marks, { t: 'mark', f: file, slide: 0, mark: markOf('m0', { color: '#000000' }) });
  expect([again.pages[0]?.[0]?.color, again.pages[0]?.[1] === marks.pages[0]?.[1]]).toEqual([
    '#000000',
    true,
  ]);

  show(ann);
  callMarks.set(marks);
  mark({ t: 'mark', slide: 0, mark: markOf('more') });
  expect([sent, callStore.get().notice]).toEqual([[], expect.stringContaining('no more marks')]);
});

test('newcomers get every mark from the presenter, and from nobody else', async () => {
  const take = (from: string, message: object) =>
    takeMark(from, new TextEncoder().encode(JSON.stringify({ f: file, ...message })));
  show(ann);
  mark({ t: 'mark', slide: 10, mark: markOf('b') });
  mark({ t: 'mark', slide: 2, mark: markOf('a') });
  sent = [];
  await take(cat ?? '', { t: 'hello' });
  // The marks come in the order of their slides, not as they were drawn, and go to the newcomer
  // alone. A reset carries no slide, hence the false.
  expect(sent.map(([message, to]) => [message.t, 'slide' in message && message.slide, to])).toEqual([
    ['reset', false, [cat]],
    ['mark', 2, [cat]],
    ['mark', 10, [cat]],
  ]);
  await take(ben ?? '', { t: 'clear', slide: 2 });
  expect(callMarks.get().pages[2]).toHaveLength(1);

  show(ben ?? '');
  callMarks.set(blank);
  // Ben presents now, so Cat's mark is dropped. What comes from Ben's `.screen` identity counts as
  // his, while a width of 1000 is turned down even from him.
  await take(cat ?? '', { t: 'mark', slide: 0, mark: markOf('c') });
  await take(`${ben}.screen`, { t: 'mark', slide: 0, mark: markOf('d') });
  await take(ben ?? '', { t: 'mark', slide: 0, mark: markOf('e', { width: 1000 }) });
  await take(ben ?? '', { t: 'laser', slide: 0, x: 5, y: 6 });
  expect(callMarks.get().pages[0]?.map(({ id }) => id)).toEqual(['d']);
  expect(callLaser.get()).toEqual({ slide: 0, x: 5, y: 6 });
  vi.advanceTimersByTime(1500);
  expect(callLaser.get()).toBeNull();
  // Ann only watches here, so her own clear changes nothing.
  mark({ t: 'clear', slide: 0 });
  expect(callMarks.get().pages[0]).toHaveLength(1);
});
