/*
 * Drives Sibbo through its HTTP routes, with an AI engine whose replies each test teaches and a
 * CRM in which each test places its own clients and invoices. Most checks go the same way: team
 * sets up the people and the link, chat or propose brings back cards and proposed actions, and
 * press confirms, dismisses or undoes one. Results are then read both from the responses and from
 * what stands in the CRM. The address of the engine is shared state, and with an empty one Sibbo
 * answers without the engine. A teaching has to be in place before the chat that relies on it.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { all, run, sql, update, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { outgoing } from '#server/core/outgoing.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { allowQimo } from '#server/domains/qimo/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import { makeCrm, openBadLine } from '#server/outside/halvo-crm/testing.ts';
import type {
  AnswerCard,
  SibboAction,
  SibboAnswer,
  SibboDay,
  SibboReceipt,
  SibboStatus,
} from '#shared/records/sibbo.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';

const server = openTestServer();
const engine = await startAiEngine();
afterAll(engine.stop);
// Without these, an e-mail that was confirmed would stay waiting, and the polls in the reminder
// test would run out.
beforeAll(() => {
  jobs.start?.();
  outgoing.start?.();
});
// Some tests empty the address to get answers without the engine, so it is set anew before each
// test; otherwise the next one would inherit that.
beforeEach(() => {
  settings.ai.url = engine.address;
  settings.ai.model = 'right';
});

/** Ann is an Owner in the CRM, Ben is one of its staff, and Cleo is not there. */
async function team() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann Lee', 'owner');
  const [ben, cleo] = [server.join(organizationId, 'Ben Ray'), server.join(organizationId, 'Cleo Fox')];
  await allowQimo(ann, ben, cleo);
  const crm = makeCrm();
  crm.employ(ann.userId, 'owner');
  crm.employ(ben.userId, 'staff');
  // Ann makes the link because she is the owner. It is checked at once, so that a failed link
  // shows here and not as a puzzling refusal later in a test.
  expect((await ann.ask('PUT', '/crm-link', crm.link())).status).toBe(200);
  const mailboxId = makeMailbox(organizationId);
  return { organizationId, ann, ben, cleo, crm, mailboxId };
}
type Person = Awaited<ReturnType<typeof team>>['ann'];

/**
 * What is in more is spread last, so it can replace the defaults: the reply test passes ask
 * 'reply' in place of 'chat'.
 */
const chat = async ({ ask }: Person, words: string, more = {}) => {
  const { status, body } = await ask<SibboAnswer>('POST', '/sibbo/agent/chat', {
    ask: 'chat',
    words,
    ...more,
  });
  expect(status).toBe(200);
  return body;
};
/**
 * Gives undefined when the answer has no card of that tool, so callers read on with question
 * marks.
 */
const cardOf = <Tool extends AnswerCard['tool']>({ cards }: SibboAnswer, tool: Tool) =>
  cards.find((card) => card.tool === tool)?.data as AnswerCard<Tool>['data'] | undefined;
const press = ({ ask }: Person, { id }: { id: string }, what = 'confirm') =>
  ask<SibboAction>('POST', `/sibbo/agent/actions/${id}/${what}`);
/** Under the names that the engine knows them by: it cannot name what it has not looked up. */
type Known = { clientId?: string; memoryId?: string; invoiceId?: string; ticketId?: string };

/**
 * Goes through every lookup so far, and a later one overwrites an earlier one. Refused lookups are
 * passed over and leave their id unset, while a search that succeeds with nothing in it gives an
 * empty id. Of a client's memories, the first open one counts.
 */
