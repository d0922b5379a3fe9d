/*
 * Drives the ticket domain through the HTTP routes of one server that the tests here share. Each
 * test makes organizations of its own, so ticket numbers, lists and counts begin afresh although
 * the database is the same. The usual path is to join people, put tickets in place directly with
 * `makeTicket` or inside `write`, then ask as one of those people and compare whole answers, order
 * included. Times are set relative to the test clock, because lists, message order and snoozing
 * depend on them. The export test leaves the routes aside and reads the domain's sheet itself.
 */
import { randomUUID } from 'node:crypto';
import { gunzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { memberOf } from '#server/core/accounts.ts';
import { fromNow, moveClock, now } from '#server/core/clock.ts';
import { all, insert, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import { addCategory } from '#server/domains/settings/public/categories.ts';
import type {
  Category,
  InboxWhose,
  Ticket,
  TicketCounts,
  TicketHead,
  TicketListItem,
  TicketListPage,
} from '#shared/records/tickets.ts';
import { domain } from './index.ts';
import { addMessage, type NewMessage } from './messages/messages.ts';
import { makeTicket } from './public/testing.ts';
import { changeTicket } from './ticket/changes.ts';
import { snoozeTicket } from './ticket/snooze.ts';

const server = openTestServer();
type Person = ReturnType<typeof server.join>;

/**
 * Gives the first page alone: the cursor that comes with it is dropped here, so the paging test
 * asks the route itself.
 */
const list = async ({ ask }: Person, query: string) =>
  (await ask<{ data: TicketListItem[] }>('GET', `/tickets?${query}`)).body.data;
/**
 * Keeps the order of the answer, so comparing with an array also checks the sorting.
 */
const subjects = async (person: Person, query: string) =>
  (await list(person, query)).map(({ subject }) => subject);
const counts = async ({ ask }: Person) => (await ask<TicketCounts>('GET', '/tickets/counts')).body;

test('a ticket is seen by those who see its mailbox and by those who were let in, whatever their role', async () => {
  const organizationId = server.organization();
  const people = {
    owner: server.join(organizationId, 'Olga', 'owner'),
    chosen: server.join(organizationId, 'Ann'),
    letIn: server.join(organizationId, 'Ben', 'read_only'),
    guest: server.join(organizationId, 'Gus', 'guest'),
    stranger: server.join(server.organization(), 'Sam', 'owner'),
  };
  const directors = makeMailbox(organizationId, [people.chosen]);
  // A removed mailbox still decides who sees its old tickets: Ann keeps hers, and the owner does
  // not gain them.
  const removed = makeMailbox(organizationId, [people.chosen], { removedAt: now() });
  // A ticket without a mailbox, or in one made without a list of people, is open to the team but
  // not to a guest. Once people are listed, even the owner is left out. The third and fourth
  // tickets differ just in the row of `ticketGuests` written below, which is what lets Ben in.
  const tickets: [ticket: string, seenBy: (keyof typeof people)[]][] = [
    [makeTicket(organizationId, { internal: true }), ['owner', 'chosen', 'letIn']],
    [makeTicket(organizationId, { mailboxId: makeMailbox(organizationId) }), ['owner', 'chosen', 'letIn']],
    [makeTicket(organizationId, { mailboxId: directors }), ['chosen']],
    [makeTicket(organizationId, { mailboxId: directors }), ['chosen', 'letIn']],
    [makeTicket(organizationId, { mailboxId: removed }), ['chosen']],
  ];
  const ticketId = tickets[3]?.[0] ?? '';
  const { membershipId } = people.letIn;
  write(() => insert('ticketGuests', { ticketId, membershipId, organizationId, at: now() }));

  const idsSeenBy = (name: string) =>
    tickets.filter(([, seenBy]) => (seenBy as string[]).includes(name)).map(([id]) => id);
  // Three ways of reading have to agree for each person: opening a ticket by its id, listing, and
  // counting. By the table above that makes 2 tickets for the owner, 5 for Ann, 3 for Ben and none
  // for the stranger.
  const asked = Object.entries(people).map(async ([name, person]) => {
    const answers = await Promise.all(tickets.map(([id]) => person.ask<Ticket>('GET', `/tickets/${id}`)));
    const opened = answers.filter(({ status }) => status === 200).map(({ body }) => body.id);
    // For a guest, just the opening of single tickets is compared; neither the list nor the counts
    // are asked for.
    if (name === 'guest') return [name, opened];
    const listed = (await list(person, '')).map(({ id }) => id);
    return [name, opened, listed.length, (await counts(person)).needs_reply];
  });
  expect(await Promise.all(asked)).toEqual(
    Object.keys(people).map((name) => {
      const seen = idsSeenBy(name);
      return name === 'guest' ? [name, seen] : [name, seen, seen.length, seen.length];
    }),
  );
});

test('each ticket stands in one view, and is counted there', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const ben = server.join(organizationId, 'Ben');
  let minute = 0;
  // Each ticket is dated one minute after the one before, so the newest-first order is certain and
  // does not hang on how fast the test runs.
  const make = (subject: string, columns: object = {}) => {
    minute += 1;
    return makeTicket(organizationId, { subject, ...columns }, { at: fromNow(minute * 60_000) });
  };
  const categoryId = write(() => addCategory(organizationId, { name: 'Boilers', color: 'red' }));
  make('mine', { assigneeId: ann.membershipId, categoryId });
  const drafted = make('his', { assigneeId: ben.membershipId });
  make('nobody’s');
  make('snoozed', { snoozedUntil: fromNow(60_000) });
  make('waiting', { status: 'waiting' });
  make('automatic', { automatic: true });
  // Both this and the next one are automatic too: the status has to win, or they would turn up
  // under `automatic` as well.
  make('spam', { automatic: true, status: 'spam' });
  make('done', { automatic: true, status: 'done', categoryId });
  make('deleted', { deletedAt: now() });
  // Belongs to another organization, and would raise the counts below if they reached across.
  makeTicket(server.organization());
  write(() =>
    insert('ticketDrafts', {
      ticketId: drafted,
      id: randomUUID(),
      organizationId,
      text: 'Hello',
      madeBy: 'ketto_ai',
      updatedAt: now(),
    }),
  );

  // The ticket with a draft stays here and is listed under `drafts` besides; a draft does not move
  // it out of its view.
  expect(await subjects(ann, 'view=needs_reply')).toEqual(['nobody’s', 'his', 'mine']);
  expect(await subjects(ann, 'view=drafts')).toEqual(['his']);
  const views = ['snoozed', 'waiting', 'automatic', 'spam', 'done', 'deleted'];
  const shown = await Promise.all(views.map((view) => subjects(ann, `view=${view}`)));
  // Each of these tickets has the name of its view as its subject, so every view must show exactly
  // its own.
  expect(shown).toEqual(views.map((view) => [view]));
  expect(await subjects(ann, 'assignee=me')).toEqual(['mine']);
  // `none` among the ids stands for tickets without an assignee, so one query can ask for Ben's
  // and the unassigned ones together.
  expect(await subjects(ann, `assignees=${ben.membershipId},none`)).toEqual(['nobody’s', 'his']);
  // `unassigned` is 1 although the waiting, automatic and spam tickets have no assignee either: it
  // counts within `needs_reply`. `chosen` is null as long as nobody has been chosen.
  const none = { mine: 1, unassigned: 1, needs_reply: 3, chosen: null, drafts: 1 };
  expect(await counts(ann)).toEqual({ ...none, waiting: 1, automatic: 1, spam: 1, snoozed: 1, deleted: 1 });

  const categories = await ann.ask<{ data: Category[] }>('GET', '/categories');
  // Two tickets carry the category, `mine` and `done`; the finished one does not count as open.
  expect(categories.body.data[0]?.openCount).toBe(1);

  const choose = (choice: object) => ann.ask<InboxWhose>('PUT', '/inbox-whose', choice);
  const people = [ben.membershipId];
  const { body } = await choose({ whose: 'people', people, unassigned: true });
  expect(body).toEqual({
    whose: 'people',
    people: [{ membershipId: ben.membershipId, name: 'Ben' }],
    unassigned: true,
  });
  // Ben's one ticket and the one without an assignee.
  expect((await counts(ann)).chosen).toBe(2);
  // Leaving out `unassigned` takes back the earlier true instead of keeping it, so Ben's ticket
  // alone remains.
  await choose({ whose: 'people', people });
  expect((await counts(ann)).chosen).toBe(1);
  // Nobody is left of them: that is nobody's wish to see everyone's.
  endMembership(ben.membershipId);
  expect((await ann.ask<InboxWhose>('GET', '/inbox-whose')).body.whose).toBe('me');
  await choose({ whose: 'all' });
  // Ben's ticket still needs a reply after he has left, so the three from before are still
  // counted.
  expect((await counts(ann)).chosen).toBe(3);
});

test('a list goes on where it ended, also between tickets of the same moment, while new ones come', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  // One moment for all five, so the time alone cannot tell where a page ended; a cursor built on
  // it would skip or repeat tickets.
  const at = fromNow(-60_000);
  for (const subject of ['a', 'b', 'c', 'd', 'e']) makeTicket(organizationId, { subject }, { at });
  const seen: string[] = [];
  let cursor = '';
  do {
    // An empty cursor leaves the parameter out, which is how the first page is asked for.
    const path = `/tickets?limit=2${cursor && `&cursor=${cursor}`}`;
    const { body } = await ann.ask<TicketListPage>('GET', path);
    seen.push(...body.data.map(({ subject }) => subject));
    cursor = body.next ?? '';
    // Comes in between two pages and is newer than the five. Paging by offset would push tickets
    // already seen onto the next page; here the pages must stay e d, c b, a.
    makeTicket(organizationId, { subject: 'new' });
  } while (cursor);
  expect(seen).toEqual(['e', 'd', 'c', 'b', 'a']);
});

