/*
 * Drives whole sessions against a mocked server and checks what the store, the server and other
 * windows end up with. Time is faked, so heartbeats, retries and waits happen only when a test
 * moves the clock. Before each test the server is set to answer everything well, and a test then
 * overrides the one answer it is about. What the device remembers is real and shared between
 * tests, so it is cleared after each.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Presentation } from '#shared/records/presentations.ts';
import {
  initialPresentationState,
  type PresentationMessage,
  type PresentationState,
} from '#shared/vocabulary/presentation-model.ts';
import { ApiError } from '#web/foundation/api.ts';
import * as queries from '../queries.ts';
import { remember, rememberedFor } from '../remembered.ts';
import type { PresentedFile } from './opening.ts';
import { openPresenterSession } from './presenter-session.ts';

// Without a factory, the exported functions become mocks that answer undefined until told
// otherwise. That is enough for the address of the slides, because the fetch below ignores it.
vi.mock('../queries.ts');
// The bytes are not read by anything here: the renderer is replaced as well.
vi.mock('#web/foundation/fetch-whole.ts', () => ({
  fetchWhole: async () => ({ status: 200, bytes: new ArrayBuffer(8) }),
}));
// Four slides, so 3 is the highest slide a session can reach in these tests.
vi.mock('#web/files/public/pages/pdf.ts', () => ({
  openPdfPages: async () => ({ count: 4, at: () => undefined, read: vi.fn(), destroy: vi.fn() }),
}));

// `posted` is declared further down, which works because it is read only when something is posted,
// long after the module has loaded.
vi.mock('../display-channel.ts', () => ({
  openPresentationChannel: () => ({
    post: ({ t }: PresentationMessage) => posted.push(t),
    close: () => {},
  }),
}));

/** What other windows were told, by its kind. */
let posted: string[];
const server = vi.mocked(queries);
const deck: PresentedFile = { id: 'deck', name: 'Frost.pdf', kind: 'pdf' };
/**
 * The two ways to fail that the session tells apart: `gone` is the server's own refusal and final,
 * while `lost` says nothing about the server's state and is worth another try.
 */
const gone = new ApiError(404, 'not_found', 'This presentation has ended.');
const lost = new ApiError(0, 'network', 'No network.');
/**
 * With `live` null the session enters no room, so these tests need no live connection.
 */
const running = (id: string, state: Partial<PresentationState> = {}): Presentation => ({
  id,
  code: 'ABCDEF',
  live: null,
  liveAvailable: true,
  startedAt: new Date().toISOString(),
  state: { ...initialPresentationState, ...state },
});
/**
 * The slide of each save, in order: a list such as [3, 0] shows both how often and what was saved.
 */
const states = () => server.saveState.mock.calls.map(([, { slide }]) => slide);

let over: string[];
let said: unknown[];
/**
 * Kept so that afterEach can release sessions that a test leaves running.
 */
let open: ReturnType<typeof openPresenterSession>[];
const present = async (file = deck) => {
  const session = openPresenterSession(file, {
    onOver: (message) => over.push(message),
    say: (text) => said.push(text),
  });
  // Noted before the clock moves, so that it is released even when the opening fails.
  open.push(session);
  // Enough for the chain of promises behind the opening to settle, and far below the shortest
  // repeating timer of 2000 ms.
  await vi.advanceTimersByTimeAsync(10);
  return session;
};

beforeEach(() => {
  // Comes before any session opens, as its timers have to be the faked ones.
  vi.useFakeTimers();
  over = [];
  said = [];
  posted = [];
  open = [];
  server.saveState.mockResolvedValue();
  server.readPeople.mockResolvedValue({ people: [] });
  server.sendHeartbeat.mockResolvedValue({ ended: false });
  server.startPresentation.mockResolvedValue({ ...running('new'), link: 'https://varno.example/p/key' });
});
afterEach(() => {
  // Released first, while the mocks still answer, since a release may save once more. Only then
  // are the timers dropped and the mocks reset.
  for (const session of open) session.release();
  vi.clearAllTimers();
  vi.useRealTimers();
  vi.resetAllMocks();
  // Otherwise the next test with this file would try to go on with this presentation.
  remember(deck.id, null);
});

