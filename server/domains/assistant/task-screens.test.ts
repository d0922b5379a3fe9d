/** What the screens for one task ask: sort, sprint, dictate, the week. */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { sql, update, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { allowQimo } from '#server/domains/qimo/public/testing.ts';
import { addTestMessage, makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type {
  InboxSprint,
  SavedChatLine,
  SibboAction,
  SibboAnswer,
  SibboReceipt,
  SibboStatus,
  SimpleAnswer,
} from '#shared/records/sibbo.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';

const server = openTestServer();
const engine = await startAiEngine();
afterAll(engine.stop);
// Settings and the list of what the engine heard outlive a test. A test that wants the engine
// started above sets its address itself, and can count what was heard from zero.
beforeEach(() => {
  settings.ai.url = '';
  engine.heard.length = 0;
});

/**
 * Each test gets an organization of its own, so tickets and cards of one test never show up in
 * another. Replies are held for 30 seconds, and the test of the week needs that to take them back.
 */
async function team() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann Lee', 'owner');
  await allowQimo(ann);
  await ann.ask('PATCH', '/varno-settings', { replyHoldSeconds: 30 });
  const mailboxId = makeMailbox(organizationId);
  return {
    organizationId,
    mailboxId,
    ann,
    ben: server.join(organizationId, 'Ben Ray'),
    cleo: server.join(organizationId, 'Cleo Fox'),
    // `more` comes last, so a test can put a ticket into another mailbox than the usual one.
    ticket: (subject: string, more = {}) => makeTicket(organizationId, { mailboxId, subject, ...more }),
  };
}
type Ann = Awaited<ReturnType<typeof team>>['ann'];

/**
 * Status and body are compared together, so a refused question shows its body when the test fails.
 */
const ask = async (ann: Ann, question: object) => {
  const { status, body } = await ann.ask<SibboAnswer>('POST', '/sibbo/agent/chat', question);
  expect([status, body]).toMatchObject([200, {}]);
  return body;
};
/**
 * The same path serves `confirm` and `undo`.
 */
const press = async (ann: Ann, { id }: { id: string }, what = 'confirm') =>
  (await ann.ask<SibboAction>('POST', `/sibbo/agent/actions/${id}/${what}`)).body;

/** Who gets which ticket, by the cards that wait. */
const plan = ({ actions }: Pick<SibboAnswer, 'actions'>) =>
  Object.fromEntries(
    actions.flatMap(({ card, status }) =>
      card.kind === 'ticket.update' && status === 'proposed'
        ? card.tickets.map(({ subject }) => [subject, card.set.assignee?.name])
        : [],
    ),
  );

test('new tickets go to who can have them: who answered before, or handles such things', async () => {
  const { organizationId, ann, ben, cleo, ticket } = await team();
  const handles = (who: Ann, words: string) =>
    ann.ask('PUT', '/ketto-ai/assign/people', { membershipId: who.membershipId, handles: words });
  await handles(cleo, 'Invoices and payments');
  // The address is written with a capital here and without one in the new ticket: both must count
  // as the same customer. As this one is done, it is not sorted itself.
  const earlier = ticket('Thanks', { customerEmail: 'Rosa@mail.example', status: 'done' });
  addTestMessage(earlier, { kind: 'out', text: 'With pleasure', authorId: ben.membershipId });
  // Only Ann can open this mailbox. Its ticket is about payments, which Cleo handles, and must
  // still not go to her.
  const secret = makeMailbox(organizationId);
  const access = { access: 'chosen', membershipIds: [ann.membershipId] };
  await ann.ask('PUT', `/mailboxes/${secret}/access`, access);
  ticket('Hello again', { customerEmail: 'rosa@mail.example' });
  ticket('A question about payments', { customerEmail: 'eve@mail.example' });
  ticket('Payments, between us', { customerEmail: 'eve@mail.example', mailboxId: secret });
  expect(plan(await ask(ann, { ask: 'sort' }))).toEqual({
    'Hello again': 'Ben Ray',
    'A question about payments': 'Cleo Fox',
    'Payments, between us': 'Ann Lee',
  });

  // An engine that does not care.
  let told = 0;
  settings.ai.url = engine.address;
  // This engine gives every ticket it finds to Cleo, whoever can have it, so what comes out right
  // below was put right by the server.
  engine.teach('sibbo', ({ takers = [], rounds }: AgentEngineInput) => {
    // Relies on the order of the first round: the search, then the overview. In another order the
    // checks of the tool below would leave both lists empty.
    const [search, overview] = rounds[0]?.lookups ?? [];
    const people =
      overview?.tool === 'inbox.overview' && overview.result.ok ? overview.result.data.people : [];
    const tickets = search?.tool === 'tickets.search' && search.result.ok ? search.result.data.tickets : [];
    const assigneeId = people.find(({ firstName }) => firstName === 'Cleo')?.id;
    told = takers.length;
    const set = { assigneeId, priority: 'high' };
    return {
      kind: 'answer',
      proposals: [{ kind: 'ticket.update', payload: { ticketIds: tickets.map(({ id }) => id), set } }],
    };
  });
  const careless = await ask(ann, { ask: 'sort' });
  // Two groups cover the three tickets: the two in the open mailbox have the same people, the
  // third has its own.
  expect(told).toBe(2);
  // The one proposal was split. Cleo gets the two tickets that she can have, and the third keeps
  // only its new priority, so its card names nobody.
  expect(plan(careless)).toEqual({
    'Hello again': 'Cleo Fox',
    'A question about payments': 'Cleo Fox',
    'Payments, between us': undefined,
  });
});

test('a plan that is changed keeps what was left out of it, and a failed ask leaves it as it was', async () => {
  const { ann, ticket } = await team();
  ticket('Billing question');
  const other = ticket('Billing again');
  ticket('Boiler');
  const first = await ask(ann, { ask: 'sort' });
  // Tickets may share a card, so the one that holds `other` is looked for.
  const mine = first.actions.find(
    ({ card }) => card.kind === 'ticket.update' && card.tickets.some(({ id }) => id === other),
  );
  // Only this ticket leaves its card. The plan that is asked for next has to be told of it in
  // `leftOut`.
  await ann.ask('PATCH', `/sibbo/agent/actions/${mine?.id}`, { dropTicketIds: [other] });
  // `replaces` names the cards that the new plan takes the place of, `leftOut` the tickets that it
  // must not bring back unasked.
  const changing = (words: string, actions: SibboAction[], leftOut: string[]) => ({
    ask: 'sort',
    words,
    replaces: actions.map(({ id }) => id),
    leftOut,
  });
  // Read from the server and not from an answer, so it shows which cards really still wait.
  const standing = async () =>
    (await ann.ask<{ data: SibboAction[] }>('GET', '/sibbo/agent/actions?status=proposed')).body.data;
  const before = await standing();

  settings.ai.url = engine.address;
  // With this model name the question fails, which comes out as 502. The old cards may only go
  // once there is a new answer.
  settings.ai.model = 'wrong';
  const change = changing('billing to Ben', first.actions, [other]);
  expect((await ann.ask('POST', '/sibbo/agent/chat', change)).status).toBe(502);
  expect(await standing()).toEqual(before);

  settings.ai.url = '';
  const second = await ask(ann, change);
  // "Billing again" was left out and stays out, although the words speak of billing. Who gets the
  // boiler does not matter here.
  expect(plan(second)).toEqual({ 'Billing question': 'Ben Ray', Boiler: expect.any(String) });
  // None of the first cards waits any longer. The ids are sorted because the order of the two
  // lists is not what is tested.
  expect((await standing()).map(({ id }) => id).toSorted()).toEqual(
    second.actions.map(({ id }) => id).toSorted(),
  );
  // What nobody understands changes nothing.
  const third = await ask(ann, changing('Sing a song', second.actions, [other]));
  expect(plan(third)).toEqual(plan(second));
  // Whoever wants nothing but what they left out gets it back.
  const all = third.actions.map(({ id }) => id);
  // With these done, the ticket that was left out is the only one still to be given to somebody.
  await ann.ask('POST', '/sibbo/agent/actions/confirm', { ids: all });
  // `leftOut` names the ticket again, yet it comes back, since the words can mean no other.
  const fourth = await ask(ann, changing('Give the billing tickets to Ben', third.actions, [other]));
  expect(plan(fourth)).toEqual({ 'Billing again': 'Ben Ray' });
  expect(await ask(ann, { ask: 'sort' })).toMatchObject({ actions: [{ status: 'proposed' }] });
});

test('the sprint gives a waiting reply again while its ticket is as it was, and the engine is not asked', async () => {
  settings.ai.url = engine.address;
  settings.ai.model = 'right';
  const { ann, ticket } = await team();
  const mine = { assigneeId: ann.membershipId };
  // The urgent one is made last and must still come first in the sprint.
  const [first, urgent] = [
    ticket('The tap drips', mine),
    ticket('No water', { ...mine, priority: 'urgent' }),
  ];
  engine.teach('sibbo', () => {
    // The engine calls the ticket "t1" and not by its id. The server has to find the real one
    // before the card can be pressed.
    const payload = { ticketId: 't1', body: 'We come today.', then: 'done' };
    return { kind: 'answer', text: 'Today is free.', proposals: [{ kind: 'ticket.reply', payload }] };
  });
  const sprint = async () => (await ann.ask<InboxSprint>('GET', '/sibbo/agent/sprint')).body.tickets;
  expect(await sprint()).toMatchObject([{ id: urgent }, { id: first, customer: 'Helen Ashworth' }]);
  const question = { ask: 'reply', focus: { ticketId: urgent } };
  const { actions } = await ask(ann, question);
  const [action] = actions as [SibboAction];
  // The person rewrites the proposal, so what is given again below must be the changed card and
  // not the engine's words.
  await ann.ask('PATCH', `/sibbo/agent/actions/${action.id}`, { body: 'We come at 9.' });
  const again = await ask(ann, question);
  expect(again).toMatchObject({
    answer: { text: 'Today is free.' },
    actions: [{ id: action.id, card: { body: 'We come at 9.' } }],
  });
  // Asked twice, heard once: the second answer came from the waiting card, with its old text and
  // the new body.
  expect(engine.heard).toHaveLength(1);
  // A reply still fits while its ticket changed no later than Sibbo began to look. At the very
  // same time the new message would not count as a change, so the clock has to move first.
  moveClock(10);
  addTestMessage(urgent, { text: 'Hurry!' });
  const [anew] = (await ask(ann, question)).actions as [SibboAction];
  // The card is a new one, and the engine was asked a second time for it.
  expect([anew.id === action.id, engine.heard.length]).toEqual([false, 2]);
  // An answer that is on its way is not written once more.
  expect(await press(ann, anew)).toMatchObject({ status: 'done', minutesSaved: 5 });
  expect(await sprint()).toMatchObject([{ id: first }]);
  // These are no chats.
  const chats = await ann.ask<{ data: SavedChatLine[] }>('GET', '/sibbo/agent/chats');
  expect(chats.body.data).toEqual([]);
  // A question that names a chat is listed, even if it asks for a reply as the ones above did.
  const path = `/sibbo/agent/chat?chat=${crypto.randomUUID()}`;
  await ann.ask('POST', path, { ask: 'reply', focus: { ticketId: first } });
  const named = await ann.ask<{ data: SavedChatLine[] }>('GET', '/sibbo/agent/chats');
  expect(named.body.data).toMatchObject([
    { ask: 'reply', ticket: { id: first, customer: 'Helen Ashworth' } },
  ]);
});

test('what somebody dictates is a card, and more words take its place', async () => {
  const { ann, ticket } = await team();
  const ticketId = ticket('The tap drips');
  // `dictate` in the focus tells what the words shall become, a reply or an e-mail. `more` can
  // name the cards to replace.
  const dictate = (kind: string, words: string, more = {}) =>
    ask(ann, { ask: 'dictate', words, focus: { ticketId, dictate: kind }, ...more });
  const { actions } = await dictate('reply', 'we come on Monday');
  // The greeting, the capital and the full stop are added to the bare words.
  expect(actions).toMatchObject([{ card: { body: 'Hello Helen,\n\nWe come on Monday.' } }]);
  const replaces = actions.map(({ id }) => id);
  const more = await dictate('reply', 'we come on Monday at nine', { replaces });
  expect(more.actions).toMatchObject([{ card: { body: expect.stringContaining('at nine') } }]);
  const [old] = actions as [SibboAction];
  // The replaced card can still be read, but it is expired and no longer waits.
  expect((await ann.ask('GET', `/sibbo/agent/actions/${old.id}`)).body).toMatchObject({ status: 'expired' });
  expect((await dictate('email', 'the bill is on its way')).actions).toMatchObject([
    { card: { to: 'helen@mail.example', subject: 'The tap drips' } },
  ]);
});

test('the week counts what was done and not undone, in the team’s own days', async () => {
  const { organizationId, ann, ben, ticket } = await team();
  // Each call makes a ticket of its own, has a card written for it and confirms it, so three calls
  // leave three tickets for the sorting below.
  const done = async (kind: string, words: string, more = {}) => {
    const question = { ask: 'dictate', words, focus: { ticketId: ticket('The tap drips'), dictate: kind } };
    const [action] = (await ask(ann, { ...question, ...more })).actions as [SibboAction];
    return press(ann, action);
  };
  // One after the other, so that each name holds the card of its own ticket.
  const [kept, undone, stopped] = [
    await done('reply', 'a'),
    await done('reply', 'b'),
    await done('reply', 'c'),
  ];
  await press(ann, undone, 'undo');
  // A colleague takes it back on its ticket.
  if (stopped.card.kind !== 'ticket.reply') throw new Error('It is a reply.');
  const { ticket: about } = stopped.card;
  // Ben goes through the hold on the ticket and not through Sibbo's card. The receipt has to ask
  // how the e-mail stands to notice it.
  const { holds } = (await ben.ask<{ holds: { id: string }[] }>('GET', `/tickets/${about.id}`)).body;
  await ben.ask('POST', `/tickets/${about.id}/holds/${holds[0]?.id}/undo`);
  const sorted = (await ask(ann, { ask: 'sort' })).actions.map(({ id }) => id);
  await ann.ask('POST', '/sibbo/agent/actions/confirm', { ids: sorted });
  // Without a day, the path has no query and the receipt is that of the current week.
  const receipt = async (week = '') =>
    (await ann.ask<SibboReceipt>('GET', `/sibbo/agent/receipt${week && `?week=${week}`}`)).body;
  const { lines, worthMinor } = await receipt();
  // Of three replies one is left, at 5 minutes. The three sorted tickets count one minute each.
  // Nobody has said yet what an hour is worth, so the sum in money is null and not 0.
  expect([lines, worthMinor]).toEqual([
    [
      { line: 'replies', count: 1, minutes: 5 },
      { line: 'tickets', count: 3, minutes: 3 },
    ],
    null,
  ]);
  expect((await ann.ask('PUT', '/sibbo/agent/prefs', { hourlyRateMinor: 99 })).status).toBe(422);
  await ann.ask('PUT', '/sibbo/agent/prefs', { hourlyRateMinor: 7500 });
  // 5 and 3 are 8 minutes, and 8 * 7500 / 60 is 1000.
  expect(await receipt()).toMatchObject({ minutesSaved: 8, hourlyRateMinor: 7500, worthMinor: 1000 });

  // Late on Sunday there, it is Monday elsewhere.
  write(() => {
    // In winter Los Angeles is eight hours behind UTC, so 07:59 on Monday is 23:59 on Sunday
    // there, the last minute of the old week.
    update('organizations', { timezone: 'America/Los_Angeles' }, sql`id = ${organizationId}`);
    update('sibboActions', { doneAt: '2026-11-02T07:59:00.000Z' }, sql`id = ${kept.id}`);
  });
  // A Sunday belongs to the week that began on the Monday before it.
  expect((await receipt('2026-11-01')).lines).toMatchObject([{ line: 'replies', count: 1 }]);
  expect(await receipt('2026-11-02')).toMatchObject({
    week: { from: '2026-11-02', to: '2026-11-08' },
    lines: [],
  });
  // What was undone is still listed among the done, and only its status tells.
  const list = await ann.ask<{ data: SibboAction[] }>('GET', '/sibbo/agent/actions?status=done&limit=100');
  expect(list.body.data.map(({ status }) => status)).toContain('undone');
});

test('with a small model people only talk, and sums are still worked out', async () => {
  const { ann } = await team();
  // Switched on only to read the status, and off again at once, because all tests share these
  // settings.
  settings.ai.isSimple = true;
  expect((await ann.ask<SibboStatus>('GET', '/sibbo')).body).toMatchObject({ available: true, agent: false });
  settings.ai.isSimple = false;
  settings.ai.url = engine.address;
  settings.ai.model = 'right';
  // Three sums of different worth: one that the engine wrongly calls right, one without an answer,
  // and one whose working cannot be calculated.
  engine.teach('sibbo simple chat', () => ({
    text: 'Nearly.',
    numbers: [
      { said: '12 x 40 = 470', working: '12 * 40', told: 470, answer: '470', ok: true },
      { said: 'Three at 1.10 make 3.30', working: '3 * 1.1', told: '3.30' },
      { said: 'Quite a lot', working: 'a lot', answer: '7', ok: true },
    ],
  }));
  const question = { ask: 'numbers', words: '12 x 40 = 470', clientKey: 'one-question' };
  const simple = () => ann.ask<SimpleAnswer>('POST', '/sibbo/chat', question);
  const { body } = await simple();
  // 12 * 40 is 480 and not 470, so "ok" turns false. 3 * 1.1 is 3.3, which equals the 3.30 that
  // was told. The third is dropped, for an array has to match in length too.
  expect(body.answer.numbers).toMatchObject([
    { answer: '480', ok: false },
    { answer: '3.3', ok: true },
  ]);
  // Sent again with the same `clientKey`, so the first answer is given once more.
  expect((await simple()).body).toEqual(body);
  expect(engine.heard).toHaveLength(1);
  expect((await ann.ask('POST', '/sibbo/chat', { ask: 'chat', words: ' ' })).status).toBe(422);
});