test('filters narrow a view together, and what they cannot mean is refused', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const mailbox = makeMailbox(organizationId);
  const category = write(() => addCategory(organizationId, { name: 'Boilers', color: 'red' }));
  const client = { clientId: randomUUID(), clientName: 'Voss & Partner' };
  // The three are one second apart, with `a` the newest, which fixes the order in the expected
  // lists.
  makeTicket(organizationId, { subject: 'a', mailboxId: mailbox }, { at: fromNow(3000) });
  makeTicket(
    organizationId,
    { subject: 'b', mailboxId: mailbox, categoryId: category },
    { at: fromNow(2000) },
  );
  makeTicket(organizationId, { subject: 'c', categoryId: category, ...client }, { at: fromNow(1000) });
  // Filters are joined by "and": the category gives b and c, the mailbox a and b, both together
  // just b. The search for `voss` reaches the name of the client, and a view without matches is an
  // empty list, not an error.
  const cases = {
    [`mailbox=${mailbox}`]: ['a', 'b'],
    [`category=${category}`]: ['b', 'c'],
    [`category=${category}&mailbox=${mailbox}`]: ['b'],
    [`category=${category}&q=voss`]: ['c'],
    [`view=all&clientId=${client.clientId}`]: ['c'],
    [`view=done&category=${category}`]: [],
    'limit=2': ['a', 'b'],
  };
  const asked = Object.keys(cases).map(async (query) => [query, await subjects(ann, query)]);
  expect(Object.fromEntries(await Promise.all(asked))).toEqual(cases);
  // One bad value each: an unknown view, a name where an assignee is meant, a list with nothing
  // between its commas, a limit that is too high and a search that is too long. They are refused,
  // not ignored, since a dropped filter would show more than was asked for.
  const refused = ['view=sent', 'assignee=Ann', 'assignees=,', 'limit=201', `q=${'a'.repeat(121)}`];
  const answers = await Promise.all(refused.map((query) => ann.ask('GET', `/tickets?${query}`)));
  expect(answers.map(({ status }) => status)).toEqual(refused.map(() => 422));
});