test('a file goes on where this device left off: same code, last slide at most, downloads forbidden again', async () => {
  remember(deck.id, { id: 'old', link: 'https://varno.example/p/old' });
  // One answer gets lost.
  server.readPresentation.mockRejectedValueOnce(lost);
  // Slide 9 becomes 3, the smaller of 9 and 4 - 1. The view and the permission to copy are
  // dropped; the black screen and the open microphone stay.
  const before = { slide: 9, black: true, copyAllowed: true, openMic: true, view: { x: 0, y: 0, z: 2 } };
  server.readPresentation.mockResolvedValue(running('old', before));
  const session = await present();
  const state = { slide: 3, black: true, marks: {}, openMic: true };
  expect(session.store.get()).toMatchObject({ link: 'https://varno.example/p/old', state });
  // toMatchObject above would let extra fields pass. This one proves that copyAllowed and view are
  // really gone.
  expect(session.store.get().state).toEqual(state);
  // One save although the presenter did nothing: resuming saves at once, so that the server too
  // forbids downloads again.
  expect(server.saveState.mock.calls).toEqual([['old', state]]);
  expect(server.startPresentation).not.toHaveBeenCalled();

  // Clamped to 3, where it already is, so nothing is saved.
  session.goToSlide(4);
  expect(states()).toEqual([3]);
  session.goToSlide(0);
  await vi.advanceTimersByTimeAsync(0);
  expect(states()).toEqual([3, 0]);
});

test('what is over on the server begins anew, and what ends there ends here', async () => {
  remember(deck.id, { id: 'old', link: null });
  // A refusal is not asked a second time; the session goes straight on to start a new
  // presentation.
  server.readPresentation.mockRejectedValue(gone);
  const session = await present();
  expect(rememberedFor(deck.id)).toEqual({ id: 'new', link: 'https://varno.example/p/key' });
  // One lost heartbeat ends nothing. The next, 30 seconds later, brings the end.
  server.sendHeartbeat.mockRejectedValueOnce(lost);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(over).toEqual([]);
  server.sendHeartbeat.mockResolvedValue({ ended: true, reason: 'quota' });
  await vi.advanceTimersByTimeAsync(30_000);
  expect(over).toEqual(['This vavado has used its live presentation minutes for this month.']);
  expect(rememberedFor(deck.id)).toBeNull();
  // The slide still moves on this page, but an ended session has no id to save under.
  session.goToSlide(2);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(server.saveState).not.toHaveBeenCalled();
});

test('marks of a presentation that ended on the server stay with the presenter', async () => {
  const session = await present();
  const mark = { id: 'a', color: '#000000', width: 1, alpha: 1, pts: [1, 1] };
  // A single mark decides the outcome: without one, onOver would be called and the desk would
  // close.
  session.present({ t: 'mark', slide: 0, mark });
  server.sendHeartbeat.mockRejectedValue(gone);
  await vi.advanceTimersByTimeAsync(30_000);
  // The desk stays open, since the drawing exists only here and can still be kept.
  expect(over).toEqual([]);
  expect(session.store.get()).toMatchObject({
    endedBecause: 'This presentation has ended.',
    presentation: null,
    state: { marks: { 0: [mark] } },
  });
});

test('a page that was closed while it began leaves one presentation, which the next one goes on with', async () => {
  // Held back by hand, so that the page can close while the server is still starting the
  // presentation.
  const start = Promise.withResolvers<Presentation>();
  server.startPresentation.mockReturnValue(start.promise);
  const session = await present();
  session.release();
  start.resolve(running('late'));
  await vi.advanceTimersByTimeAsync(120_000);
  // The start is deliberately not aborted with the page. Its id is remembered, and the next
  // opening resumes it.
  expect(rememberedFor(deck.id)).toEqual({ id: 'late', link: null });
  // Two minutes hold four heartbeats, but the timers are set only after the check for an aborted
  // opening.
  expect(server.sendHeartbeat).not.toHaveBeenCalled();
});

test('the last slide is saved after the page was closed, unless the file is open again', async () => {
  for (const isOpenAgain of [false, true]) {
    const session = await present();
    // Clears the saves of the opening, then lets the save of slide 2 fail once.
    server.saveState.mockClear().mockRejectedValueOnce(lost);
    session.goToSlide(2);
    session.release();
    server.readPresentation.mockResolvedValue(running('new', { slide: 1 }));
    if (isOpenAgain) await present();
    await vi.advanceTimersByTimeAsync(20_000);
    // Alone, the closed session tries slide 2 again. When the file is open again, the new session
    // saves the slide 1 it resumed with, and a late 2 from the old one must not overwrite it.
    expect(states()).toEqual(isOpenAgain ? [2, 1] : [2, 2]);
  }
});

