/*
 * Plays both ends of a chat by requests to a test server: a visitor writes on a company's website,
 * and the team answers in the ticket. A helper opens a company with its owner Ann, another makes a
 * visitor with a network address, who solves a puzzle, begins a chat and shows the token from that
 * answer in later requests. What one side did is then read from the other side. Server and
 * settings are shared by the tests, so each opens companies of its own, and the settings are put
 * back at the end.
 */
import { createHash, randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { visitorWrote } from '#server/domains/tickets/public/live-chats.ts';
import type {
  LiveChatSettings,
  PersonChatMessage,
  PersonChatNews,
  StartedVisitorChat,
  VisitorPuzzle,
} from '#shared/records/live-chat.ts';
import type { LiveEvent } from '#shared/records/live-events.ts';
import type { NotificationItem } from '#shared/records/notifications.ts';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';
import type { StartVisitorChat } from '#shared/rules/live-chat-visitors.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { loadCountryList } from './countries.ts';
import { domain } from './index.ts';
import { notePresence } from './presence.ts';

const server = openTestServer();
/**
 * A copy from before any test changes the settings. They are one shared object, so they are
 * restored in place afterwards.
 */
const asSet = { ...settings };
beforeAll(() => {
  // Requests come from this computer. As it counts as a proxy, the server goes by the
  // x-forwarded-for header, which lets a test choose a visitor's address.
  settings.proxies = ['127.0.0.1'];
});
afterAll(() => void Object.assign(settings, asSet));

const SHOP = 'https://shop.example';

/** A company whose chat is on, and the id that stands in its website's source. */
async function openCompany(change: object = {}) {
  const organizationId = server.organization('Marlow & Finch', 'Europe/London');
  const ann = server.join(organizationId, 'Ann', 'owner');
  const { body } = await ann.ask<LiveChatSettings>('PUT', '/live-chat', {
    enabled: true,
    origins: [SHOP],
    ...change,
  });
  // The id is the last 20 characters of the address of the chat's page.
  return { organizationId, ann, chat: body, widget: body.pageUrl.slice(-20) };
}

/** Requests of somebody at this network address. Each test has one of its own, and with it its own limits. */
let lastNetwork = 0;
function stranger(address = `192.0.2.${(lastNetwork += 1)}`) {
  const send = (
    path: string,
    { headers, ...request }: Omit<RequestInit, 'headers'> & { headers?: Record<string, string> } = {},
  ) =>
    server.fetch(`/api/lc${path}`, {
      ...request,
      headers: { 'x-ketto-request': '1', 'x-forwarded-for': address, ...headers },
    });
  const ask = async <Body>(method: string, path: string, body?: unknown, token?: string) => {
    const response = await send(path, {
      method,
      headers: token === undefined ? {} : { 'x-varno-chat-token': token },
      body: body === undefined ? null : JSON.stringify(body),
    });
    return { status: response.status, body: (await response.json()) as Body };
  };
  // Counts up from 0 until the hash of salt and number, written one after the other, is the
  // challenge: salt “ab” and number 7 are hashed as “ab7”. There is no upper bound, so a challenge
  // without a solution would never end.
  const solve = async (widget: string) => {
    const { challenge, salt, signature } = (await ask<VisitorPuzzle>('GET', `/w/${widget}/puzzle`)).body;
    let number = 0;
    while (
      createHash('sha256')
        .update(salt + number)
        .digest('hex') !== challenge
    )
      number += 1;
    return { challenge, salt, signature, number };
  };
  // The request is spread last, so a test can put its own proof in place of the solved one. With
  // undefined there, JSON leaves the proof out altogether.
  const begin = async (widget: string, request: Partial<StartVisitorChat> = {}) =>
    ask<StartedVisitorChat>('POST', `/w/${widget}/chats`, {
      text: 'Hello',
      proof: await solve(widget),
      ...request,
    });
  return { send, ask, solve, begin };
}

type Company = Awaited<ReturnType<typeof openCompany>>;
const ticketsOf = async ({ ann }: Company) =>
  (await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets')).body.data;
const textsOf = ({ messages }: PersonChatNews) => messages.map(({ text }) => text);

test('a visitor’s words become a ticket, and what the team answers there reaches them at once', async () => {
  const company = await openCompany({ askEmail: 'required' });
  const { ann, widget } = company;
  const vera = stranger();
  // The missing address is refused before a ticket exists; the list below has the second attempt
  // as its first row.
  expect((await vera.begin(widget)).body).toMatchObject({ error: { details: [{ path: 'email' }] } });
  const page = 'https://shop.example/boilers';
  const { token } = (await vera.begin(widget, { email: 'vera@mail.example', page })).body;

  const [row] = await ticketsOf(company);
  expect(row).toMatchObject({ subject: 'Hello', liveChat: true, status: 'needs_reply' });
  const path = `/tickets/${row?.id}`;
  const { visitor, answers } = (await ann.ask<Ticket>('GET', path)).body;
  // The page on which the chat began is kept among the ticket's answers.
  expect({ visitor, answers }).toMatchObject({ visitor: { online: true }, answers: [{ value: page }] });
  const news = await ann.ask<{ data: NotificationItem[] }>('GET', '/notifications');
  expect(news.body.data).toMatchObject([{ kind: 'live_chat' }]);
  // Nobody has checked that the address is theirs.
  expect((await ann.ask('GET', '/customers/suggest?q=vera')).body).toEqual({ data: [] });

  const { messages } = (await vera.ask<PersonChatNews>('GET', '/chat', undefined, token)).body;
  // Deliberately not awaited: the request can stay open for up to 25 seconds while Ann writes, and
  // is answered by her reply. Awaiting it here would hold up the very reply it waits for.
  const waiting = vera.ask<PersonChatNews>('GET', `/chat?wait=25&after=${messages[0]?.id}`, undefined, token);
  const reply = { kind: 'reply', text: 'Good morning!', then: 'done', clientKey: randomUUID() };
  await ann.ask('POST', `${path}/messages`, reply);
  // Just what came after the given message is sent. Ann's clientKey is not passed on to the
  // visitor.
  expect((await waiting).body.messages).toMatchObject([
    { from: 'person', name: 'Ann', text: 'Good morning!', clientKey: null },
  ]);

  // The same clientKey twice stands for a page that sends again because it got no answer. Both
  // requests give the same result, and the ticket below has three messages, not four.
  const again = { text: 'One more thing', clientKey: randomUUID() };
  const sent = [await vera.ask('POST', '/chat/messages', again, token)];
  sent.push(await vera.ask('POST', '/chat/messages', again, token));
  expect(sent[0]).toEqual(sent[1]);
  const ticket = (await ann.ask<Ticket>('GET', path)).body;
  expect(ticket).toMatchObject({ status: 'needs_reply', messages: [{}, {}, { text: 'One more thing' }] });
  // Ann's reply had set the ticket to done, so the visitor's next words open it again.
  expect(ticket.events.at(-1)).toMatchObject({ kind: 'reopened', detail: { how: 'live_chat' } });
});

test('a puzzle opens one chat: repeated it leads there again, guessed or old ones lead nowhere', async () => {
  const company = await openCompany();
  const { widget } = company;
  const vera = stranger();
  const proof = await vera.solve(widget);
  const begun = [await vera.begin(widget, { proof }), await vera.begin(widget, { proof })];
  expect(begun[0]).toEqual(begun[1]);
  expect(await ticketsOf(company)).toHaveLength(1);

  // Wrong in both number and signature, whereas the late one is solved properly and fails by its
  // age alone.
  const unsolved = { ...proof, number: proof.number + 1, signature: 'a'.repeat(64) };
  const late = await vera.solve(widget);
  // Two hours pass after the last puzzle was solved and before any of the three proofs is sent.
  passTime(2 * HOUR_MS);
  for (const proof of [undefined, unsolved, late]) {
    expect((await vera.begin(widget, { proof })).body).toMatchObject({
      error: { details: [{ path: 'proof' }] },
    });
  }
  expect(await ticketsOf(company)).toHaveLength(1);
});

test('a puzzle that comes again with another company’s widget leads to nothing of that company', async () => {
  const [first, second] = [await openCompany({ greeting: 'One' }), await openCompany()];
  const vera = stranger();
  const proof = await vera.solve(first.widget);
  const begun = (await vera.begin(first.widget, { proof })).body;
  // The proof decides which chat is meant, not the widget in the path. The first company's chat
  // comes back, and the second gets no ticket from the new text.
  expect((await vera.begin(second.widget, { proof, text: 'Hello to you' })).body).toEqual(begun);
  expect(await ticketsOf(second)).toEqual([]);
});

test('a chat that is switched off goes on for those who have one, and begins for nobody else', async () => {
  const [company, other] = [await openCompany(), await openCompany({ enabled: false })];
  const { ann, widget } = company;
  const vera = stranger();
  const proof = await vera.solve(widget);
  const { token } = (await vera.begin(widget, { proof })).body;
  await ann.ask('PUT', '/live-chat', { enabled: false });
  // In turn: their own chat's widget with the token, another company's widget with that token, and
  // the right widget without a token. The token opens nothing but the widget to which its chat
  // belongs.
  const pages = [
    await vera.ask('GET', `/w/${widget}`, undefined, token),
    await vera.ask('GET', `/w/${other.widget}`, undefined, token),
    await vera.ask('GET', `/w/${widget}`),
  ];
  expect(pages.map(({ status }) => status)).toEqual([200, 404, 404]);
  // Their first answer may have been lost.
  const again = await vera.ask('POST', `/w/${widget}/chats`, { text: 'Hello', proof });
  expect(again.body).toMatchObject({ token });
});

test('a long chat comes in parts, and one without end is over', async () => {
  const company = await openCompany();
  const vera = stranger();
  const { token, messages } = (await vera.begin(company.widget)).body;
  const [row] = await ticketsOf(company);
  write(() => {
    // Written straight to the ticket, without 998 requests. With “Hello” the chat then has 999
    // messages.
    for (let n = 1; n < 999; n += 1) visitorWrote(row?.id ?? '', { text: `${n}` });
  });
  const read: string[] = [];
  // Reads on from the last message of each part until an empty part leaves no id to go on from.
  for (let after = messages[0]?.id; after; ) {
    const { body } = await vera.ask<PersonChatNews>('GET', `/chat?after=${after}`, undefined, token);
    read.push(...textsOf(body));
    after = body.messages.at(-1)?.id;
  }
  // In order, with no message lost or repeated where two parts meet.
  expect(read).toEqual(Array.from({ length: 998 }, (_, n) => `${n + 1}`));
  const say = () => vera.ask('POST', '/chat/messages', { text: 'More', clientKey: randomUUID() }, token);
  // The first is message 1000 and still goes in; the next finds the chat over. They are sent one
  // after the other, as the order decides the result.
  expect([(await say()).status, (await say()).status]).toEqual([200, 404]);
});

test('one stranger’s many chats close the door to nobody else', async () => {
  const { widget } = await openCompany();
  const [mallory, vera] = [stranger(), stranger()];
  const begun = await Promise.all(Array.from({ length: 25 }, () => mallory.begin(widget)));
  // Of 25 chats begun at once from one address, 20 are let in. The limit goes by address, so Vera
  // gets in from hers.
  expect(begun.filter(({ status }) => status === 429)).toHaveLength(5);
  expect((await vera.begin(widget)).status).toBe(200);
});

test('only the chosen websites and countries get the bubble, and browsers keep no “no”', async () => {
  const { ann, widget } = await openCompany({ allowedCountries: ['de'] });
  // A path instead of a web address, so the file is read where it lies and nothing is fetched. The
  // company has to be open before this, because the list is not loaded while no organization uses
  // its chat.
  settings.countryList = 'tests/support/countries.mmdb';
  await loadCountryList();
  const design = async (address: string | undefined, origin: string, id = widget) => {
    const { status, headers } = await stranger(address).send(`/w/${id}/design`, { headers: { origin } });
    return [status, headers.get('cache-control'), headers.get('access-control-allow-origin')];
  };
  // A yes may be kept for five minutes by the visitor's own browser. A no is not stored, so a
  // website that is added later shows the bubble at once. Both may be read from any website, so
  // the page there can tell them apart.
  const [shown, none] = [
    [200, 'private, max-age=300', '*'],
    [404, 'no-store', '*'],
  ];
  expect(await design('203.0.113.7', SHOP)).toEqual(shown);
  // The same IPv4 address, written the way an IPv6 socket reports it.
  expect(await design('::ffff:203.0.113.7', SHOP)).toEqual(shown);
  // Inside of a company, nobody knows the country.
  expect(await design('10.1.1.1', SHOP)).toEqual(shown);
  // Wrong country, wrong website and unknown widget get the same answer, which does not say what
  // was the matter.
  expect(await design('198.51.100.7', SHOP)).toEqual(none);
  expect(await design('203.0.113.7', 'https://other.example')).toEqual(none);
  expect(await design('203.0.113.7', SHOP, 'a'.repeat(20))).toEqual(none);
  // The country also counts for the chat itself, not just for the bubble's design.
  expect((await stranger('198.51.100.7').ask('GET', `/w/${widget}`)).status).toBe(404);
  await ann.ask('PUT', '/live-chat', { enabled: false });
  expect(await design('203.0.113.7', SHOP)).toEqual(none);
});

test('only the chosen websites may hold the chat in a frame, and no other page of ours', async () => {
  const { widget } = await openCompany();
  const holders = async (path: string) => {
    const { headers } = await server.fetch(path);
    // Takes everything up to the end of the policy, so the comparisons below also fail if another
    // directive follows this one.
    return /frame-ancestors (.*)$/.exec(headers.get('content-security-policy') ?? '')?.[1];
  };
  expect(await holders(`/lc/${widget}?p=x`)).toBe(`'self' ${SHOP}`);
  // No widget has this id, so the list of holders is empty and only our own pages remain.
  expect(await holders('/lc/unknown')).toBe("'self'");
  // On one's own computer the CRM's stand-in holds the app; the websites of the chat never do.
  expect(await holders('/app')).toMatch(/^'self' http:\/\/crm\.localhost(:\d+)?$/);
});

test('visitors send pictures and PDFs, and read the files of their own chat only', async () => {
  const company = await openCompany();
  const { ann, widget } = company;
  const [vera, otto] = [stranger(), stranger()];
  const { token } = (await vera.begin(widget)).body;
  const other = (await otto.begin(widget)).body.token;
  // The content is the same each time, so the refusal of page.html comes from its name. The name
  // travels percent-encoded in a header.
  const upload = async (name: string, clientKey = randomUUID()) => {
    const headers = { 'x-varno-chat-token': token, 'x-file-name': name, 'x-varno-client-key': clientKey };
    const answer = await vera.send('/chat/files', { method: 'POST', headers, body: '%PDF-1.4' });
    return { status: answer.status, ...((await answer.json()) as { message?: PersonChatMessage }) };
  };
  expect((await upload('page.html')).status).toBe(415);
  const key = randomUUID();
  const { message } = await upload('R%C3%A4ume.pdf', key);
  // Repeated with the same key, the upload gives the first message again instead of a second one.
  expect((await upload('R%C3%A4ume.pdf', key)).message).toEqual(message);
  expect(message?.files).toMatchObject([{ name: 'Räume.pdf', kind: 'pdf' }]);
  const file = `/chat/files/${message?.files[0]?.id}`;
  const read = async (who: typeof vera, token: string) =>
    (await who.send(file, { headers: { 'x-varno-chat-token': token } })).status;
  // Otto has a valid token, but of another chat. He gets the same 404 as somebody with an invented
  // token.
  expect([await read(vera, token), await read(otto, other), await read(otto, 'x')]).toEqual([200, 404, 404]);

  // Vera's ticket is the one with two messages, her greeting and the PDF; Otto's has one. The
  // refused and the repeated upload have added none.
  const row = (await ticketsOf(company)).find(({ messageCount }) => messageCount === 2);
  expect(row?.preview).toBe('Räume.pdf');
  const ticket = (await ann.ask<Ticket>('GET', `/tickets/${row?.id}`)).body;
  const fileId = ticket.messages[1]?.attachments[0]?.file?.id;
  expect((await ann.ask('GET', `/files/${fileId}/play`)).status).toBe(200);
});

test('a server that stops does not wait for visitors’ pages', async () => {
  const { widget } = await openCompany();
  const vera = stranger();
  const { token, messages } = (await vera.begin(widget)).body;
  const stop = domain.start?.();
  const waiting = vera.ask<PersonChatNews>('GET', `/chat?wait=25&after=${messages[0]?.id}`, undefined, token);
  // Gives the request time to arrive and begin its wait before the server stops.
  await new Promise((resolve) => {
    setTimeout(resolve, 50);
  });
  const stoppedAt = performance.now();
  stop?.();
  expect(textsOf((await waiting).body)).toEqual([]);
  // Far below the 25 seconds for which the page asked, so it was the stop that ended the wait.
  expect(performance.now() - stoppedAt).toBeLessThan(1000);
  // The end is called right away, so that the daily timer for the list of countries does not
  // outlive the test.
  domain.start?.()();
});

test('a visitor who comes and leaves makes nobody read the inbox again', async () => {
  const company = await openCompany();
  const { ann, widget } = company;
  const vera = stranger();
  const { token } = (await vera.begin(widget)).body;
  // Presence is noted once before Ann listens, so that the start of the chat is not among the news
  // she gets.
  notePresence();
  const next = await ann.listen();
  const online = async () => {
    const [row] = await ticketsOf(company);
    return (await ann.ask<Ticket>('GET', `/tickets/${row?.id}`)).body.visitor?.online;
  };
  // A minute and a half without a request from Vera is enough to count as gone.
  passTime(90_000);
  notePresence();
  const told: LiveEvent['type'][] = [(await next()).type];
  expect(await online()).toBe(false);
  // Reading the chat is enough to be there again; she does not have to write.
  await vera.ask('GET', '/chat', undefined, token);
  notePresence();
  told.push((await next()).type);
  expect(await online()).toBe(true);
  // Both times the event is about the visitor alone. An event of another type in between would
  // show up here.
  expect(told).toEqual(['visitor', 'visitor']);
});

test('saving changes what was sent and nothing else', async () => {
  const { organizationId, ann, chat } = await openCompany();
  const guest = server.join(organizationId, 'Gil', 'guest');
  expect(chat).toMatchObject({ origins: [SHOP], allowedCountries: null, defaultCountry: 'GB' });
  const save = async (change: object) => (await ann.ask<LiveChatSettings>('PUT', '/live-chat', change)).body;
  // The next save leaves out the greeting and the prices. Both have to survive it, the prices
  // although other parts of assistant are sent.
  await save({ greeting: 'Good day!', assistant: { prices: true } });
  // The first origin lacks its https and has a slash too many; tidied up it equals the third, so
  // two of three remain. Path and query of the second are cut off. The guest and the unknown id
  // are dropped from the watchers without an error.
  const saved = await save({
    name: 'Service',
    origins: ['shop.example/', 'http://localhost:8080/a?b', SHOP],
    assistant: { watchers: [ann.membershipId, guest.membershipId, randomUUID()] },
  });
  expect(saved).toMatchObject({
    enabled: true,
    name: 'Service',
    greeting: 'Good day!',
    origins: [SHOP, 'http://localhost:8080'],
    assistant: { prices: true, watchers: [ann.membershipId] },
  });
  // The last one would say more in the policy of the chat's page than who may hold it.
  for (const origin of ['javascript:alert(1)', 'https://a.example;sandbox']) {
    const wrong = await ann.ask('PUT', '/live-chat', { name: 'Shop', origins: [origin] });
    expect(wrong).toMatchObject({ status: 422, body: { error: { details: [{ path: 'origins' }] } } });
  }
  // The new name was sent along with the bad origins and is not saved either.
  expect((await ann.ask('GET', '/live-chat')).body).toEqual(saved);
});

test('questions that were saved since somebody began are not replaced unasked', async () => {
  const { ann } = await openCompany();
  // The label also serves as the chat's name, so that a save that went through by halves would be
  // seen in the name.
  const ask = (label: string, questionsBasedOn: number) => {
    const question = { id: 'aaaaaaaa', kind: 'short', label, hint: null, required: false };
    const questions = [{ ...question, choices: [], choiceStyle: 'buttons', link: null }];
    return ann.ask<LiveChatSettings>('PUT', '/live-chat', { name: label, questions, questionsBasedOn });
  };
  expect((await ask('Where?', 0)).body.questionsVersion).toBe(1);
  // The same questions again are no conflict, although they are based on version 0, and they do
  // not raise the version.
  expect((await ask('Where?', 0)).body.questionsVersion).toBe(1);
  // Different questions, based on 0 while 1 is saved: refused as a whole, so the name stays
  // “Where?” too.
  expect((await ask('When?', 0)).status).toBe(409);
  expect((await ann.ask('GET', '/live-chat')).body).toMatchObject({
    name: 'Where?',
    questions: [{ label: 'Where?' }],
  });
  // Based on the saved version, the same change goes through and makes it version 2.
  expect((await ask('When?', 1)).body).toMatchObject({
    questions: [{ label: 'When?' }],
    questionsVersion: 2,
  });
});