test('the inbox shows tickets of one’s own team only', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const stranger = server.join(server.organization(), 'Stranger');
  // The membership exists, but in another organization, so a check that it can be found at all
  // would not be enough.
  const choice = { whose: 'people', people: [stranger.membershipId] };
  expect((await ann.ask('PUT', '/inbox-whose', choice)).status).toBe(422);
});

test('tickets are found by any part of their subject and customer, and by their number', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  // Numbers count up from 1 within the organization, so the three tickets are 1, 2 and 3 in the
  // cases below.
  const office = makeTicket(organizationId, { subject: 'Heizung im Büro', customerName: 'Jörg Lang' });
  makeTicket(organizationId, { subject: 'お湯が出ません', customerName: '山田 太郎' });
  makeTicket(organizationId, { subject: '100% "off" OR nothing' }, { text: 'The valve drips' });
  const found = async (q: string, match = '') =>
    (await list(ann, `q=${encodeURIComponent(q)}${match}`)).map(({ number }) => number);
  // Accents and case do not matter, parts of words are enough, and signs such as `%`, quotes and
  // `OR` are taken literally. A word from a message does not find a ticket by itself: `valve`
  // gives nothing, while `Ashworth valve` and `#3 drips` do, because their other word hits the
  // customer or the number. In `lang valve` the two words belong to different tickets, so nothing
  // is found.
  const cases: [string, number[]][] = [
    ['buro lang', [1]],
    ['BÜRO', [1]],
    ['eizu', [1]],
    ['お湯', [2]],
    ['太郎 お湯が', [2]],
    ['#2', [2]],
    ['%', [3]],
    ['"off" OR', [3]],
    ['valve', []],
    ['valve drips', []],
    ['Ashworth valve', [3]],
    ['#3 drips', [3]],
    ['lang valve', []],
    ['eizu\0ng', [1]],
    ['Ashworth', [3]],
  ];
  expect(await Promise.all(cases.map(async ([q]) => [q, await found(q)]))).toEqual(cases);
  // With nothing left to search for, the list is not narrowed.
  expect(await found('\0')).toHaveLength(3);
  expect(await found('drips nothing', '&match=words')).toEqual([3]);
  write(() => changeTicket(office, { subject: 'Erledigt' }));
  // The search has to follow a changed subject both ways: the old words no longer find the ticket,
  // and a part from within the new one does.
  expect([await found('Büro'), await found('ledig')]).toEqual([[], [1]]);
});

