/*
 * Runs `followMessages` against a pretend server: `texts` is what the server holds, and the
 * stubbed `fetch` answers from it through `answerTo`. A test changes `texts`, tells of it with
 * `news`, lets the fake clock run, and then compares `loaded()` with what the server has, or
 * `asked` with the requests it expects. Nothing moves unless the clock is advanced.
 */
import { QueryObserver } from '@tanstack/react-query';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { makeQuote } from '#shared/vocabulary/chat-messages.ts';
import { takeLiveEvent } from '#web/foundation/live/live-events.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { conversationWith, messageWith } from '../testing.tsx';
import { followMessages } from './follow-messages.ts';
import { messagesQuery } from './queries.ts';

/** What the page asked for. Answers take 20 ms, and tell how things stood when they were asked. */
let asked: string[];
let texts: string[];

/** The message that the newest one answers. */
let quoted: number | undefined;

/**
 * Counts from 1, so `m100` is `texts[99]`; an empty text stands for a deleted message.
 */
const plain = (seq: number) => {
  const text = texts[seq - 1] ?? '';
  return messageWith({ id: `m${seq}`, seq, text, deleted: text === '' });
};
const message = (seq: number) =>
  quoted && seq === texts.length ? { ...plain(seq), quote: makeQuote(plain(quoted)) } : plain(seq);
/**
 * 100 ms cover the 15 ms in which events gather and the 20 ms of an answer.
 */
const later = (ms = 100) => vi.advanceTimersByTimeAsync(ms);
const hear = (event: LiveEvent) => takeLiveEvent(event, () => {});
const news = (messageId: string, parentId?: string) =>
  hear({ type: 'message', conversationId: 'tea', messageId, ...(parentId && { parentId }) });
const loaded = () =>
  appQueryCache.getQueryData(messagesQuery('tea').queryKey)?.messages.map(({ text }) => text);

function answerTo(path: string): object {
  const id = /messages\/m(\d+)$/.exec(path)?.[1];
  if (id) return message(Number(id));
  const query = new URL(path, 'http://localhost').searchParams;
  // `before` is exclusive. With 120 texts and a limit of 50, the first page runs from 71 to 120,
  // and `before=71` gives 21 to 70.
  const end = Number(query.get('before') ?? texts.length + 1) - 1;
  const start = Math.max(0, end - Number(query.get('limit')));
  const messages = texts.slice(start, end).map((_, place) => message(start + place + 1));
  return { conversation: conversationWith(), messages, hasMore: start > 0, hasNewer: end < texts.length };
}

let leave = () => {};
const open = () => {
  // The observer makes the query active; without one, events would read nothing.
  leave = new QueryObserver(appQueryCache, messagesQuery('tea')).subscribe(() => {});
};

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  quoted = undefined;
  texts = Array.from({ length: 120 }, (_, place) => `Message ${place + 1}`);
  vi.stubGlobal('fetch', async (path: string) => {
    asked.push(path.replace('/api/v1/chat/', ''));
    // Built before the wait, so a change to `texts` in those 20 ms is not in it.
    const answer = Response.json(answerTo(path));
    await new Promise((resolve) => setTimeout(resolve, 20));
    return answer;
  });
  followMessages();
  open();
});
afterEach(() => {
  leave();
  appQueryCache.clear();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('an event reads the one message that it is about; only who missed events reads all that is loaded', async () => {
  await later();
  texts.push('The kettle is on.');
  texts[99] = 'Edited';
  asked = [];
  news('m121');
  news('m100');
  // A reply counts for its parent, so `m99` is read and not the reply.
  news('reply', 'm99');
  await later();
  expect(asked).toEqual(['messages/m121', 'messages/m100', 'messages/m99']);
  expect(loaded()?.slice(-22, -20)).toEqual(['Edited', 'Message 101']);
  expect(loaded()?.at(-1)).toBe('The kettle is on.');

  asked = [];
  await later(30_000);
  expect(asked).toEqual(['conversations/tea/messages?limit=50']);
  // Invalidating makes `queryFn` doubt everything, and the 51 messages now loaded are more than
  // the 50 of a poll.
  void appQueryCache.invalidateQueries({ queryKey: ['varno'] });
  await later();
  expect(asked.at(-1)).toBe('conversations/tea/messages?limit=100');
});

test('a message whose reading failed is asked for again', async () => {
  await later();
  texts.push('The kettle is on.');
  vi.spyOn(window, 'fetch').mockRejectedValueOnce(new TypeError('offline'));
  news('m121');
  await later();
  expect(loaded()?.at(-1)).toBe('The kettle is on.');
});

test('an answer that comes late takes back nothing of a message that has changed again', async () => {
  await later();
  // Asked first, with "Tea at four", but 300 ms on the way: the second answer overtakes it, and
  // `takeMessage` must drop this one by its turn.
  vi.spyOn(window, 'fetch').mockImplementationOnce(async (path) => {
    const answer = Response.json(answerTo(path as string));
    await new Promise((resolve) => setTimeout(resolve, 300));
    return answer;
  });
  for (const text of ['Tea at four', 'Tea at five']) {
    texts[119] = text;
    news('m120');
    await later();
  }
  // Without this wait the late answer would not have landed, and the test would prove nothing.
  await later(500);
  expect(loaded()?.at(-1)).toBe('Tea at five');
});

test('words that are deleted also go from the answers that quote them', async () => {
  await later();
  texts[98] = 'My password is tea';
  quoted = 99;
  void appQueryCache.invalidateQueries({ queryKey: ['varno'] });
  await later();
  const quotes = () =>
    appQueryCache.getQueryData(messagesQuery('tea').queryKey)?.messages.flatMap(({ quote }) => quote ?? []);
  expect(quotes()).toMatchObject([{ snippet: 'My password is tea' }]);
  texts[98] = '';
  // Only `m99` is read again, so the quote inside `m120` changes through `withQuotes` alone.
  news('m99');
  await later();
  expect(quotes()).toMatchObject([{ snippet: '', kind: 'deleted' }]);
});

test('a message that comes while the conversation is loading is not lost', async () => {
  // After 5 ms the first page is asked for but not there, and it was made without `m121`.
  await later(5);
  texts.push('The kettle is on.');
  news('m121');
  await later();
  expect(loaded()?.at(-1)).toBe('The kettle is on.');
});

test('a conversation that nobody looks at is read again when somebody does', async () => {
  await later();
  // Without an observer the event only marks the messages as stale; opening them again then
  // fetches.
  leave();
  asked = [];
  texts.push('The kettle is on.');
  news('m121');
  await later();
  expect(asked).toEqual([]);
  open();
  await later();
  expect(loaded()?.at(-1)).toBe('The kettle is on.');
});