function knownTo({ rounds }: AgentEngineInput): Known {
  const known: Known = {};
  for (const lookup of rounds.flatMap(({ lookups }) => lookups)) {
    if (lookup.tool === 'crm.client' && lookup.result.ok) {
      const { client } = lookup.result.data;
      Object.assign(known, {
        clientId: client?.id,
        memoryId: client?.memories?.find(({ open }) => open)?.id,
      });
    }
    if (lookup.tool === 'crm.money' && lookup.result.ok) {
      known.invoiceId = lookup.result.data.invoices[0]?.id ?? '';
    }
    if (lookup.tool === 'tickets.search' && lookup.result.ok) {
      known.ticketId = lookup.result.data.tickets[0]?.id ?? '';
    }
  }
  return known;
}

/**
 * Answers only once two lookups or more have come back. A chat about a client starts with 1, asks
 * for both and then has 3; a chat about nothing starts with 0 and then has 2. Refused lookups
 * count too, so a person without access to money does not make it ask for ever.
 */
const proposing = (proposals: (known: Known) => object[]) =>
  engine.teach('sibbo', (record: AgentEngineInput) => {
    const isFirst = record.rounds.flatMap(({ lookups }) => lookups).length < 2;
    const lookups = [{ tool: 'crm.money' }, { tool: 'tickets.search' }];
    return isFirst
      ? { kind: 'lookup', lookups }
      : { kind: 'answer', text: 'Here it is.', proposals: proposals(knownTo(record)) };
  });
const about = (clientId: string) => ({ about: { kind: 'client', id: clientId } });

/**
 * Teaches the engine anew on each call, which replaces what the test taught it before. A proposal
 * that was turned down would show up in missing, so that is checked before the first action is
 * handed back.
 */
async function propose(ann: Person, clientId: string, proposal: (known: Known) => object) {
  proposing((known) => [proposal(known)]);
  const { actions, missing } = await chat(ann, 'Do it', about(clientId));
  expect(missing).toEqual([]);
  return actions[0] as SibboAction;
}

test('what clients owe is for those who may see money there, and all who are late count', async () => {
  // With no engine, the cards and the three proposed actions come from Sibbo's own rules.
  settings.ai.url = '';
  const { ann, ben, cleo, crm } = await team();
  // Two more than the 20 invoices that an answer has room for, so the list is cut while the sums
  // are not.
  for (let n = 1; n <= 22; n += 1) crm.addInvoice(crm.addClient(`Client ${n}`, `c${n}@mail.example`));
  const answer = await chat(ann, 'Who owes us?');
  const owed = cardOf(answer, 'crm.money');
  // Each invoice is 120,000 in minor units, or £1,200.00, so the total has to be 22 times that and
  // not 20 times.
  expect([owed?.overdueCount, owed?.invoices.length, owed?.overdueMinor]).toEqual([22, 20, 22 * 120_000]);
  // A reminder is one press.
  expect(answer.actions).toMatchObject([
    { card: { kind: 'email.new', invoice: { number: 'INV-7' }, body: expect.stringContaining('£1,200.00') } },
    {},
    {},
  ]);
  const abilities = async ({ ask }: Person) => (await ask<SibboStatus>('GET', '/sibbo')).body.abilities.money;
  expect([await abilities(ann), await abilities(ben), await abilities(cleo)]).toEqual([true, false, false]);
  const day = await ann.ask<SibboDay>('GET', '/sibbo/agent/day');
  expect(day.body.items).toMatchObject([{ kind: 'overdue', count: 22, currency: 'GBP' }]);
  expect((await ben.ask<SibboDay>('GET', '/sibbo/agent/day')).body.items).toEqual([]);

  // Also where an engine asks all the same.
  settings.ai.url = engine.address;
  const refusals: unknown[] = [];
  // The engine is called twice in each chat. On the first call there are no rounds and nothing is
  // gathered; on the second the result of its lookup is there. Two chats therefore leave two
  // refusals, Ben's first.
  engine.teach('sibbo', ({ rounds }: AgentEngineInput) => {
    refusals.push(...rounds.flatMap(({ lookups }) => lookups.map(({ result }) => result)));
    const lookups = [{ tool: 'crm.money', args: {} }];
    return rounds.length === 0 ? { kind: 'lookup', lookups } : { kind: 'answer', text: 'No.' };
  });
  await chat(ben, 'Who owes us?');
  await chat(cleo, 'Who owes us?');
  // Ben is in the CRM but may not see money, and Cleo is not in it at all, so they are refused for
  // different reasons.
  expect(refusals).toEqual([
    { ok: false, refusal: 'not_allowed' },
    { ok: false, refusal: 'not_member' },
  ]);
});