test('people to write to are found among the customers of tickets that one sees', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const customer = (customerName: string, customerEmail: string, more: object = {}) =>
    makeTicket(organizationId, { customerName, customerEmail, ...more });
  customer('Jörg Lang', 'Joerg@mail.example');
  // The same address in other letters, so both tickets must come back as one person. The subject
  // names Mia to show that subjects are not searched here.
  customer('Jörg', 'joerg@mail.example', { subject: 'For Mia' });
  // These three are the reasons why `mia` finds nobody: an address that takes no replies, a spam
  // ticket, and a mailbox whose list of people is empty and so hides its ticket from Ann.
  customer('Mia', 'no-reply@shop.example');
  customer('Mia', 'mia@mail.example', { status: 'spam' });
  customer('Mia', 'mia@hidden.example', { mailboxId: makeMailbox(organizationId, []) });
  const found = async (q: string) =>
    (await ann.ask<{ data: object[] }>('GET', `/customers/suggest?q=${encodeURIComponent(q)}`)).body.data;
  // Either spelling of the name may stand for the merged person, so just the address is fixed, in
  // lower case.
  const joerg = [{ name: expect.any(String) as string, email: 'joerg@mail.example' }];
  expect(await Promise.all(['jö', 'JÖRG mail', 'erg@', 'mia'].map(found))).toEqual([joerg, joerg, joerg, []]);
});

