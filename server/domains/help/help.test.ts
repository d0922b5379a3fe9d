/*
 * Drives the help routes end to end, from the first question over failed answers to a live chat
 * that a person answers. Members ask through `ask`, and strangers through `publicly`, which sends
 * their key along. The tests share one server and its data, so the organization set up before them
 * serves both hand-overs. The first test expects a single ticket in the support inbox, so it has
 * to run before anything else hands a talk over.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { insert, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { HelpAnswered, HelpHandedOver, HelpSession, HelpTurn, IntroSeen } from '#shared/records/help.ts';
import type { PersonChatNews } from '#shared/records/live-chat.ts';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';

const server = openTestServer();
// The id has to be the one from the settings, since `hasSupport` and `openVisitorChat` look there.
// The organization alone is not enough: it also needs a member who can sign in.
write(() => {
  const createdAt = new Date().toISOString();
  insert('organizations', { id: settings.supportOrganization, name: 'Halvo Support', createdAt });
});
/**
 * With her `hasSupport` becomes true. Without such a member `canAskPerson` stays false, and asking
 * for a person is refused with 409.
 */
const ines = server.join(settings.supportOrganization, 'Ines', 'owner');
/**
 * The fixed `clientKey` makes each repeat in one session the same question. Keys count per
 * session, so the visitor's test can use it again and still gets an answer of its own.
 */
const question = { text: 'How do I make a channel?', clientKey: randomUUID() };

/**
 * One token goes out under both header names, because the key of a live chat also opens the help
 * session that led to it.
 */
const publicly = async <Body>(method: string, path: string, token?: string, body?: unknown) => {
  const response = await server.fetch(path, {
    method,
    headers: {
      'x-ketto-request': '1',
      ...(token && { 'x-varno-help-token': token, 'x-varno-chat-token': token }),
    },
    body: body === undefined ? null : JSON.stringify(body),
  });
  // An answer without a body, such as the 204 after a DELETE, would make `JSON.parse` throw.
  const text = await response.text();
  return { status: response.status, body: (text ? JSON.parse(text) : undefined) as Body };
};

