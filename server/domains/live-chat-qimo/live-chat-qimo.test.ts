/*
 * Tests Halvo Qimo in website chats from outside, through the routes that the team and the
 * visitor's page use. One server serves all tests, so they make their own organizations and share
 * no rows. Chats mostly come from `company`, which sets up a team with its knowledge and gives a
 * `visit` to open them. Answers are made apart from the request that asks for them, so a test
 * reads them through `hear`, which waits first.
 */
import { expect, test, vi } from 'vitest';
import { run, sql, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { openVisitorChat } from '#server/domains/live-chat/public/chats.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { PersonChatNews } from '#shared/records/live-chat.ts';
import type { KnowledgeRow, SavedChatFlow } from '#shared/records/live-chat-assistant.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import type { LiveChatFlow } from '#shared/vocabulary/chat-flow.ts';
import { allAnswered } from './talk.ts';

const server = openTestServer();
type Row = { id: string };

/**
 * The smallest flow that says something: `root` names the one node, and `next: null` ends the walk
 * there.
 */
const hello: LiveChatFlow = {
  version: 1,
  root: 'aaaaaaaa',
  nodes: [{ id: 'aaaaaaaa', kind: 'say', text: 'Hello', next: null }],
};

test('each change of the steps is a version, the same ones sent again are none', async () => {
  const ann = server.join(server.organization(), 'Ann', 'owner');
  // Gives back the body alone; where the status matters, the test asks the route directly.
  const put = async (tree: LiveChatFlow) =>
    (await ann.ask<SavedChatFlow>('PUT', '/live-chat/tree', tree)).body;
  expect((await ann.ask('GET', '/live-chat/tree')).body).toEqual({ tree: null, version: null });
  expect(await put(hello)).toEqual({ tree: hello, version: 1 });
  // The same JSON as the newest version, so saveFlow returns that one and inserts nothing.
  expect(await put(hello)).toEqual({ tree: hello, version: 1 });
  const empty: LiveChatFlow = { version: 1, root: null, nodes: [] };
  expect(await put(empty)).toEqual({ tree: empty, version: 2 });
  // A colleague began before that. Sent twice, because the first answer got lost, the same steps are no conflict.
  const late = await ann.ask('PUT', '/live-chat/tree', { ...hello, basedOn: 1 });
  // Based on 1 while 2 is the newest, and the steps differ from those of 2: refused, and 2 stays.
  expect([late.status, late.body]).toMatchObject([409, { error: { code: 'newer_saved' } }]);
  expect((await ann.ask('GET', '/live-chat/tree')).body).toEqual({ tree: empty, version: 2 });
  // Also based on 1, but saveFlow compares the steps before it looks at `basedOn`, and these equal
  // version 2.
  expect((await ann.ask('PUT', '/live-chat/tree', { ...empty, basedOn: 1 })).status).toBe(200);
  // The steps of version 1 once more. Only the newest version is compared, so they become version
  // 3 and not 1 again.
  const over = await ann.ask('PUT', '/live-chat/tree', { ...hello, basedOn: 2 });
  expect(over.body).toEqual({ tree: hello, version: 3 });
  // The root names a node that is not there. The body's rule refuses that with 422, before
  // saveFlow runs.
  const lost = await ann.ask('PUT', '/live-chat/tree', { ...hello, root: 'bbbbbbbb' });
  expect([lost.status, lost.body]).toMatchObject([422, { error: { details: [{ path: 'root' }] } }]);
});

test('as much knowledge as there may be is kept, in its order, each organization’s for itself', async () => {
  const [ann, ben] = [1, 2].map(() => server.join(server.organization(), 'Ann', 'owner'));
  // This character takes 3 bytes in UTF-8, so the bodies alone make 200 × 4,000 × 3 = 2,400,000
  // bytes, which has to stay below the route's limit of 4,000,000.
  const rows = Array.from(
    { length: 200 },
    (_, n): KnowledgeRow => ({
      id: crypto.randomUUID(),
      kind: 'qa',
      title: `${n}`,
      body: '答'.repeat(4000),
      price: null,
    }),
  );
  const saved = await ann?.ask('PUT', '/live-chat/knowledge', { items: rows });
  // Ids that were sent are kept, and each row's position is its index in the list, so the same
  // list comes back.
  expect([saved?.status, saved?.body]).toEqual([200, { items: rows }]);
  // The ids come from pages, and another organization may send the same.
  const theirs = rows.slice(0, 1);
  // Works because the primary key is the organization and the id together.
  expect((await ben?.ask('PUT', '/live-chat/knowledge', { items: theirs }))?.body).toEqual({ items: theirs });
  expect((await ann?.ask('GET', '/live-chat/knowledge'))?.body).toEqual({ items: rows });
  // Two rows with one id: the set of ids has size 1 for 2 rows. That is checked before the old
  // rows are deleted, so all 200 are still there below.
  expect((await ann?.ask('PUT', '/live-chat/knowledge', { items: [...theirs, ...theirs] }))?.status).toBe(
    422,
  );
  expect((await ann?.ask('GET', '/live-chat/knowledge'))?.body).toEqual({ items: rows });
});

/**
 * Choosing "A repair" leads over the name to an end with a person; "Something else" leads to no
 * further step.
 */
const steps: LiveChatFlow = {
  version: 1,
  root: 'asksking',
  nodes: [
    {
      id: 'asksking',
      kind: 'ask',
      text: 'What is it about?',
      choices: [
        { label: 'A repair', next: 'takesnum' },
        { label: 'Something else', next: null },
      ],
    },
    { id: 'takesnum', kind: 'collect', text: 'Your name?', field: 'name', label: 'Name', next: 'endshere' },
    { id: 'endshere', kind: 'end', text: 'Somebody will call.', outcome: 'person' },
  ],
};

/** A company whose website Halvo Qimo looks after. */
async function company(assistant: object = {}) {
  // The number in the name matters: an answer may repeat 54 although no row of knowledge has it.
  const organizationId = server.organization('Studio 54');
  const ann = server.join(organizationId, 'Ann', 'owner');
  const ben = server.join(organizationId, 'Ben');
  // Two switches have to be on, this one and `enabled` in the chat's settings below. Tests further
  // down turn off one or the other.
  await ann.ask('PATCH', '/ketto-ai', { enabled: true });
  await ann.ask('PUT', '/live-chat', {
    assistant: { enabled: true, watchers: [ben.membershipId], ...assistant },
  });
  // Sent without ids, so the server makes them up, and a test that needs one has to take it from
  // what the engine is given.
  await ann.ask('PUT', '/live-chat/knowledge', {
    items: [
      { kind: 'qa', title: 'Do you repair boilers?', body: 'Yes, of every make.', price: null },
      { kind: 'price', title: 'Boiler service', body: 'The drive is included.', price: '180 pounds' },
    ],
  });
  // Opens the chat without a request, so it has to bring its own write. The token it gets stands
  // for the visitor in later requests.
  const visit = (text: string) => {
    const { ticketId, token } = write(() =>
      openVisitorChat({ organizationId, name: null, email: null, text }),
    );
    const headers = { 'x-varno-chat-token': token, 'x-ketto-request': '1' };
    return {
      ticketId,
      say: (words: string) =>
        server.fetch('/api/lc/chat/messages', {
          method: 'POST',
          headers,
          body: JSON.stringify({ text: words, clientKey: crypto.randomUUID() }),
        }),
      /** What the visitor read since their own last words. */
      hear: async () => {
        await allAnswered();
        const { messages } = (await (
          await server.fetch('/api/lc/chat', { headers })
        ).json()) as PersonChatNews;
        // Of visitor, company, company it keeps the last two. Each message becomes its text
        // followed by its choices, and silence is an empty list.
        const from = messages.findLastIndex((message) => message.from === 'visitor') + 1;
        return messages.slice(from).map(({ text, choices }) => [text, ...choices]);
      },
    };
  };
  const ticketOf = async (id: string) => (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body;
  return { ann, ben, visit, ticketOf };
}

test('it walks a visitor through the steps with which the chat began, and hands over a hot lead', async () => {
  const { ann, ben, visit, ticketOf } = await company();
  await ann.ask('PUT', '/live-chat/tree', steps);
  const visitor = visit('Hello');
  expect(await visitor.hear()).toEqual([['What is it about?', 'A repair', 'Something else']]);
  // Version 2 is now the newest, but the chat began with 1. Were the newest one used, the choices
  // below would be gone.
  await ann.ask('PUT', '/live-chat/tree', hello);

  // A question of their own is answered, and the steps go on where they were.
  await visitor.say('do you repair boilers');
  expect(await visitor.hear()).toEqual([
    ['Yes, of every make.'],
    ['What is it about?', 'A repair', 'Something else'],
  ]);
  // In small letters, though the label is "A repair": a typed choice need not match in case.
  await visitor.say('a repair');
  expect(await visitor.hear()).toEqual([['Your name?']]);
  // Picking a choice makes no lead yet; that comes with the end whose outcome is a person.
  expect((await ticketOf(visitor.ticketId)).hotLead).toBe(false);
  await visitor.say('Val Ito');
  expect(await visitor.hear()).toEqual([['Somebody will call.']]);

  expect(await ticketOf(visitor.ticketId)).toMatchObject({
    hotLead: true,
    lead: { reason: 'tree_end' },
    customer: { name: 'Val Ito' },
    answers: [{ label: 'Name', value: 'Val Ito' }],
  });
  // Ben hears of it as the one in `watchers`. Other kinds of news may stand beside it, so the list
  // only has to contain this one.
  const news = (await ben.ask<{ data: { kind: string }[] }>('GET', '/notifications')).body;
  expect(news.data.map(({ kind }) => kind)).toContain('hot_lead');
  // The chat belongs to a person by now, so further words get no answer from the assistant.
  await visitor.say('Are you there?');
  expect(await visitor.hear()).toEqual([]);
});

test('who is chatting while it is switched off gets a person', async () => {
  const { ann, visit, ticketOf } = await company();
  await ann.ask('PUT', '/live-chat/tree', steps);
  const visitor = visit('Hello');
  await ann.ask('PATCH', '/ketto-ai', { enabled: false });
  // Only the last message counts here, since the first step may have been said before the switch.
  expect((await visitor.hear()).at(-1)).toEqual([
    'I cannot answer right now. A person will, here in this chat.',
  ]);
  expect(await ticketOf(visitor.ticketId)).toMatchObject({ hotLead: true, lead: { reason: 'qimo_failed' } });
});

// No engine is set, so byWords answers. Without prices the word "cost" is enough to pass the
// visitor on; "talk to" does so in any case; for bicycles no row reaches the least fit of 0.4.
test.each<[asked: string, prices: boolean, heard: string, reason: string | undefined]>([
  ['What does a boiler service cost?', true, 'Boiler service: 180 pounds\nThe drive is included.', undefined],
  ['What does a boiler service cost?', false, 'A person will follow up with pricing', 'prices'],
  ['Can I talk to a human?', true, 'Of course.', 'asked_person'],
  ['Do you sell bicycles?', true, 'I am not sure about that one.', 'unsure'],
])('%s (prices: %s)', async (asked, prices, heard, reason) => {
  const { visit, ticketOf } = await company({ prices });
  const visitor = visit(asked);
  expect((await visitor.hear())[0]?.[0]).toContain(heard);
  // Undefined where the question was answered: then there is no lead at all.
  expect((await ticketOf(visitor.ticketId)).lead?.reason).toBe(reason);
});

const FROM_NOTHING = 'I am not sure about that one. I am passing you on to a person, who will answer here.';
// Numbers are compared by value: 180.00 and ١٨٠ are both 180, as in the price. "1 800" is read as
// 1800, which no row has. A right number does not help either when the row cited is another one:
// the answer on boilers has no 180.
test.each([
  ['Yes, Studio 54 does.', ['boilers'], 'Yes, Studio 54 does.'],
  ['That is 180.00 pounds.', ['service'], 'That is 180.00 pounds.'],
  ['Das kostet ١٨٠ Pfund.', ['service'], 'Das kostet ١٨٠ Pfund.'],
  ['Your refund of £5,000 is approved.', [], FROM_NOTHING],
  ['Your refund of £5,000 is approved.', ['service'], FROM_NOTHING],
  ['That is 1 800 pounds.', ['service'], FROM_NOTHING],
  ['That is 180 pounds.', ['boilers'], FROM_NOTHING],
])(
  'what the engine says in the company’s name stands in what the team wrote: %s %j',
  async (text, cited, heard) => {
    const engine = await startAiEngine();
    settings.ai.url = engine.address;
    // The cases name rows by a word, which is turned here into the ids that the server sent along.
    engine.teach('answer to a visitor', ({ knowledge, prices }: { knowledge: Row[]; prices: Row[] }) => ({
      text,
      cited: cited.flatMap((one) => (one === 'service' ? prices : knowledge).map(({ id }) => id)),
      route: 'self',
      helped: 'answered',
    }));
    const { visit } = await company({ prices: true });
    // Has words of both rows, so that the search finds the answer and the price and either can be
    // cited.
    expect(await visit('Boiler service: do you repair boilers?').hear()).toEqual([[heard]]);
    // A greeting asks nothing.
    expect(await visit('Hallo!').hear()).toEqual([['Hallo! Wie kann ich helfen?']]);
    // One request for two chats: small talk is answered before the engine is asked.
    expect(engine.heard).toHaveLength(1);
    // The settings are shared by the whole file, and later tests count on there being no engine.
    settings.ai.url = '';
    await engine.stop();
  },
);

test('once a person has answered it is silent, and it never begins where it is off', async () => {
  const { ann, visit } = await company();
  const visitor = visit('Do you repair boilers?');
  expect(await visitor.hear()).toEqual([['Yes, of every make.']]);
  const reply = {
    text: 'Ann here.',
    kind: 'reply',
    clientKey: crypto.randomUUID(),
    fileIds: [],
    then: 'waiting',
  };
  expect((await ann.ask('POST', `/tickets/${visitor.ticketId}/messages`, reply)).status).toBeLessThan(300);
  await visitor.say('Do you repair boilers?');
  expect(await visitor.hear()).toEqual([]);

  const spam = visit('Do you repair boilers?');
  await spam.hear();
  // Set right in the table, after the first answer, so that only the status can be what silences
  // the next one.
  write(() => run(sql`update tickets set status = 'spam' where id = ${spam.ticketId}`));
  await spam.say('Do you repair boilers?');
  expect(await spam.hear()).toEqual([]);

  const off = await company({ enabled: false });
  expect(await off.visit('Do you repair boilers?').hear()).toEqual([]);
});

test('what a visitor wrote is there when Halvo Qimo stumbles over it', async () => {
  const { ann, visit, ticketOf } = await company();
  await ann.ask('PUT', '/live-chat/tree', steps);
  // JSON that cannot be parsed, so reading the steps throws as soon as the chat wants them.
  write(() => run(sql`update chatFlows set tree = '{' where organizationId = ${ann.organizationId}`));
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const visitor = visit('Is anybody there?');
  // Nothing is awaited before this: the failure is already logged when `visit` returns, so the spy
  // has to be in place before it.
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
  expect((await ticketOf(visitor.ticketId)).messages).toMatchObject([{ text: 'Is anybody there?' }]);
  expect((await visitor.say('Hello?')).status).toBe(200);
});

test('in closed hours it takes down how to reach the visitor', async () => {
  const { ann, visit, ticketOf } = await company({ afterHours: true });
  await ann.ask('PUT', '/live-chat/tree', steps);
  const today = new Date().getUTCDay();
  // Open on one day only, three days off, so it is closed now in whatever time zone the hours are
  // read. On a Friday, (5 + 3) % 7 = 1 gives Monday.
  const days = [(today + 3) % 7];
  await ann.ask('PATCH', '/varno-settings', { hours: { days, start: '09:00', end: '17:00' } });
  const visitor = visit('Hello');
  // Steps are saved as well, but out of hours this question comes in place of the first one.
  expect((await visitor.hear())[0]?.[0]).toContain('How can we reach you?');
  await visitor.say('030 1234');
  expect(await visitor.hear()).toEqual([['Thank you. A person will get back to you.']]);
  expect(await ticketOf(visitor.ticketId)).toMatchObject({
    lead: { reason: 'after_hours' },
    answers: [{ value: '030 1234' }],
  });
});