test('of two clients with one name, the button means the one on which it stands', async () => {
  settings.ai.url = '';
  const { ann, crm } = await team();
  crm.addClient('Clara Moreau', 'clara@one.example');
  const other = crm.addClient('Clara Moreau', 'clara@two.example');
  // Two exact matches are still not clear enough to open one of them, so the names come back with
  // e-mail addresses to tell them apart. They are sorted here because their order is not part of
  // the promise.
  const matches = cardOf(await chat(ann, 'Tell me about clara moreau'), 'crm.client')?.matches ?? [];
  expect(matches.map(({ name }) => name).toSorted()).toEqual([
    'Clara Moreau (clara@one.example)',
    'Clara Moreau (clara@two.example)',
  ]);
  // The words fit both clients, so only the id that is sent along can decide which one is meant.
  const chosen = await chat(ann, 'Erzähl mir von Clara Moreau', { about: { kind: 'client', id: other } });
  expect(cardOf(chosen, 'crm.client')?.client).toMatchObject({ id: other, openTickets: 0 });
  // A misspelt name still finds both, but marked as close.
  const guessed = cardOf(await chat(ann, 'Tell me about Clara Morau'), 'crm.client');
  expect(guessed?.matches).toMatchObject([{ match: 'close' }, { match: 'close' }]);
});

/** The CRM from now on is at the end of it. */
async function badLine(organizationId: string) {
  const line = await openBadLine();
  afterAll(line.close);
  write(() => update('crmLinks', { url: line.url }, sql`organizationId = ${organizationId}`));
  return line;
}

test('an answer that got lost bills nobody twice, and Undo takes back what nobody has changed', async () => {
  const { organizationId, ann, crm } = await team();
  const helen = crm.addClient('Helen', 'helen@mail.example');
  // Counts in the CRM itself, because what matters is how many drafts exist there, whatever the
  // action says of itself.
  const drafts = () =>
    all(sql`select 1 from standInCrm where company = ${crm.company} and kind = 'invoiceDraft'`).length;
  const line = await badLine(organizationId);
  // 1.5 times 9,999 is 14,998.5, which rounds to 14,999. The total is 3,000 higher, which is 20
  // percent of that, rounded.
  const lines = [{ description: 'Boiler service', quantity: 1.5, unitPriceMinor: 9999 }];
  const invoice = await propose(ann, helen, ({ clientId }) => ({
    kind: 'crm.invoice',
    payload: { clientId, lines },
  }));
  expect(invoice.card).toMatchObject({
    client: { name: 'Helen' },
    totals: { currency: 'GBP', subtotalMinor: 14_999, totalMinor: 17_999 },
    send: false,
  });
  // Taxes have changed there: nobody gets an invoice that its sender has not seen.
  const seen = JSON.stringify({ currency: 'GBP', subtotalMinor: 14_999, taxes: [], totalMinor: 14_999 });
  // Overwrites the totals that Ann was shown, so they no longer agree with those of the CRM. The
  // press has to be answered with 'renewed' and must not make a draft.
  write(() =>
    run(
      sql`update sibboActions set seen = json_set(seen, '$.totals', json(${seen})) where id = ${invoice.id}`,
    ),
  );
  expect(await press(ann, invoice)).toMatchObject({ status: 409, body: { error: { code: 'renewed' } } });
  expect(drafts()).toBe(0);
  // From here the CRM does the work but its answer never arrives: the press ends with 503, and yet
  // one draft exists.
  line.loseAnswers('/invoices');
  expect((await press(ann, invoice)).status).toBe(503);
  expect(drafts()).toBe(1);
  // Nobody knows here whether it was done, so it says so, and stays what it is.
  const unsure = await ann.ask<SibboAction>('GET', `/sibbo/agent/actions/${invoice.id}`);
  expect(unsure.body).toMatchObject({ status: 'proposed', mayBeDone: true });
  // Dismissing would claim that nothing happened, which nobody can know yet, so it is refused.
  expect((await press(ann, invoice, 'dismiss')).status).toBe(409);
  line.loseAnswers(false);
  passTime(61_000);
  // The same action is pressed again once the line is back. It ends as done with the draft that is
  // already there, so the count stays at 1.
  const done = (await press(ann, invoice)).body;
  expect(done).toMatchObject({ status: 'done', result: { number: 'INV-1', emailed: false } });
  expect(drafts()).toBe(1);
  expect((await press(ann, invoice, 'undo')).body).toMatchObject({ status: 'undone' });
  expect(drafts()).toBe(0);

  const task = await propose(ann, helen, ({ clientId }) => ({
    kind: 'crm.task',
    payload: { title: 'Order the pump', clientId },
  }));
  await press(ann, task);
  const [made] = all<{ id: string }>(
    sql`select id from standInCrm where company = ${crm.company} and kind = 'task'`,
  );
  // Somebody changes the task in the CRM after Sibbo made it. Undo would throw their work away, so
  // it is refused and the action stays done.
  write(() =>
    update('standInCrm', { content: JSON.stringify({ title: 'Order two pumps' }) }, sql`id = ${made?.id}`),
  );
  expect((await press(ann, task, 'undo')).status).toBe(409);
  expect((await ann.ask<SibboAction>('GET', `/sibbo/agent/actions/${task.id}`)).body.status).toBe('done');
});

