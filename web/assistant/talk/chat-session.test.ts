/*
 * Checks how a chat session deals with lost answers, text typed meanwhile, a second window and a
 * return after hours. The sessions are real and only `fetch` and the clock are replaced, so the
 * tests read the session's stores, the device storage and the requests that went out. Sessions
 * made in one test share local storage, as two sheets for the same person would, and it is cleared
 * after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SavedChat, SibboAnswer } from '#shared/records/sibbo.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { createChatSession } from './chat-session.ts';
import { readSavedChat } from './place.ts';

const answer: SibboAnswer = {
  answer: { text: 'Two.', ideas: [], numbers: [], followUps: [], mood: 'happy', sample: false },
  actions: [],
  cards: [],
  sources: [],
  missing: [],
};
const ann = { userId: 'ann', membershipId: 'ann at work' };
const place = { kind: 'channel', id: 'design', name: 'design' } as const;
/**
 * `typed` has to be true here: only words that came from the box are put back into it.
 */
const question = { ask: 'chat', words: 'How many?', shown: 'How many?', typed: true } as const;

const fetched = vi.fn<typeof fetch>();
beforeEach(() => {
  // The age of a question and of a saved chat is measured with `Date.now()`, so the clock stands
  // still unless a test moves it.
  vi.useFakeTimers({ now: Date.parse('2027-01-04T09:00:00Z') });
  vi.stubGlobal('fetch', fetched);
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
  localStorage.clear();
  // Forgets the calls as well as the replies; otherwise `keys` would count requests of an earlier
  // test.
  fetched.mockReset();
});
/** The keys under which the questions went. */
const keys = () =>
  new Set(
    fetched.mock.calls.map(
      ([, request]) => (JSON.parse(request?.body as string) as { clientKey: string }).clientKey,
    ),
  );

test('a question without an answer goes back into the box, and again under the same key', async () => {
  const session = createChatSession(ann, null);
  session.typed.set({ text: 'How many?', asked: null });
  fetched.mockRejectedValue(new TypeError('no network'));
  const asking = session.ask(question);
  // Checked before anything is awaited: the box is emptied in the same step in which the question
  // is sent.
  expect(session.typed.get().text).toBe('');
  // Faked timers do not run by themselves, so anything that waits on one before the failure is
  // final has to be driven on.
  await vi.runAllTimersAsync();
  await asking;
  expect(session.typed.get().text).toBe('How many?');
  expect(session.state.get()).toMatchObject({
    error: expect.anything(),
    turns: [{ text: 'How many?', unanswered: { again: question } }],
  });

  fetched.mockResolvedValue(Response.json(answer));
  await session.ask(question);
  expect(session.typed.get().text).toBe('');
  expect(session.state.get().turns).toEqual([
    { from: 'person', text: 'How many?' },
    { from: 'sibbo', result: answer },
  ]);
  // Two questions, one key: a network failure leaves the attempt stored, and the same words within
  // ten minutes take it up again.
  expect(keys().size).toBe(1);

  // A new response is needed, as a body can be read only once. The answer before has cleared the
  // attempt, so the same words now get a second key.
  fetched.mockResolvedValue(Response.json(answer));
  await session.ask(question);
  expect(keys().size).toBe(2);
});

test('what was typed while Sibbo thinks stays', async () => {
  const session = createChatSession(ann, null);
  fetched.mockResolvedValue(Response.json({}, { status: 500 }));
  const asking = session.ask(question);
  session.typed.set((now) => ({ ...now, text: 'And then' }));
  await asking;
  expect(session.typed.get().text).toBe('And then');
});

test('what another window put back goes once its answer is there', async () => {
  const session = createChatSession(ann, null);
  session.typed.set({ text: 'How many?', asked: null });
  fetched.mockResolvedValue(Response.json(answer));
  const asking = session.ask(question);
  const { asked } = session.typed.get();
  // Plays the other window: the words are back in the text and gone from `asked`, while the key is
  // the same. From that difference the waiting session knows that it may empty the box.
  session.typed.set({ text: 'How many?', asked: asked && { ...asked, words: '' } });
  await asking;
  expect(session.typed.get()).toEqual({ text: '', asked: null });
});

test('a conversation goes on with its last chat for twelve hours, until a new one is begun', async () => {
  const first = createChatSession(ann, place);
  fetched.mockResolvedValue(Response.json(answer));
  await first.ask(question);
  const { chatId } = first.state.get();
  // Eleven hours are within the twelve for which a chat is taken up again.
  vi.setSystemTime(Date.now() + 11 * HOUR_MS);
  const second = createChatSession(ann, place);
  expect(second.state.get().followed).toBe(chatId);
  const saved: SavedChat = { id: chatId, turns: [{ from: 'person', text: 'How many?' }], answering: true };
  second.takeSaved(saved);
  // Sibbo is still at work on it.
  await second.ask({ ...question, words: 'Why?', shown: 'Why?' });
  // The saved chat still waits for its answer, so the session is busy and 'Why?' is dropped before
  // it changes a turn or writes to the device. The stored time is therefore still that of the
  // first question, and the next line looks at it 11 + 2 = 13 hours later, past the limit.
  expect(second.state.get().turns).toHaveLength(1);
  expect(readSavedChat('ann', place, Date.now() + 2 * HOUR_MS)).toBeNull();
  // Whoever does not want to wait begins another one.
  const third = createChatSession(ann, place);
  third.takeSaved(saved);
  // Waiting for an earlier answer does not block a new chat; only a question that this session
  // itself has sent would.
  third.startNew();
  expect(third.state.get()).toMatchObject({ turns: [], followed: null });
  // Each session has its own state, so the second one still follows the chat and can take its
  // finished form.
  second.takeSaved({ ...saved, answering: false });
  expect(second.state.get()).toMatchObject({ chatId, followed: null });
  second.startNew();
  expect(readSavedChat('ann', place)).toBeNull();
});
