/*
 * Checks the order of the quick reactions, the wording of who reacted, and presses that follow
 * each other before the server answers. Storage and query cache are emptied before each test,
 * since `quickReactions` reads both. The last test replaces `fetch` with one that holds each
 * request until the test lets it go.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ChatReaction } from '#shared/records/chat.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { messageWith } from '../testing.tsx';
import { reactedByText } from './message-reactions.ts';
import { setReaction, wishesFor, withWishes } from './own-reactions.ts';
import { usualReactionsQuery } from './queries.ts';
import { countReactionUse, defaultQuickReactions, quickReactions } from './quick-reactions.ts';

beforeEach(() => {
  localStorage.clear();
  appQueryCache.clear();
});

test('the team’s usual reactions come first, then what the person takes often, each once', () => {
  // One use is not enough: an emoji counts as frequent from the second on.
  countReactionUse('🍕');
  expect(quickReactions()).toEqual(defaultQuickReactions);
  countReactionUse('🍕');
  appQueryCache.setQueryData(usualReactionsQuery.queryKey, { reactions: ['🎂', '\u2764'] });
  // The team's plain heart and the default one with its variation selector are the same emoji, so
  // the default is dropped and 👍 and 😂 fill the five.
  expect(quickReactions()).toEqual(['🎂', '\u2764', '🍕', '👍', '😂']);
  // Broken JSON must count as no use at all, not throw.
  localStorage.setItem('varno.reactions.used', '[7');
  expect(quickReactions()).toHaveLength(5);
});

const [ann, ben, cleo] = ['Ann', 'Ben', 'Cleo'].map((name) => ({ membershipId: name, name })) as [
  ChatReaction['people'][0],
  ChatReaction['people'][0],
  ChatReaction['people'][0],
];

test('names those who reacted in their order', () => {
  expect(reactedByText({ people: [ben, ann, cleo] }, 'Ann')).toBe('Ben, You and Cleo');
});

test('of several presses the last counts, and a refusal leaves the message as it was', async () => {
  const asked: string[] = [];
  let answers: (() => void)[] = [];
  let status = 200;
  vi.stubGlobal('fetch', async (_: string, { method = '' }: RequestInit) => {
    asked.push(method);
    await new Promise<void>((resolve) => {
      answers.push(resolve);
    });
    return Response.json(messageWith(), { status });
  });
  const answer = async () => {
    await vi.waitFor(() => expect(answers).not.toEqual([]));
    // `splice` empties the list first, so the next `answer` waits for the next request.
    for (const next of answers.splice(0)) next();
  };
  const heart: ChatReaction = {
    reaction: 'heart',
    emoji: '\u2764\uFE0F',
    count: 1,
    mine: false,
    people: [ben],
  };
  // Ben always counts; Ann joins him while her wish is on.
  const shown = () => withWishes([heart], wishesFor('m1'), ann).map(({ people }) => people.length);

  const first = setReaction(messageWith(), heart, true);
  expect(shown()).toEqual([2]);
  // Resolves before any answer, because the first call is still underway for the same plain emoji.
  await setReaction(messageWith(), { reaction: null, emoji: '\u2764' }, false);
  expect(shown()).toEqual([1]);
  // One answer for the POST, one for the DELETE that follows it.
  await answer();
  await answer();
  await first;
  expect(asked).toEqual(['POST', 'DELETE']);

  status = 403;
  const refused = setReaction(messageWith(), heart, true);
  // Attached before the answer is let go, so the rejection does not go unhandled.
  const failure = expect(refused).rejects.toThrow();
  await answer();
  await failure;
  expect(shown()).toEqual([1]);
  answers = [];
  vi.unstubAllGlobals();
});
