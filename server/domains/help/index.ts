/**
 * Help: the assistant Fenwa, the articles and the tutorials, for members in the app and for everyone at `/help`.
 *
 * articles/      what people read; articles.ts: how such a file is written
 * material.ts    the pictures and films of the app
 * languages.ts   in which there is all of this
 * answering.ts   how the assistant finds an answer
 * sessions.ts    its talks
 * hand-over.ts   how Halvo Support takes over
 */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { notFound } from '#server/core/refusal.ts';
import { accountRoute, route } from '#server/core/routes.ts';
import { limitOfNetwork, strangerRoute } from '#server/core/strangers.ts';
import { languageOf } from '#server/domains/people/public/language.ts';
import { languageFromTags } from '#shared/languages.ts';
import type { HelpArticle, HelpInfo, IntroSeen } from '#shared/records/help.ts';
import {
  askPersonRule,
  helpFailedRule,
  helpQuestionRule,
  newHelpRule,
  newVisitorHelpRule,
} from '#shared/rules/help.ts';
import { introSeenRule } from '#shared/rules/small-requests.ts';
import { wordKey } from '#shared/words.ts';
import { articleOf } from './articles.ts';
import { writeDemoSupport } from './demo.ts';
import { askPerson, isSupportOpen } from './hand-over.ts';
import { type HelpLanguage, helpLanguageFor } from './languages.ts';
import { shotsOf, tutorialsIn, videosOf } from './material.ts';
import {
  answerAgain,
  askAssistant,
  asSession,
  endSession,
  sessionOfKey,
  sessionOfMember,
  startForMember,
  startForVisitor,
  turnsOf,
} from './sessions.ts';
import { ASSISTANT, helpTables } from './tables.ts';

const root = '/api/help/v1';
/**
 * Either the key from the start of the session or, after a hand-over, the key of the live chat:
 * `sessionOfKey` accepts both.
 */
const keyOf = (request: Request): string | null => request.headers.get('x-varno-help-token');
/** Of a page without an account. */
const languageAsked = (request: Request): HelpLanguage =>
  helpLanguageFor(
    languageFromTags((request.headers.get('accept-language') ?? '').split(/[,;]/).map((tag) => tag.trim())),
  );
/**
 * A member's language is the one stored for the membership. The `accept-language` header counts
 * only on the routes for strangers.
 */
const languageFor = ({ membershipId }: Member): HelpLanguage => helpLanguageFor(languageOf(membershipId));

/**
 * Twenty starts in ten minutes for one network. Only the public route calls it, so members who
 * share a network do not use it up.
 */
const mayStart = limitOfNetwork({
  most: 20,
  withinMs: 10 * 60_000,
  message: 'Too many chats from your network. Please try again in a few minutes.',
});
/**
 * Counted apart from the starts. A question and a press on "didn't work" draw on the same 120, as
 * each of them can make the assistant search.
 */
const mayAsk = limitOfNetwork({
  most: 120,
  withinMs: 10 * 60_000,
  message: 'Too many questions from your network. Please try again in a few minutes.',
});

/**
 * Serves members and strangers alike. `open` is worked out anew for each request, since it depends
 * on who can sign in at Halvo Support and on whether its live chat is open now.
 */
const info = (): HelpInfo => ({
  available: true,
  open: isSupportOpen(),
  starters: [
    { title: wordKey('How do I answer a customer?'), shotId: 'reply-to-ticket' },
    { title: wordKey('How do I connect our mailbox?'), shotId: 'connect-gmail' },
    { title: wordKey('How do I make a channel?'), shotId: 'create-channel' },
    { title: wordKey('How do I put a chat on our website?'), shotId: 'live-chat-settings' },
  ],
  assistant: ASSISTANT,
});

/**
 * An article that is missing in the language comes back in English from `articleOf`, so the 404 is
 * only for slugs that English does not have either. Ids of films and pictures that are not in
 * their lists are left out without an error.
 */
function articleFor(slug: string, language: HelpLanguage): HelpArticle {
  const article = articleOf(slug, language);
  if (!article) throw notFound('This article is not available right now.');
  const { title, summary, body, videoIds, shotIds } = article;
  return { title, summary, body, videos: videosOf(videoIds, language), shots: shotsOf(shotIds, language) };
}

/**
 * Also answers when there is no such user: `seenAt` is null then, just as for somebody who has not
 * seen the tour.
 */
const introOf = (userId: string): IntroSeen =>
  get<IntroSeen>(sql`select introSeenAt as seenAt from users where id = ${userId}`) ?? { seenAt: null };

