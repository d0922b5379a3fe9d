import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { articleOf, articles, searchArticles } from './articles.ts';
import { shotsOf, tutorials, videosOf } from './material.ts';

const catalogue = join(import.meta.dirname, '../../../web/words/en.json');
/** What pages show, with "…" for what they fill in. */
const words = new Set(
  Object.keys(JSON.parse(readFileSync(catalogue, 'utf8')) as object).map((key) =>
    key.replaceAll(/\{\w+\}/g, '…'),
  ),
);

test.each(articles)('$slug names only buttons, pictures, films and articles that are there', (article) => {
  const { title, summary, asks, body, videoIds, shotIds } = article;
  expect([title, summary, asks].every(Boolean)).toBe(true);
  const named = [...body.matchAll(/\*\*([^*]+)\*\*/g)].map(([, name = '']) => name);
  expect(named.filter((name) => !words.has(name))).toEqual([]);
  const links = [...body.matchAll(/\]\(\/help\/a\/([^)]+)\)/g)].map(([, slug = '']) => slug);
  expect(links.filter((slug) => !articleOf(slug))).toEqual([]);
  expect(shotsOf(shotIds)).toHaveLength(shotIds.length);
  expect(videosOf(videoIds)).toHaveLength(videoIds.length);
});

test('there is a film for each card of the tour', () => {
  const ids = tutorials.series.flatMap(({ videos }) => videos.map(({ id }) => id));
  expect(ids.toSorted()).toEqual(['t01', 't07', 't18', 't32', 't33', 't49']);
});

/** How people ask, and which article should be the first. */
test.each([
  ['How do I answer a customer?', 'answer-a-customer'],
  ['how can i reply to an email', 'answer-a-customer'],
  ['How do I connect our mailbox?', 'connect-gmail'],
  ['connect outlook', 'connect-outlook'],
  ['How do I connect Zapier?', 'connect-other-tools'],
  ['connect our CRM', 'connect-halvo-crm'],
  ['How do I make a channel?', 'make-a-channel'],
  ['I want to create a new private channel', 'make-a-channel'],
  ['How do I put a chat on our website?', 'live-chat-on-your-website'],
  ['can a bot answer our visitors', 'halvo-qimo-on-your-website'],
  ['snooze', 'put-a-ticket-off'],
  ['I deleted a ticket by mistake', 'delete-a-ticket'],
  ['where do I change my signature?', 'email-signature'],
  ['too many notifications!!', 'notifications'],
  ['start a video call', 'call-your-team'],
  ['assign a ticket to a colleague', 'share-out-tickets'],
  ['opening hours', 'working-hours'],
  ['How do I bake bread?', null],
  ['What is the capital of France?', null],
])('%s', (question, slug) => {
  const [best] = searchArticles(question);
  expect(best && best.fit >= 0.34 ? best.entry.slug : null).toBe(slug);
});