test('a question has one answer however often it comes, and who is not helped gets a person', async () => {
  const ann = server.join(server.organization('Ledger Lane'), 'Ann Lee');
  // Neither reading nor asking begins a session. Both go through `sessionOfMember`, which throws
  // when the member has none.
  expect((await ann.ask('GET', '/help/session')).status).toBe(404);
  expect((await ann.ask('POST', '/help/turns', question)).status).toBe(404);
  const start = () => ann.ask<HelpSession>('POST', '/help/sessions', { consent: true, app: 'web' });
  const { id } = (await start()).body;
  // The answer to the first press was lost.
  expect((await start()).body.id).toBe(id);

  // The first two may overlap and then share one promise in `underway`. The third comes when that
  // promise is gone, and is put together from the two stored turns with this `clientKey`.
  const ask = () => ann.ask<HelpAnswered>('POST', '/help/turns', question);
  const [first, second] = await Promise.all([ask(), ask()]);
  const third = await ask();
  expect([second.body, third.body]).toEqual([first.body, first.body]);
  const { answer } = first.body;
  expect(answer.articles[0]).toMatchObject({ slug: 'make-a-channel' });
  expect(answer.text).toContain('**New channel**');
  // A person is offered only beside an answer whose route is `team`, even though Ines could be
  // reached already.
  expect([answer.route, answer.canAskPerson]).toEqual(['self', false]);

  // The second press finds an assistant turn right after the failed one and returns it. So nothing
  // is searched or counted again, and `didntWork` is 1 further down.
  const fail = () => ann.ask<HelpTurn>('POST', '/help/didnt-work', { turnId: answer.id });
  const other = (await fail()).body;
  expect((await fail()).body).toEqual(other);
  expect(other.articles[0]?.slug).not.toBe('make-a-channel');
  expect([other.route, other.canAskPerson]).toEqual(['team', true]);

  const handOver = () => ann.ask<HelpHandedOver>('POST', '/help/ask-person', {});
  const { ticketNumber, token } = (await handOver()).body;
  // The second request finds the ticket on the session and unseals the stored key, so number and
  // token are the same and no second chat opens.
  expect((await handOver()).body).toEqual({ ticketNumber, token });
  const session = (await ann.ask<HelpSession>('GET', '/help/session')).body;
  expect(session).toMatchObject({ state: 'person', ticketNumber, token, didntWork: 1 });
  // The question, its answer and the second answer. Saying that it did not work adds no turn of
  // the person.
  expect(session.turns).toHaveLength(3);

  // Halvo Support reads it in its own inbox, with what was said before, and answers there.
  const { data } = (await ines.ask<{ data: TicketListItem[] }>('GET', '/tickets?view=all')).body;
  expect(data.map(({ number }) => number)).toEqual([ticketNumber]);
  const path = `/tickets/${data[0]?.id}`;
  const ticket = (await ines.ask<Ticket>('GET', path)).body;
  expect(ticket).toMatchObject({ customer: { name: 'Ann Lee' }, answers: [{ value: 'Ledger Lane' }, {}] });
  expect(ticket.messages.map(({ kind, text }) => [kind, text.slice(0, 20)])).toContainEqual([
    'in',
    question.text.slice(0, 20),
  ]);
  // Three earlier turns and the text that opened the chat make four. Ann has two of them: without
  // a note, her last question opens the chat, and it is also among the earlier turns.
  expect(ticket.messages).toHaveLength(4);
  expect(ticket.messages.filter(({ from }) => from.name === 'Ann Lee')).toHaveLength(2);
  const reply = {
    text: 'I will have a look.',
    kind: 'reply',
    clientKey: randomUUID(),
    fileIds: [],
    then: 'waiting',
  };
  expect((await ines.ask('POST', `${path}/messages`, reply)).status).toBeLessThan(300);
  // The visitor's side shows the opening text and the reply, without the earlier turns that the
  // team sees in the ticket.
  const heard = await publicly<PersonChatNews>('GET', '/api/lc/chat', token);
  expect(heard.body.messages.map(({ from, text }) => [from, text])).toEqual([
    ['visitor', question.text],
    ['person', 'I will have a look.'],
  ]);

  // A window that was open before knows nothing of it, and ends nothing.
  expect((await start()).body).toMatchObject({ id, state: 'person', token });
  // Only this ends the talk, even one that a person has taken over. The next start then makes a
  // new row with no turns.
  expect((await ann.ask('DELETE', '/help/session')).status).toBe(204);
  expect((await start()).body.turns).toEqual([]);
});