test('nobody does more there than their role allows', async () => {
  const { ben, cleo, crm } = await team();
  const helen = crm.addClient('Helen', 'helen@mail.example');
  const lines = [{ description: 'Service', unitPriceMinor: 100 }];
  // Each proposal is judged on its own: Ben, who is staff, gets the note as an action, while the
  // invoice is only named among what is missing.
  proposing(({ clientId }) => [
    { kind: 'crm.note', payload: { clientId, body: 'Likes tea' } },
    { kind: 'crm.invoice', payload: { clientId, lines } },
  ]);
  const his = await chat(ben, 'Do it', about(helen));
  expect([his.actions.length, his.missing]).toEqual([1, ['not_allowed']]);
  expect((await press(ben, his.actions[0] as SibboAction)).body).toMatchObject({ status: 'done' });
  proposing(() => [{ kind: 'crm.client', payload: { name: 'Rosa', kind: 'person' } }]);
  expect(await chat(cleo, 'Do it')).toMatchObject({ actions: [], missing: ['not_member'] });
});

test('what Sibbo remembers about a client is kept in the CRM, for everybody there', async () => {
  const { ann, ben, crm, mailboxId } = await team();
  const helen = crm.addClient('Helen', 'helen@mail.example');
  const saved = await propose(ann, helen, ({ clientId }) => ({
    kind: 'memory.save',
    payload: { about: { kind: 'client', clientId }, memoryKind: 'issue', text: 'Wants her deposit back.' },
  }));
  expect(saved.card).toMatchObject({ about: { client: { name: 'Helen' } } });
  await press(ann, saved);
  // Reads as Ben what Ann saved. The engine is switched off for this one question, so that the
  // client card does not depend on what is taught at the moment, and is switched on again for the
  // steps that follow.
  const memories = async () => {
    settings.ai.url = '';
    const card = cardOf(await chat(ben, 'Who is it?', about(helen)), 'crm.client');
    settings.ai.url = engine.address;
    return card?.client?.memories?.map(({ text, open }) => [text, open]);
  };
  expect(await memories()).toEqual([['Wants her deposit back.', true]]);

  // Typed while her ticket is open, and noticed.
  const ticketId = makeTicket(ann.organizationId, { mailboxId, clientId: helen, clientName: 'Helen' });
  // Noticing is a separate question to the engine with a teaching of its own. It returns something
  // only when it is told that there is a client.
  engine.teach('sibbo notices', ({ client }: { client: boolean }) => ({
    noticed: client ? [{ about: 'client', text: 'Is at home on Mondays.' }] : [],
  }));
  engine.teach('sibbo', () => ({ kind: 'answer', text: 'Good.' }));
  const { noticed = [] } = await chat(ann, 'She is at home on Mondays', { typed: true, focus: { ticketId } });
  expect(noticed).toMatchObject([{ about: { client: { name: 'Helen' } }, text: 'Is at home on Mondays.' }]);
  expect(await memories()).toHaveLength(2);

  // The id comes from the first open memory on the client's card, so the card has to show the text
  // about the deposit and not the one that was noticed.
  const sorted = await propose(ben, helen, ({ clientId, memoryId }) => ({
    kind: 'memory.sorted',
    payload: { clientId, memoryId },
  }));
  expect(sorted.card).toMatchObject({ text: 'Wants her deposit back.' });
  await press(ben, sorted);
  // Nothing is open any more, although only one memory was sorted, so a noticed one does not count
  // as open.
  expect((await memories())?.every(([, open]) => !open)).toBe(true);
});