test('a ticket tells of its latest message, and where the next one goes', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const mailboxId = makeMailbox(organizationId, undefined, { address: 'service@us.example' });
  // Somebody asked for a customer's address.
  makeMailbox(organizationId, [ann], { address: 'mia@mail.example', status: 'pending_approval' });
  const id = makeTicket(organizationId, { mailboxId }, { at: fromNow(-60_000), to: ['service@us.example'] });
  const add = (message: Partial<NewMessage>) =>
    write(() => addMessage(id, { kind: 'in', via: 'email', text: 'Hello', ...message }));
  // Holds what must not reach the reply addresses or the preview: the mailbox's own address in
  // other letters, a no-reply address, doubled spaces and a quoted earlier message.
  add({
    from: { name: 'Tom', email: 'Tom@mail.example' },
    to: ['Service@us.example', 'helen@mail.example'],
    cc: ['no-reply@shop.example', 'mia@mail.example'],
    text: 'Please  come\nat ten.\n\nOn Monday, Ann wrote:\n> When?',
  });
  // Added last but dated first, 90 seconds back, before the opening message at 60. What counts as
  // latest must go by the date, or the preview would come from this one.
  add({ kind: 'out', authorId: ann.membershipId, to: ['tom@mail.example'], at: fromNow(-90_000) });

  const [row] = await list(ann, '');
  expect(row).toMatchObject({ preview: 'Please come at ten.', messageCount: 3 });
  const { body } = await ann.ask<Ticket>('GET', `/tickets/${id}`);
  expect(body.messages.map(({ kind }) => kind)).toEqual(['out', 'in', 'in']);
  expect(body.replyTo).toEqual({ email: 'tom@mail.example', name: 'Tom' });
  expect(body.replyAll).toEqual(['helen@mail.example', 'mia@mail.example']);
  expect(body.replyPeople).toEqual(['tom@mail.example', 'helen@mail.example', 'mia@mail.example']);
});

test.each([
  ['short', 'Grüße'],
  ['long, and so compressed', 'Grüße aus Köln!'.repeat(2000)],
])('a page that asks again gets an answer only when something changed: %s', async (_, text) => {
  const organizationId = server.organization();
  const { token } = server.join(organizationId, 'Ann');
  const id = makeTicket(organizationId);
  write(() =>
    addMessage(id, { kind: 'in', via: 'email', from: { email: 'helen@mail.example', name: 'Helen' }, text }),
  );
  // Goes past `ask` of the person, since the test needs to set the headers and read the raw bytes
  // of the answer.
  const ask = (etag = '') => {
    const headers = {
      authorization: `Bearer ${token}`,
      'if-none-match': etag,
      'accept-encoding': 'gzip, br',
    };
    return server.fetch(`/api/v1/tickets/${id}`, { headers });
  };
  const first = await ask();
  const bytes = Buffer.from(await first.arrayBuffer());
  const isPacked = first.headers.get('content-encoding') === 'gzip';
  const { messages } = JSON.parse((isPacked ? gunzipSync(bytes) : bytes).toString()) as Ticket;
  // The 100 merely tells the two cases apart, 5 characters against 30,000; it is not the size from
  // which the server compresses.
  expect([isPacked, messages.at(-1)?.text]).toEqual([text.length > 100, text]);
  const etag = first.headers.get('etag') ?? '';
  // The tag has to hold for the packed answer as well as for the plain one, which is why both
  // lengths run through this.
  expect((await ask(etag)).status).toBe(304);
  write(() => changeTicket(id, { priority: 'high' }));
  expect((await ask(etag)).status).toBe(200);
});