test('a visitor’s key opens their own chat, also with Halvo Support', async () => {
  const person = { firstName: 'Val', lastName: 'Ito', email: 'Val@mail.example', page: 'any text' };
  // Unlike a member, a visitor gets a new session with each start, as nothing but the key tells
  // whose it is.
  const begin = () =>
    publicly<{ session: HelpSession; token: string }>('POST', '/api/help/v1/sessions', undefined, person);
  const [val, other] = [(await begin()).body.token, (await begin()).body.token];
  const root = '/api/help/v1';
  expect((await publicly('GET', `${root}/session`)).status).toBe(404);
  await publicly('POST', `${root}/turns`, val, { ...question, text: 'Can you bake bread?' });
  const { turns } = (await publicly<HelpSession>('GET', `${root}/session`, val)).body;
  expect(turns.at(-1)).toMatchObject({ route: 'team', canAskPerson: true, articles: [] });
  expect((await publicly<HelpSession>('GET', `${root}/session`, other)).body.turns).toEqual([]);

  // The note goes before the last question as the opening text, so the chat begins with `Please
  // call` and not with the bread.
  const handOver = () => publicly<HelpHandedOver>('POST', `${root}/ask-person`, val, { note: 'Please call' });
  const { token = '' } = (await handOver()).body;
  expect((await handOver()).body.token).toBe(token);
  const chat = (await publicly<PersonChatNews>('GET', '/api/lc/chat', token)).body;
  expect(chat.messages.map(({ text }) => text)).toEqual(['Please call']);
  // The page keeps one key only, which is this one from now on.
  expect((await publicly<HelpSession>('GET', `${root}/session`, token)).body.state).toBe('person');
  // This key belongs to a session that was never handed over, so there is no chat for it.
  expect((await publicly('GET', '/api/lc/chat', other)).status).toBe(404);

  expect((await publicly('DELETE', `${root}/session`, other)).status).toBe(204);
  expect((await publicly('GET', `${root}/session`, other)).status).toBe(404);
  const statuses = [];
  // Two sessions were begun above, so these 20 make 22 starts against the 20 that `mayStart` lets
  // through. The loop therefore sees both statuses.
  while (statuses.length < 20) statuses.push((await begin()).status);
  expect(new Set(statuses)).toEqual(new Set([200, 429]));
  // That was one network. Members are not counted.
  const ann = server.join(server.organization(), 'Ann');
  expect((await ann.ask('POST', '/help/sessions', { consent: true })).status).toBe(200);
});

test('Fenwa finds and answers in the language of whoever asks', async () => {
  const layla = server.join(server.organization(), 'Layla');
  await layla.ask('PUT', '/me/language', { language: 'ar' });
  await layla.ask('POST', '/help/sessions', { consent: true });
  // Each question needs a new `clientKey`, or the second would get the stored answer to the first.
  const ask = async (text: string) =>
    (await layla.ask<HelpAnswered>('POST', '/help/turns', { text, clientKey: randomUUID() })).body.answer;
  const found = await ask('كيف أنشئ قناة؟');
  // `toMatchObject` also compares the length of arrays, so this asks for exactly one article and
  // one picture.
  expect(found).toMatchObject({ articles: [{ title: 'إنشاء قناة' }], shots: [{ title: 'إنشاء قناة' }] });
  expect(found.text).toContain('**قناة جديدة**');
  // No article fits this one, and the words that say so have to be Arabic, too.
  expect((await ask('كيف أخبز الخبز؟')).text).toMatch(/^لم أجد شيئًا/);
});

test('articles are for everybody, and the tour is seen once', async () => {
  const article = await publicly('GET', '/api/help/v1/articles/make-a-channel');
  expect(article.body).toMatchObject({ title: 'Make a channel', shots: [{ id: 'create-channel' }] });
  // A slug is only looked up among the articles read at the start and never becomes part of a file
  // path, so this one finds nothing.
  expect((await publicly('GET', '/api/help/v1/articles/..%2Findex')).status).toBe(404);
  // Split at commas and semicolons, this gives `xx`, `de-DE`, `q=0.9`, `en` and `q=0.8`. The
  // unknown first tag must not lead to English while German comes next.
  const headers = { 'x-ketto-request': '1', 'accept-language': 'xx, de-DE;q=0.9, en;q=0.8' };
  const german = await server.fetch('/api/help/v1/articles/make-a-channel', { headers });
  // The film comes from the English article, whose `videoIds` replace those of each translation.
  expect(await german.json()).toMatchObject({ title: 'Einen Kanal erstellen', videos: [{ id: 't07' }] });
  const ann = server.join(server.organization(), 'Ann');
  // Whom tests make has seen it already.
  const { seenAt } = (await ann.ask<IntroSeen>('GET', '/me/intro')).body;
  expect(seenAt).not.toBeNull();
  // Only an empty `introSeenAt` is written, so seeing the tour again keeps the first time.
  expect((await ann.ask<IntroSeen>('PUT', '/me/intro', { seen: true })).body.seenAt).toBe(seenAt);
});