test('a reminder goes to the invoice’s own client, with the invoice, and the CRM counts it', async () => {
  const { ann, crm, mailboxId } = await team();
  const helen = crm.addClient('Helen', 'helen@mail.example');
  const invoiceId = crm.addInvoice(helen);
  const words = { subject: 'Invoice INV-7', body: 'It is still open.' };
  // Eve writes in her name.
  makeTicket(ann.organizationId, { mailboxId, customerEmail: 'eve@stranger.example' });
  // The ticket belongs to a stranger's address, and the invoice belongs to Helen. A reminder
  // addressed to the ticket's customer would show her invoice to somebody else, so no action may
  // come of it.
  proposing(({ ticketId, invoiceId: known }) => [
    {
      kind: 'email.new',
      payload: { ...words, to: { kind: 'ticket_customer', ticketId }, invoiceId: known },
    },
  ]);
  expect(await chat(ann, 'Remind her')).toMatchObject({ actions: [], missing: ['crm_refused'] });

  const reminder = await propose(ann, helen, ({ clientId, invoiceId: known }) => ({
    kind: 'email.new',
    payload: { ...words, to: { kind: 'crm_client', clientId }, invoiceId: known },
  }));
  expect(reminder.card).toMatchObject({ to: 'helen@mail.example', invoice: { number: 'INV-7' } });
  expect((await press(ann, reminder)).body).toMatchObject({ status: 'done', result: { email: 'waiting' } });
  const standing = () => ann.ask<SibboAction>('GET', `/sibbo/agent/actions/${reminder.id}`);
  // A confirmed e-mail waits for a while before it goes out. The clock is moved on, and the result
  // is polled because sending runs in the background.
  passTime(31_000);
  await expect.poll(async () => (await standing()).body.result?.email).not.toBe('waiting');
  passTime(60_000);
  // The CRM hears of the reminder in a later step than the sending, hence the second jump in time
  // and a poll of its own. Exactly one reminder may be counted.
  await expect.poll(() => crm.record('invoice', invoiceId)?.reminders ?? []).toHaveLength(1);
  const files = all(
    sql`select 1 from files where name = 'Invoice INV-7.pdf' and organizationId = ${ann.organizationId}`,
  );
  expect(files).toHaveLength(1);
  // A part payment is enough: 45,000 of the 120,000 are shown as paid after reminders.
  crm.pay(invoiceId, 45_000);
  const week = await ann.ask<SibboReceipt>('GET', '/sibbo/agent/receipt');
  expect(week.body).toMatchObject({ currency: 'GBP', paidAfterRemindersMinor: 45_000 });

  // She pays while the next one waits to be pressed.
  const late = await propose(ann, helen, ({ clientId, invoiceId: known }) => ({
    kind: 'email.new',
    payload: { ...words, to: { kind: 'crm_client', clientId }, invoiceId: known },
  }));
  // The proposal was right when it was made, so the invoice has to be looked at once more on the
  // press. It ends as failed, and no reminder goes out for a paid invoice.
  crm.pay(invoiceId);
  expect((await press(ann, late)).body).toMatchObject({ status: 'failed', failure: 'changed' });
});