test('without the server the slides can still be shown, and a long wait survives a lost answer', async () => {
  // The answers come 2 seconds apart: pending at once, lost at 2000 ms, ready at 4000 ms. Hence
  // the 4010 below.
  server.prepareSlides.mockResolvedValueOnce({ status: 'pending' }).mockRejectedValueOnce(lost);
  server.prepareSlides.mockResolvedValue({ status: 'ready', notes: ['Say hello'] });
  server.startPresentation.mockRejectedValue(lost);
  const session = await present({ ...deck, kind: 'pptx' });
  expect(session.store.get().phase).toBe('preparing');
  await vi.advanceTimersByTimeAsync(4010);
  expect(session.store.get()).toMatchObject({
    phase: 'presenting',
    presentation: null,
    shareFailure: 'No network.',
    notes: ['Say hello'],
  });
  session.goToSlide(1);
  expect(session.store.get().state.slide).toBe(1);
  // Without a presentation there is no id, so ending asks nothing of the server.
  await session.end();
  expect(server.endForEveryone).not.toHaveBeenCalled();
});

test('a slide that is full takes no more marks, says so, and is saved as ever', async () => {
  const mark = { color: '#000000', width: 1, alpha: 1, pts: [1, 1] };
  // Ids from m0 to m499, which is as many as one slide takes.
  const full = Array.from({ length: 500 }, (_, at) => ({ ...mark, id: `m${at}` }));
  remember(deck.id, { id: 'old', link: null });
  server.readPresentation.mockResolvedValue(running('old', { marks: { 0: full } }));
  const session = await present();
  // Forgets the save made on resuming, so that the check below sees only what drawing causes.
  server.saveState.mockClear();
  // A line as the pen sends it: first the ink while drawing, then the finished mark.
  const draw = (id: string) => {
    session.present({ t: 'ink', slide: 0, ...mark, id });
    session.present({ t: 'mark', slide: 0, mark: { ...mark, id } });
  };
  draw('new');
  expect(session.store.get().state.marks[0]).toHaveLength(500);
  // One message for the whole line, although both the ink and the mark were turned away.
  expect(said).toEqual(['This slide holds no more marks. Clear it to go on drawing.']);
  expect(server.saveState).not.toHaveBeenCalled();
  // Leaves 499, so the next line fits and lands at the end.
  session.present({ t: 'erase', slide: 0, ids: ['m0'] });
  draw('new');
  expect(session.store.get().state.marks[0]?.at(-1)?.id).toBe('new');
});

test('everybody may speak only while the server knows it, whatever becomes of its answers', async () => {
  const session = await present();
  const isOpen = () => session.store.get().state.openMic === true;
  const saved = () => server.saveState.mock.calls.at(-1)?.[1].openMic;
  server.openMicrophones.mockRejectedValueOnce(new ApiError(409, 'busy', 'The room is busy.'));
  session.openMic(true);
  // Checked before the clock moves: the switch shows and is saved at once, ahead of the server's
  // answer.
  expect([isOpen(), saved()]).toEqual([true, true]);
  await vi.advanceTimersByTimeAsync(10);
  // The refusal takes it back in the state and in what is saved, and the presenter reads the
  // server's own words.
  expect([isOpen(), saved(), said]).toEqual([false, false, ['The room is busy.']]);

  // The answer is lost: it may be open there, so it is closed for certain.
  server.openMicrophones.mockClear().mockRejectedValueOnce(lost).mockResolvedValue(undefined);
  session.openMic(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect(isOpen()).toBe(false);
  // After the lost `true` a `false` follows unasked, as nobody can know whether the first one
  // arrived.
  expect(server.openMicrophones.mock.calls).toEqual([
    ['new', true],
    ['new', false],
  ]);
  session.openMic(true);
  session.openMic(false);
  session.openMic(true);
  await vi.advanceTimersByTimeAsync(10);
  // The last of three quick presses wins, here and on the server.
  expect([isOpen(), server.openMicrophones.mock.calls.at(-1)]).toEqual([true, ['new', true]]);
});

test('whoever follows loses no line that is still being drawn', async () => {
  const session = await present();
  // Drops what the opening posted, so that only the drawing counts.
  posted = [];
  const mark = { id: 'a', color: '#000000', width: 1, alpha: 1, pts: [1, 1] };
  session.present({ t: 'ink', slide: 0, ...mark });
  // The state would be repeated at 10 and 20 seconds. Both are held back, because a full state
  // does not contain the unfinished line and would wipe it for those who watch.
  await vi.advanceTimersByTimeAsync(25_000);
  expect(posted).toEqual(['ink']);
  session.present({ t: 'mark', slide: 0, mark });
  // The finished mark is part of the state, so the state follows at once, and the repeating goes
  // on from there.
  expect(posted).toEqual(['ink', 'mark', 'state']);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(posted.at(-1)).toBe('state');
});
