/*
 * Drives the sending of chat messages through a stubbed fetch and a fake clock, so that each test
 * decides when an answer comes and how much time passes. A test hands messages to `sendMessages`,
 * lets time run with `later`, then answers the collected posts in the order it wants. What came of
 * it is read from the pending messages, the cached page of the conversation, `localStorage` and
 * the toast mock. The sending module keeps its messages and turns between tests, so the cleanup
 * after each one has to empty them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MessagePage } from '#shared/records/chat.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type { UploadBatch } from '#web/files/public/sending/uploads.ts';
import { askAs } from '#web/foundation/api.ts';
import { isAnythingOwnAtStake, isAnythingWaiting } from '#web/foundation/device/ask-before-leaving.ts';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { pretendPhone } from '#web/foundation/host/testing.ts';
import { takeNavigate } from '#web/foundation/host.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { conversationWith, messageWith } from '../testing.tsx';
import type { PendingMessage } from './pending-message.ts';
import { messagesQuery } from './queries.ts';
import { allPending, discardMessage, forget, retryMessage, sendMessages, showPlace } from './sending.ts';

/**
 * A `parentId` of null means the conversation itself. Leaving such a place tells of no failure,
 * whereas leaving a thread does.
 */
const place = { writerId: 'ann', conversationId: 'tea', parentId: null };
const toast = vi.fn<(text: unknown) => void>();

type Post = {
  body: { text: string; clientKey: string; fileIds?: string[] };
  /**
   * Resolves the promise that fetch returned. Only the first call counts, so a loop may answer old
   * posts again without effect.
   */
  answer: (answer: Response) => void;
};
/** What was posted, each waiting for its answer. */
let posts: Post[];

/** The server takes a message, or the answer of the first one with its key. */
const accept = ({ body, answer }: Post, more: object = {}) =>
  answer(
    Response.json({
      ...messageWith({ id: body.clientKey, seq: 7, ...body }),
      notInConversation: [],
      accessGiven: [],
      ...more,
    }),
  );

/** The files of a message. */
const batchOf = (files: UploadBatch['files']): UploadBatch => {
  // No links, so the posted body has no `linkIds`; `files` runs anew at each attempt, which lets a
  // mock fail first and succeed later.
  const batch = { files, links: async () => [], names: ['plan.pdf'], previews: [], drop: () => {} };
  // By default no file is lost, and the rest is a batch with the same `files`, so a retry after a
  // failure asks for them again. It is built only when called, since building it at once would
  // never end.
  return { ...batch, withoutLost: () => ({ rest: batchOf(files), lost: [] }) };
};

const shown = () =>
  appQueryCache.getQueryData(messagesQuery('tea').queryKey)?.messages.map(({ text }) => text);
const states = () => allPending().map(({ text, failed }) => `${text}${failed ? ' failed' : ''}`);
/**
 * Even with 0 ms this runs promise callbacks and timers that are due. An accepted message needs
 * that: it leaves the pending ones in a `setTimeout` after it was put in the list.
 */
