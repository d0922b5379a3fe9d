/*
 * Holds the help articles to what the app really has. One part reads each article in each language
 * and checks its button names, links, pictures and films, then compares its structure with the
 * English one. The other part asks questions the way people do and checks which article comes
 * first, or that none fits well enough. Renaming a button in the app can therefore fail here until
 * the articles follow.
 */
import { expect, test } from 'vitest';
import { readAllTexts } from '../../../scripts/words/all-texts.ts';
import { inEnglish, readCatalogue } from '../../../scripts/words/catalogues.ts';
import { articleOf, articlesIn, searchArticles } from './articles.ts';
import { HELP_LANGUAGES, type HelpLanguage } from './languages.ts';
import { shotsOf, tutorialsIn, videosOf } from './material.ts';

/** What pages show in a language, with "…" for what they fill in. */
function wordsOf(language: HelpLanguage): ReadonlySet<string> {
  const texts = language === 'en' ? inEnglish(readAllTexts().keys) : readCatalogue(language);
  // A text such as "Assign to {name}" becomes "Assign to …", and an article has to write it in
  // just that way.
  return new Set(Object.values(texts).map((text) => text.replaceAll(/\{\w+\}/g, '…')));
}

/**
 * Bold is kept for names of things on the screen, so each bold piece counts as one and must match
 * a whole text of the app.
 */
const boldIn = (body: string) => [...body.matchAll(/\*\*([^*]+)\*\*/g)].map(([, name = '']) => name);

test.each(HELP_LANGUAGES)('articles in %s name only what is there, in its own words', (language) => {
  const words = wordsOf(language);
  for (const { slug, title, summary, asks, body, videoIds, shotIds } of articlesIn(language)) {
    expect([slug, title, summary, asks].every(Boolean)).toBe(true);
    // The slug is on both sides so that a failure tells which article it is, along with the names
    // that were not found.
    expect({ slug, unknown: boldIn(body).filter((name) => !words.has(name)) }).toEqual({ slug, unknown: [] });
    const links = [...body.matchAll(/\]\(\/help\/a\/([^)]+)\)/g)].map(([, other = '']) => other);
    expect(links.filter((other) => !articleOf(other))).toEqual([]);
    // One result is expected for each id, so an id that leads to nothing in this language shows up
    // as a shorter list.
    expect(shotsOf(shotIds, language)).toHaveLength(shotIds.length);
    expect(videosOf(videoIds, language)).toHaveLength(videoIds.length);
    // As many buttons, pictures and parts as in English, so nothing was left out when that changed.
    const english = articleOf(slug)?.body ?? '';
    // The number of bold names, then the marks that begin lines, in order: "## A", "1. x", "2. y"
    // give "##", "1.", "2.". Lines with a picture are taken whole, so a translation must show the
    // same pictures in the same places.
    const parts = (text: string) => [boldIn(text).length, text.match(/^(shot: .*|##|>|\d+\.|-)/gm)];
    expect([slug, parts(body)]).toEqual([slug, parts(english)]);
  }
});

test('there is a film for each card of the tour', () => {
  const ids = tutorialsIn('en').series.flatMap(({ videos }) => videos.map(({ id }) => id));
  // Sorted first, so the order of the films may change, but adding or removing one has to be
  // repeated here.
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
  ['Wie erstelle ich einen Kanal?', 'make-a-channel', 'de'],
  ['Wie antworte ich einem Kunden?', 'answer-a-customer', 'de'],
  ['Wie verbinde ich unser Postfach?', 'connect-gmail', 'de'],
  ['Wie kommt ein Chat auf unsere Website?', 'live-chat-on-your-website', 'de'],
  ['Ich habe aus Versehen ein Ticket gelöscht', 'delete-a-ticket', 'de'],
  ['Wo ändere ich meine Signatur?', 'email-signature', 'de'],
  ['zu viele Benachrichtigungen!!', 'notifications', 'de'],
  ['how do I make a channel', 'make-a-channel', 'de'],
  ['Wie backe ich Brot?', null, 'de'],
  ['كيف أنشئ قناة؟', 'make-a-channel', 'ar'],
  ['كيف أرد على عميل؟', 'answer-a-customer', 'ar'],
  ['كيف أوصّل صندوق بريدنا؟', 'connect-gmail', 'ar'],
  ['كيف أضع دردشة على موقعنا؟', 'live-chat-on-your-website', 'ar'],
  ['حذفتُ تذكرة بالخطأ', 'delete-a-ticket', 'ar'],
  ['أين أغيّر التوقيع؟', 'email-signature', 'ar'],
  ['كيف أخبز الخبز؟', null, 'ar'],
] as const)('%s', (question, slug, language: HelpLanguage = 'en') => {
  const [best] = searchArticles(question, language);
  // The limit is the same as LEAST_FIT in answering.ts, below which the assistant says it found
  // nothing. It is written out here, so a change there has to be made here too. A question with
  // null may still find articles, as long as the best fits worse than that.
  expect(best && best.fit >= 0.34 ? best.entry.slug : null).toBe(slug);
});