test('a snoozed ticket comes back at its time, unless it is done by then', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const [id, done, later] = [
    makeTicket(organizationId),
    makeTicket(organizationId),
    makeTicket(organizationId),
  ];
  // The second snooze of `later` has to replace the first, and `done` is finished while its snooze
  // is still running. So of three tickets that were due after a minute, one may come back.
  write(() => {
    for (const ticket of [id, done, later]) snoozeTicket(ticket, fromNow(60_000), {});
    snoozeTicket(later, fromNow(120_000), {});
    changeTicket(done, { status: 'done' });
  });
  expect(await list(ann, '')).toEqual([]);
  const stop = jobs.start?.();
  moveClock(60_000);
  // Waking is the work of a background job, so the list is asked until it shows. Its equality also
  // proves that `later` and `done` stayed away.
  await expect.poll(async () => (await list(ann, '')).map((ticket) => ticket.id)).toEqual([id]);
  stop?.();
  const historyOf = async (ticket: string) =>
    (await ann.ask<Ticket>('GET', `/tickets/${ticket}`)).body.events.at(-1)?.detail;
  expect(await historyOf(id)).toEqual({ action: 'woken', how: 'time' });
  // The last event is still the snoozing: no waking was noted for a ticket that was finished
  // before its time.
  expect(await historyOf(done)).toMatchObject({ action: 'snoozed' });
});

test('pages hear once of many tickets, and only of those that their person sees', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const ben = server.join(organizationId, 'Ben');
  const open = [makeTicket(organizationId), makeTicket(organizationId)];
  const mailboxId = makeMailbox(organizationId, [ann]);
  const hidden = makeTicket(organizationId, { mailboxId });
  // Listening starts after the tickets are made, so the first thing heard comes from a change
  // below.
  const [annHears, benHears] = [await ann.listen(), await ben.listen()];
  // The changes share one write, which is what gathers them into a single event.
  const change = (ids: string[]) =>
    write(() => {
      for (const id of ids) changeTicket(id, { status: 'done' });
    });
  change([hidden]);
  expect(await annHears()).toEqual({ type: 'ticket', ticketId: hidden });
  change(open);
  // The event names the lowest id first and the others in `more`, whatever order they were changed
  // in.
  const [ticketId, ...more] = open.toSorted();
  const event = { type: 'ticket', ticketId, more };
  // Ben's first event is this one, which shows that he was told nothing of the hidden ticket
  // before.
  expect([await annHears(), await benHears()]).toEqual([event, event]);
});

/** The column that tells it in the sheet of tickets; null where it needs none there. */
const IN_SHEET: Record<keyof TicketHead, string | null> = {
  id: null,
  number: 'number',
  subject: 'subject',
  status: 'status',
  automatic: null,
  internal: null,
  priority: 'priority',
  category: 'category',
  customer: 'customerEmail',
  client: 'client',
  mailbox: 'mailbox',
  assignee: 'assignee',
  waitingOn: null,
  liveChat: null,
  hotLead: null,
  product: null,
  snoozedUntil: null,
  deleted: 'deletedAt',
};

test('an organization takes along what is known of its tickets', () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  makeTicket(organizationId);
  const reader = memberOf({ ...ann, sessionId: '', authenticator: false });
  const sheet = reader && domain.exports?.Tickets?.(reader);
  // Without a reader, a sheet or a row, the empty object makes the comparison fail instead of
  // passing unnoticed.
  const [row = {}] = sheet ? all<object>(sheet) : [];
  // The sheet may hold further columns. A field added to `TicketHead` does not compile until
  // `IN_SHEET` names its column or says null.
  expect(Object.keys(row)).toEqual(expect.arrayContaining(Object.values(IN_SHEET).filter(Boolean)));
});