test('a card of one of two clients with one name says which', async () => {
  const { ann, crm } = await team();
  crm.addClient('Clara Moreau', 'clara@one.example');
  const other = crm.addClient('Clara Moreau', 'clara@two.example');
  const lines = [{ description: 'Service', unitPriceMinor: 100 }];
  const invoice = await propose(ann, other, ({ clientId }) => ({
    kind: 'crm.invoice',
    payload: { clientId, lines },
  }));
  // The name on the card carries the e-mail address, because the name alone would fit both
  // clients.
  expect(invoice.card).toMatchObject({ client: { id: other, name: 'Clara Moreau (clara@two.example)' } });
  // By now the engine knows in which coins to count.
  engine.teach('sibbo', ({ currency }: AgentEngineInput) => ({ kind: 'answer', text: `In ${currency}.` }));
  expect((await chat(ann, 'What do we charge in?')).answer.text).toBe('In GBP.');
});

test('an answer to a customer is written without what the team notes of them, and for nobody else', async () => {
  const { ann, crm, mailboxId } = await team();
  const helen = crm.addClient('Helen', 'helen@mail.example');
  crm.addInvoice(helen);
  crm.addNote(helen, 'Never pays.');
  const found: unknown[] = [];
  // The first round is there before the engine has asked for anything and holds the ticket that
  // was read. From it the engine takes the client's id and asks for client and money; on the next
  // call it gathers both results and stops.
  engine.teach('sibbo', ({ rounds }: AgentEngineInput) => {
    if (rounds.length > 1) {
      found.push(...(rounds[1]?.lookups ?? []).map(({ result }) => result));
      return { kind: 'answer', text: 'So be it.' };
    }
    const [read] = rounds[0]?.lookups ?? [];
    const ticket = read?.tool === 'ticket.read' && read.result.ok ? read.result.data.ticket : undefined;
    const args = { clientId: ticket?.client?.id };
    return { kind: 'lookup', lookups: ['crm.client', 'crm.money'].map((tool) => ({ tool, args })) };
  });
  const ticket = { mailboxId, clientId: helen, clientName: 'Helen' };
  const answerTo = (email: string) => {
    const from = { from: { name: 'Helen', email } };
    const ticketId = makeTicket(ann.organizationId, { ...ticket, customerEmail: email }, from);
    return chat(ann, 'Say what is open', { ask: 'reply', focus: { ticketId } });
  };
  await answerTo('helen@mail.example');
  // Helen has a note, yet the list comes back empty: what is meant for the team does not reach the
  // engine while it writes to a customer. What she owes does reach it.
  expect(found).toMatchObject([
    { data: { client: { name: 'Helen', notes: [] } } },
    { data: { outstandingMinor: 120_000 } },
  ]);
  // The taught function keeps pushing to this same array, so it is emptied before the second
  // ticket.
  found.length = 0;
  await answerTo('eve@stranger.example');
  // This ticket is linked to Helen too, but was written from another address. The link alone is
  // not enough, and both lookups are refused.
  expect(found).toEqual([
    { ok: false, refusal: 'not_allowed' },
    { ok: false, refusal: 'not_allowed' },
  ]);
});