/** Guests need help, too. */
const forAll = { can: 'everyone', guests: true } as const;

/**
 * Each action of a talk has two routes that end in the same function of `sessions.ts` or
 * `hand-over.ts`. They differ in how the session is found, by membership or by key, in where the
 * language comes from, and in the limits per network, which only strangers have. A change to one
 * route usually concerns its twin.
 */
export const domain: Domain = {
  name: 'help',
  after: ['live-chat'],
  tables: helpTables,
  // What people ask Fenwa is theirs.
  notExported: ['helpSessions', 'helpTurns'],
  demo: writeDemoSupport,
  pages: (['/help', '/help/a/:slug'] as const).map((path) => ({
    path,
    file: 'help.html',
    holders: () => ['*'],
  })),
  routes: [
    route('GET', '/help/info', { guests: true }, info),
    route('GET', '/help/videos', {}, ({ member }) => tutorialsIn(languageFor(member))),
    route('GET', '/help/session', { guests: true }, ({ member }) =>
      asSession(sessionOfMember(member), languageFor(member)),
    ),
    route('DELETE', '/help/session', forAll, ({ member }) => endSession(sessionOfMember(member).id)),
    route('POST', '/help/sessions', { ...forAll, body: newHelpRule }, ({ member, body }) =>
      startForMember(member, body.app),
    ),
    route('POST', '/help/turns', { ...forAll, body: helpQuestionRule }, ({ member, body }) =>
      askAssistant(sessionOfMember(member), body, languageFor(member)),
    ),
    route('POST', '/help/didnt-work', { ...forAll, body: helpFailedRule }, ({ member, body }) =>
      answerAgain(sessionOfMember(member), body.turnId, languageFor(member)),
    ),
    route('POST', '/help/ask-person', { ...forAll, body: askPersonRule }, ({ member, body }) => {
      // Throws a 404 when the member has no session, so a person can be asked only out of a talk
      // that was begun, though it may have no turns yet.
      const session = sessionOfMember(member);
      return askPerson(session, { turns: turnsOf(session.id), note: body.note });
    }),
    accountRoute('GET', '/me/intro', {}, ({ account }) => introOf(account.userId)),
    accountRoute('PUT', '/me/intro', { body: introSeenRule }, ({ account: { userId } }) => {
      // The condition on null keeps the first time: a second PUT changes no row.
      write(() =>
        run(sql`update users set introSeenAt = ${now()} where id = ${userId} and introSeenAt is null`),
      );
      // Read back, not taken from `now()`, because the stored time may be an older one.
      return introOf(userId);
    }),

    // Everybody reads the articles, in the app too. The rest is for visitors of the public page.
    strangerRoute('GET', `${root}/articles/:slug`, {}, ({ path, request }) =>
      articleFor(path.slug, languageAsked(request)),
    ),
    strangerRoute('GET', `${root}/info`, {}, info),
    strangerRoute('GET', `${root}/videos`, {}, ({ request }) => tutorialsIn(languageAsked(request))),
    strangerRoute('POST', `${root}/sessions`, { body: newVisitorHelpRule }, ({ request, body }) => {
      // Comes before the session is made, so a refused start leaves no row and no key behind.
      mayStart(request);
      return startForVisitor(body, languageAsked(request));
    }),
    strangerRoute('GET', `${root}/session`, {}, ({ request }) =>
      asSession(sessionOfKey(keyOf(request)), languageAsked(request)),
    ),
    strangerRoute('DELETE', `${root}/session`, {}, ({ request }) =>
      endSession(sessionOfKey(keyOf(request)).id),
    ),
    strangerRoute('POST', `${root}/turns`, { body: helpQuestionRule }, ({ request, body }) => {
      // The session is looked up first: a request with an unknown or ended key gets its 404 and
      // does not count towards the 120 questions of its network.
      const session = sessionOfKey(keyOf(request));
      mayAsk(request);
      return askAssistant(session, body, languageAsked(request));
    }),
    strangerRoute('POST', `${root}/didnt-work`, { body: helpFailedRule }, ({ request, body }) => {
      // The same order as for a question: first the session, then the limit, then the search.
      const session = sessionOfKey(keyOf(request));
      mayAsk(request);
      return answerAgain(session, body.turnId, languageAsked(request));
    }),
    strangerRoute('POST', `${root}/ask-person`, { body: askPersonRule }, ({ request, body }) => {
      // No count of questions here, as the assistant does not search. Asking again returns the
      // chat that the session already has.
      const session = sessionOfKey(keyOf(request));
      return askPerson(session, { turns: turnsOf(session.id), note: body.note });
    }),
  ],
};