const later = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
  vi.useFakeTimers();
  askAs('ann');
  posts = [];
  toast.mockReset();
  // No post settles by itself. One that a test leaves unanswered runs into the time limit of 20
  // seconds.
  vi.stubGlobal(
    'fetch',
    (_path: string, { body }: { body: string }) =>
      new Promise<Response>((answer) => posts.push({ body: JSON.parse(body), answer })),
  );
  // Sent messages are looked for in this page, and the toast about a failure takes the title of
  // the conversation from it.
  const page: MessagePage = {
    conversation: conversationWith(),
    messages: [],
    hasMore: false,
    hasNewer: false,
  };
  appQueryCache.setQueryData(messagesQuery('tea').queryKey, page);
});
afterEach(async () => {
  // Discarded messages are not sent again, so deliveries that still wait end at their next check.
  for (const message of allPending()) discardMessage(message);
  appQueryCache.clear();
  // Must come while the clock is still fake and fetch still stubbed. Turns are kept by
  // conversation, so a message that hangs in "tea" could hold up the first one of the next test; a
  // minute is well past the 20 seconds for answers and for slow files.
  await later(60_000);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('an answer after the time ran out still counts, and all attempts are one message', async () => {
  void sendMessages(place, [{ text: 'Tea?' }], toast);
  await later(19_999);
  expect(states()).toEqual(['Tea?']);
  await later(1);
  expect(states()).toEqual(['Tea? failed']);
  // The message waits for a line after the timeout, so this wakes the delivery that is already
  // under way instead of starting a second one. The first post stays open and can still be
  // answered.
  retryMessage(allPending()[0] as PendingMessage, toast);
  await later();
  const [first, second] = posts as [Post, Post];
  expect(second.body.clientKey).toBe(first.body.clientKey);
  accept(first);
  await later();
  accept(second);
  await later();
  expect([states(), shown()]).toEqual([[], ['Tea?']]);
  expect(localStorage).toHaveLength(0);
});

test('a phone hears where somebody has written, and suggests it when they share something', async () => {
  // Has to return a promise, because the caller attaches a `catch` to the result.
  const remember = vi.fn(async () => {});
  pretendPhone({ remember });
  const [ann, ben] = ['ann', 'ben'].map((id) => ({
    membershipId: id,
    name: id,
    guest: false,
    developer: false,
  }));
  const direct = [
    conversationWith({ id: 'tea', kind: 'direct', title: 'Ben', members: [ann, ben] as never }),
  ];
  appQueryCache.setQueryData(['varno', 'chat', 'sidebar'], { channels: [], direct });
  void sendMessages(place, [{ text: 'Tea?' }], toast);
  await later();
  accept(posts[0] as Post);
  await later();
  expect(remember).toHaveBeenCalledExactlyOnceWith({
    conversationId: 'tea',
    title: 'Ben',
    kind: 'direct',
    people: [ben],
  });
});

test('batches go one after the other, also past one that fails; a new attempt sends its files again', async () => {
  // Only the first call fails. It does so before anything is posted, which is why "Plans" is
  // missing from the first posts.
  const files = vi.fn(async () => [{ id: 'f1' } as FileInfo]).mockRejectedValueOnce(new Error('no network'));
  const batch = batchOf(files);
  void sendMessages(place, [{ text: 'Plans', batch }, { text: '' }, { text: 'More' }], toast);
  await later();
  expect(posts.map(({ body }) => body.text)).toEqual(['']);
  accept(posts[0] as Post);
  await later();
  expect(posts.map(({ body }) => body.text)).toEqual(['', 'More']);
  accept(posts[1] as Post);
  // A refused message goes to the end, so "Plans" leaves behind "More", whose answer was given
  // just before.
  retryMessage(allPending()[0] as PendingMessage, toast);
  await later();
  expect(posts.at(-1)?.body).toMatchObject({ text: 'Plans', fileIds: ['f1'] });
});

test('in each conversation messages leave in their order, past files that take long', async () => {
  const say = (text: string, conversationId = 'tea', batch?: UploadBatch) =>
    void sendMessages({ ...place, conversationId }, [{ text, batch }], toast);
  const sent = () => posts.map(({ body }) => body.text);
  say('One');
  say('Two');
  say('Elsewhere', 'coffee');
  await later();
  expect(sent()).toEqual(['One', 'Elsewhere']);
  accept(posts[0] as Post);
  await later();
  expect(sent()).toEqual(['One', 'Elsewhere', 'Two']);
  accept(posts[2] as Post);

  // These files never come, so "Film" is never posted. Its 20 seconds count from when it was
  // queued: after 19 nothing has moved, after 20 the turn passes to "Three".
  say(
    'Film',
    'tea',
    batchOf(() => new Promise(() => {})),
  );
  say('Three');
  await later(19_000);
  expect(sent()).toHaveLength(3);
  await later(1000);
  expect(sent().at(-1)).toBe('Three');
});

test('a message whose answer got lost goes again by itself, before those behind it', async () => {
  void sendMessages(place, [{ text: 'One' }], toast);
  void sendMessages(place, [{ text: 'Two' }], toast);
  await later();
  // Counts as a lost answer, not as a refusal: the same body goes again, with the same key, and
  // "Two" stays behind it.
  posts[0]?.answer(Response.error());
  await later(1000);
  expect(posts.map(({ body }) => body)).toEqual([posts[0]?.body, posts[0]?.body]);
  accept(posts[1] as Post);
  await later();
  expect([states(), posts[2]?.body.text]).toEqual([['Two'], 'Two']);
});

test('what had no line waits in its order, whatever the browser believes, and goes by itself', async () => {
  const say = (text: string) => void sendMessages(place, [{ text }], toast);
  const noLine = async (ms: number) => {
    for (const post of posts) post.answer(Response.error());
    await later(ms);
  };
  const stop = showPlace(place, toast);
  for (const text of ['One', 'Two', 'Three']) say(text);
  // Longer than the 10 seconds in which lost answers are retried quietly. After that all three are
  // marked as failed and waiting together, though only "One" was ever posted.
  for (let second = 0; second < 30; second += 1) await noLine(1000);
  expect(states()).toEqual(['One failed', 'Two failed', 'Three failed']);
  discardMessage(allPending()[1] as PendingMessage);
  say('Four');
  // Sending "Four" makes "One" try again at once. It is lost again, and "Four" then waits along
  // with the others.
  await noLine(0);
  await noLine(0);
  expect(new Set(posts.map(({ body }) => body.text))).toEqual(new Set(['One']));

  posts = [];
  // The longest pause between two tries is 10 seconds, so "One" has gone again by now. Each
  // arrival then wakes the next, which gives exactly three posts.
  await later(10_000);
  for (const text of ['One', 'Three', 'Four']) {
    expect(posts.at(-1)?.body.text).toBe(text);
    accept(posts.at(-1) as Post);
    await later();
  }
  expect([states(), posts.length, toast.mock.calls]).toEqual([[], 3, []]);
  stop();
});

test('nobody is told that a message failed which is in the list, though no answer ever comes', async () => {
  void sendMessages(place, [{ text: 'Tea?' }], toast);
  await later();
  posts[0]?.answer(Response.error());
  await later();
  // Stands for the message having turned up by another way. The later 500 finds nothing pending
  // under this key and ends silently.
  forget(posts[0]?.body.clientKey ?? '');
  await later(1000);
  posts[1]?.answer(Response.json({}, { status: 500 }));
  await later();
  expect(toast).not.toHaveBeenCalled();
});

test('a failure is told to who has gone elsewhere, with the way back; words go without a file that cannot', async () => {
  const lost = batchOf(() => Promise.reject(new Error('Too large.')));
  // No `rest` is given, so the failed message keeps no batch and the retry posts the words alone.
  // `lostFiles` still names the file after the second failure.
  const batch = { ...lost, withoutLost: () => ({ lost: ['plan.pdf'] }) };
  const stop = showPlace(place, toast);
  void sendMessages(place, [{ text: 'Plans', batch }], toast);
  await later();
  expect(toast).not.toHaveBeenCalled();
  stop();
  retryMessage(allPending()[0] as PendingMessage, toast);
  await later();
  expect(posts[0]?.body).toEqual(expect.not.objectContaining({ fileIds: expect.anything() }));
  posts[0]?.answer(Response.json({}, { status: 500 }));
  await later();
  expect(allPending()).toMatchObject([{ text: 'Plans', failed: true, lostFiles: ['plan.pdf'] }]);
  // The toast gets the text, its kind, the action and the client key; the action asks for the
  // navigation that `takeNavigate` then hands over.
  const [[text, , action]] = toast.mock.calls as unknown as [[string, string, { onClick: () => void }]];
  expect(text).toBe('Your message in #tea was not sent.');
  action.onClick();
  expect(takeNavigate()).toBe('/app/chat/tea');
});

test('whoever leaves a thread in which their answer failed is told, with the way back', async () => {
  const thread = { ...place, parentId: 'm1' };
  const stop = showPlace(thread, toast);
  void sendMessages(thread, [{ text: 'Two sugars' }], toast);
  await later();
  posts[0]?.answer(Response.json({}, { status: 500 }));
  await later();
  expect(toast).not.toHaveBeenCalled();
  stop();
  const [[, , action]] = toast.mock.calls as unknown as [[string, string, { onClick: () => void }]];
  action.onClick();
  expect(takeNavigate()).toBe('/app/chat/tea?thread=m1');
});

test('what its writer left behind in another organization goes once they are back, and nobody is told that it failed', async () => {
  const stopped = Promise.withResolvers<FileInfo[]>();
  // The first call hangs until the test rejects it, later ones give "f1". So the files break off
  // while the writer is away and are fetched again on their return.
  const files = vi.fn<UploadBatch['files']>().mockReturnValueOnce(stopped.promise);
  const batch = batchOf(files.mockResolvedValue([{ id: 'f1' } as FileInfo]));
  void sendMessages({ ...place, conversationId: 'coffee' }, [{ text: 'Plans', batch }], toast);
  void sendMessages(place, [{ text: 'Tea?' }], toast);
  await later();
  // Another window was quicker than this page.
  posts[0]?.answer(Response.json({ error: { code: 'other_member' } }, { status: 401 }));
  await later();
  askAs('ann at the florist');
  stopped.reject(new Error('Sending stopped.'));
  // However long the writer is away, nothing is posted and nothing fails: both deliveries wait
  // until "ann" is shown again.
  await later(60_000);
  expect([posts.length, states()]).toEqual([1, ['Plans', 'Tea?']]);

  askAs('ann');
  await later();
  const [refused, ...sent] = posts;
  // The two are in different conversations, so either may leave first. The refused one goes with
  // an unchanged body.
  expect(sent.map(({ body }) => body)).toEqual(
    expect.arrayContaining([refused?.body, expect.objectContaining({ text: 'Plans', fileIds: ['f1'] })]),
  );
  for (const post of sent) accept(post);
  await later(60_000);
  expect([posts.length, states()]).toEqual([3, []]);
  expect(toast).not.toHaveBeenCalled();
});

test('words outlive the page for their writer alone, until they arrive or somebody signs out', async () => {
  void sendMessages(place, [{ text: 'Tea?' }, { text: 'Milk?' }], toast);
  await later();
  posts[0]?.answer(Response.json({}, { status: 500 }));
  await later();

  // The next page.
  vi.resetModules();
  const next = await import('./sending.ts');
  (await import('#web/foundation/api.ts')).askAs('ann');
  next.restoreMessages('ben', toast);
  expect(next.allPending()).toEqual([]);
  next.restoreMessages('ann', toast);
  await later();
  // What was on its way goes on by itself.
  expect(next.allPending().map(({ text, failed }) => [text, failed])).toEqual([
    ['Tea?', true],
    ['Milk?', false],
  ]);
  expect(localStorage).toHaveLength(2);
  wipeDevice();
  expect(localStorage).toHaveLength(0);
});

test('the writer hears whom a message did not reach, and why the server takes no more', async () => {
  void sendMessages(place, [{ text: '@Ben @Eve' }], toast);
  await later();
  accept(posts[0] as Post, { notInConversation: ['Ben', 'Eve'] });
  await later();
  expect(toast).toHaveBeenLastCalledWith('Ben, Eve are not in this conversation, so they were not told.');
  for (const [message, status] of [
    ['Slow down.', 429],
    ['A file is not here any more. Attach it again.', 422],
  ] as const) {
    // The place is not shown, so a failure brings two toasts, first that the message was not sent
    // and then the reason; hence the check of the last call. The refused message does not hold up
    // the next round.
    void sendMessages(place, [{ text: 'Tea?' }], toast);
    await later();
    posts.at(-1)?.answer(Response.json({ error: { message } }, { status }));
    await later();
    expect(toast).toHaveBeenLastCalledWith(message, 'error');
  }
});

test('messages of two organizations on their way are each asked about in their own', async () => {
  void sendMessages(place, [{ text: 'Tea?' }], toast);
  await later();
  askAs('ann at the florist');
  void sendMessages(
    { ...place, writerId: 'ann at the florist', conversationId: 'roses' },
    [{ text: 'Red?' }],
    toast,
  );
  await later();
  expect([isAnythingWaiting(), isAnythingOwnAtStake()]).toEqual([true, true]);
  accept(posts[1] as Post);
  await later();
  // The answer was for "roses", so the member now shown has nothing open, while the message in
  // "tea" still waits for its own writer.
  expect([isAnythingWaiting(), isAnythingOwnAtStake()]).toEqual([true, false]);
});
