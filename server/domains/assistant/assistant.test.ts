/*
 * Runs questions to Sibbo through the HTTP routes of a test server, against a small AI engine that
 * each test teaches what to answer. Most tests follow one path: team makes an organization, chat
 * asks and brings back cards, press confirms or undoes one, and the ticket is read again to see
 * what really happened. The server, the engine, the settings and the clock are shared by the whole
 * file. So beforeEach sets the engine right again, and tests that move the clock by days move it
 * back.
 */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { fromNow, moveClock, nowInMs } from '#server/core/clock.ts';
import { all, insert, run, sql, update, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import { allowQimo } from '#server/domains/qimo/public/testing.ts';
import { allWorked } from '#server/domains/qimo/public/work.ts';
import { putAiDraft } from '#server/domains/tickets/public/drafting.ts';
import { addTestMessage, makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type {
  NoticedMemory,
  OwnMemory,
  SavedChat,
  SavedChatLine,
  SibboAction,
  SibboAnswer,
  SibboDay,
} from '#shared/records/sibbo.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { DAY_MS, HOUR_MS } from '#shared/vocabulary/durations.ts';
import { beginForgetting } from './chats.ts';

/**
 * One server serves the whole file, and the tests keep apart because each call of team makes an
 * organization of its own.
 */
const server = openTestServer();
/**
 * The model called slow takes 300 ms to answer, which gives a test time to do something while
 * Sibbo thinks.
 */
const engine = await startAiEngine({ slowMs: 300 });
afterAll(engine.stop);

// Tests empty the address to do without an engine, or name the model slow or wrong. Without this
// reset, the next test would inherit that. The list of what was heard is emptied in place, as the
// engine goes on writing into the same array.
beforeEach(() => {
  settings.ai.url = engine.address;
  settings.ai.model = 'right';
  engine.heard.length = 0;
});

/**
 * Only Ann is given leave to use Sibbo here. A test in which Ben asks has to send his consent
 * first. The hold of 30 seconds is what gives a sent reply its time for Undo.
 */
async function team() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann Lee', 'owner');
  await allowQimo(ann);
  await ann.ask('PATCH', '/varno-settings', { replyHoldSeconds: 30 });
  const mailboxId = makeMailbox(organizationId);
  return {
    ann,
    ben: server.join(organizationId, 'Ben Ray'),
    cleo: server.join(organizationId, 'Cleo Fox'),
    // The second argument sets fields of the ticket, the third those of its first message.
    ticket: (subject: string, more = {}, message = {}) =>
      makeTicket(organizationId, { mailboxId, subject, ...more }, message),
  };
}
type Ann = Awaited<ReturnType<typeof team>>['ann'];

/**
 * The status has to be 200, so a test that expects a refusal calls ann.ask itself. What stands in
 * more comes last and may replace the ask.
 */
const chat = async (ann: Ann, words: string, more = {}, chatId?: string) => {
  const path = `/sibbo/agent/chat${chatId ? `?chat=${chatId}` : ''}`;
  const { status, body } = await ann.ask<SibboAnswer>('POST', path, { ask: 'chat', words, ...more });
  expect(status).toBe(200);
  return body;
};
/**
 * Gives the body without a look at the status: a card that could not be carried out is told by its
 * status and failure fields.
 */
const press = async (ann: Ann, { id }: { id: string }, what = 'confirm') =>
  (await ann.ask<SibboAction>('POST', `/sibbo/agent/actions/${id}/${what}`)).body;
const ticketOf = async (ann: Ann, id: string) => (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body;

/** The engine looks for all tickets first, and then proposes this. */
const proposing = (propose: (record: AgentEngineInput) => object[]) =>
  engine.teach('sibbo', (record: AgentEngineInput) =>
    record.rounds.length === 0 && !record.card
      ? {
          kind: 'lookup',
          lookups: [
            { tool: 'tickets.search', args: { view: 'all', words: null, clientId: null, limit: 50 } },
            { tool: 'inbox.overview', args: {} },
          ],
        }
      : { kind: 'answer', text: 'Here it is.', proposals: propose(record) },
  );

/**
 * Reads the first round in the order in which proposing asked for it, search and then overview.
 * The ids are as the record shows them to the engine, and proposals have to give them back in that
 * form. Without rounds, as when a card is rewritten, both lists are empty.
 */
const seen = ({ rounds }: AgentEngineInput) => {
  const [search, overview] = rounds[0]?.lookups ?? [];
  const tickets = search?.tool === 'tickets.search' && search.result.ok ? search.result.data.tickets : [];
  const people = overview?.tool === 'inbox.overview' && overview.result.ok ? overview.result.data.people : [];
  return {
    about: (word: string) => tickets.filter(({ subject }) => subject.includes(word)).map(({ id }) => id),
    person: (name: string) => people.find(({ firstName }) => firstName === name)?.id,
  };
};

test('many tickets are given out at one press, apart from what changed meanwhile, and taken back', async () => {
  const { ann, ben, cleo, ticket } = await team();
  // The search brings the newest first, which is why the cards below begin with Boiler 3 and
  // Invoice 2.
  const boilers = [1, 2, 3].map((n) => ticket(`Boiler ${n}`));
  const invoices = [1, 2].map((n) => ticket(`Invoice ${n}`));
  proposing((record) => {
    const { about, person } = seen(record);
    const give = (ids: string[], set: object) => ({
      kind: 'ticket.update',
      payload: { ticketIds: ids, set },
    });
    return [
      give(about('Boiler'), { assigneeId: person('Ben') }),
      // One of them twice: it still stands on one card.
      give([...about('Invoice'), ...about('Boiler 1')], { assigneeId: person('Cleo') }),
    ];
  });
  const { actions } = await chat(ann, 'Give the boiler tickets to Ben and the invoices to Cleo');
  // Both cards of one answer share a batch.
  expect(actions.map(({ batchId }) => batchId)).toEqual([actions[0]?.batchId, actions[0]?.batchId]);
  expect(actions).toMatchObject([
    { status: 'proposed', card: { kind: 'ticket.update', set: { assignee: { name: 'Ben Ray' } } } },
    { card: { tickets: [{ subject: 'Invoice 2' }, { subject: 'Invoice 1' }] } },
  ]);
  // A proposal alone changes nothing on the ticket.
  expect((await ticketOf(ann, boilers[0] ?? '')).assignee).toBeNull();

  const [first, second] = actions as [SibboAction, SibboAction];
  // Boiler 1 is taken off the card by hand, which leaves Boiler 3 and Boiler 2.
  const dropTicketIds = [boilers[0]];
  const left = await ann.ask<SibboAction>('PATCH', `/sibbo/agent/actions/${first.id}`, { dropTicketIds });
  expect(left.body.card).toMatchObject({ tickets: [{ subject: 'Boiler 3' }, { subject: 'Boiler 2' }] });
  // A second passes, so that the change to Boiler 2 is clearly later than the card.
  moveClock(1000);
  await ann.ask('PATCH', `/tickets/${boilers[1]}`, { priority: 'high' });
  const confirm = () =>
    ann.ask<{ data: SibboAction[] }>('POST', '/sibbo/agent/actions/confirm', { ids: [first.id, second.id] });
  // Of three boilers one was dropped and one was changed since, so one is given to Ben. The
  // skipped one comes with its reason and does not hold up the rest, nor the card of the invoices.
  const { data } = (await confirm()).body;
  expect(data).toMatchObject([
    {
      status: 'done',
      result: {
        changed: 1,
        tickets: [{ subject: 'Boiler 3' }],
        skipped: [{ id: boilers[1], reason: 'Somebody has changed it since.' }],
      },
    },
    { status: 'done', result: { changed: 2, skipped: [] } },
  ]);
  // The answer was lost, and the page asks again.
  expect((await confirm()).body.data).toEqual(data);
  expect((await ticketOf(ann, boilers[2] ?? '')).assignee).toMatchObject({ membershipId: ben.membershipId });

  moveClock(1000);
  // Cleo closes Invoice 1 after it was given to her. Undo then leaves that ticket as it is, with
  // her, and takes Invoice 2 back to nobody.
  await cleo.ask('PATCH', `/tickets/${invoices[0]}`, { status: 'done' });
  expect(await press(ann, first, 'undo')).toMatchObject({ status: 'undone', result: { leftAlone: [] } });
  expect(await press(ann, second, 'undo')).toMatchObject({
    status: 'undone',
    result: { leftAlone: [{ id: invoices[0] }] },
  });
  expect((await ticketOf(ann, invoices[0] ?? '')).assignee).toMatchObject({ name: 'Cleo Fox' });
  expect((await ticketOf(ann, invoices[1] ?? '')).assignee).toBeNull();
});

/**
 * Answers the ticket that is open, or else the first whose subject has the word tap.
 */
const replying = (body: string) =>
  proposing((record) => {
    const ticketId = record.focus.ticketId ?? seen(record).about('tap')[0];
    return [{ kind: 'ticket.reply', payload: { ticketId, body, then: 'done' } }];
  });

test('a reply goes to the address on its card, once, and comes back with Undo', async () => {
  const stop = jobs.start?.();
  const { ann, ben, ticket } = await team();
  // The message asks for its answers at another address than its sender's, and the card has to
  // show that one.
  const id = ticket('The tap drips', {}, { replyTo: 'office@mail.example' });
  replying('We come on Monday.');
  const answer = await chat(ann, 'Tell her Monday', { focus: { ticketId: id } });
  const [action] = answer.actions as [SibboAction];
  expect(action.card).toMatchObject({ to: 'office@mail.example', then: 'done', isDraft: false });
  // The person may change the words on the card before pressing, and these are what is sent.
  const changed = await ann.ask<SibboAction>('PATCH', `/sibbo/agent/actions/${action.id}`, {
    body: 'We come on Monday at 9.',
  });
  expect(changed.body.card).toMatchObject({ body: 'We come on Monday at 9.' });
  const sent = await press(ann, action);
  expect(sent).toMatchObject({ status: 'done', result: { email: 'waiting' } });
  // The hold is 30 seconds, and two of them are left as slack for the time between the two
  // moments.
  expect(Date.parse(sent.undoUntil ?? '') - Date.parse(sent.doneAt ?? '')).toBeGreaterThan(28_000);
  // A second press gives back the same result, and the ticket below still holds one email.
  expect(await press(ann, action)).toEqual(sent);
  expect((await ticketOf(ann, id)).holds).toMatchObject([{ text: 'We come on Monday at 9.' }]);
  const undone = await press(ann, action, 'undo');
  // These words came from the engine and not from a draft on the ticket, so Undo leaves no draft
  // behind.
  expect(undone).toMatchObject({ status: 'undone', result: { email: 'taken_back', keptAsDraft: false } });
  expect((await ticketOf(ann, id)).holds).toEqual([]);

  // The next one: a colleague takes it back.
  const [second] = (await chat(ann, 'Tell her Monday', { focus: { ticketId: id } })).actions as [SibboAction];
  await press(ann, second);
  const { holds } = await ticketOf(ann, id);
  await ann.ask('POST', `/tickets/${id}/holds/${holds[0]?.id}/undo`);
  // The email was taken back on the ticket and not by the card, and the card read afterwards still
  // tells the truth about it.
  const standing = await ann.ask<SibboAction>('GET', `/sibbo/agent/actions/${second.id}`);
  expect(standing.body.result?.email).toBe('taken_back');

  // A colleague answers while the card waits.
  const [late] = (await chat(ann, 'Tell her Monday', { focus: { ticketId: id } })).actions as [SibboAction];
  await ben.ask('POST', `/tickets/${id}/messages`, { kind: 'reply', text: 'On Tuesday.' });
  // The card was made before Ben answered, so pressing it would send a second answer that does not
  // know of the first.
  expect(await press(ann, late)).toMatchObject({ status: 'failed', failure: 'changed' });
  const [waits] = (await ticketOf(ann, id)).holds;
  // Ben's own reply is still held. It is taken back, so that the next part begins with nothing
  // waiting on the ticket.
  await ben.ask('POST', `/tickets/${id}/holds/${waits?.id}/undo`);

  // The third: the customer writes from another address before it is pressed.
  const [third] = (await chat(ann, 'Tell her Monday', { focus: { ticketId: id } })).actions as [SibboAction];
  addTestMessage(id, { from: { name: 'Eve', email: 'eve@stranger.example' }, text: 'Hi' });
  // Other words are for the same person.
  const other = await ann.ask<SibboAction>('PATCH', `/sibbo/agent/actions/${third.id}`, { body: 'At 10.' });
  expect(other.body.card).toMatchObject({ body: 'At 10.', to: 'office@mail.example' });
  // New words did not make the card new: the message that came after it still stops the press.
  expect(await press(ann, third)).toMatchObject({ status: 'failed', failure: 'changed' });
  stop?.();
});

test('what came while Sibbo was thinking, nobody has read', async () => {
  const { ann, ticket } = await team();
  const id = ticket('The tap drips');
  // The lesson runs while the server waits for the engine, so the colleague's message falls
  // between since and the answer. The clock moves by 10 ms to give it a later time.
  engine.teach('sibbo', () => {
    moveClock(10);
    addTestMessage(id, { kind: 'out', text: 'A colleague: on Tuesday.' });
    const payload = { ticketId: 't1', body: 'On Monday.', then: 'done' };
    return { kind: 'answer', proposals: [{ kind: 'ticket.reply', payload }] };
  });
  const [action] = (await chat(ann, 'Tell her Monday', { focus: { ticketId: id } })).actions as [SibboAction];
  // The card was stored after that message, and yet it fails, because it counts from the moment
  // the question was asked.
  expect(await press(ann, action)).toMatchObject({ status: 'failed', failure: 'changed' });
});

test('Halvo Qimo’s draft makes way for another answer, and is there again after Undo', async () => {
  const { ann, ticket } = await team();
  const id = ticket('The tap drips');
  const draft = {
    noReply: false,
    confident: true,
    clientRecords: false,
    savedReply: null,
    checks: ['When?'],
  };
  // The draft is put there directly, as if it had been written earlier, with a check that has to
  // survive the Undo too.
  write(() => putAiDraft(id, { ...draft, text: 'We will see.', seenRow: null }, {}));
  replying('We come on Monday.');
  const focus = { ticketId: id };
  const [action] = (await chat(ann, 'Say Monday', { ask: 'reply', focus })).actions as [SibboAction];
  expect(await press(ann, action)).toMatchObject({ status: 'done' });
  // While the reply is held, the ticket has no draft beside it.
  expect((await ticketOf(ann, id)).draft).toBeNull();
  // One answer is enough.
  const again = await chat(ann, '', { ask: 'reply', focus });
  expect([again.answer.text, again.actions]).toEqual([expect.stringContaining('waits to be sent'), []]);
  // What comes back is the earlier draft and not the reply that was taken back, so keptAsDraft is
  // false.
  expect(await press(ann, action, 'undo')).toMatchObject({ result: { keptAsDraft: false } });
  expect((await ticketOf(ann, id)).draft).toMatchObject({ text: 'We will see.', checks: ['When?'] });
});

test('what cannot be done whole is not done at all', async () => {
  const { ann, ticket } = await team();
  const [first, second] = [ticket('Boiler 1'), ticket('Boiler 2')];
  const categoryId = crypto.randomUUID();
  const { organizationId } = ann;
  write(() =>
    insert('categories', { id: categoryId, organizationId, name: 'Heating', color: 'red', position: 0 }),
  );
  // One card changes two things, the priority and the category. The category is the one that will
  // be gone by the time of the press.
  proposing((record) => {
    const ticketIds = seen(record).about('Boiler');
    const overview = record.rounds[0]?.lookups[1];
    const known =
      overview?.tool === 'inbox.overview' && overview.result.ok ? overview.result.data : undefined;
    const set = { priority: 'high', categoryId: known?.categories[0]?.id };
    return [{ kind: 'ticket.update', payload: { ticketIds, set } }];
  });
  // Both cards are made while the category still exists: one to be confirmed after it is deleted,
  // the other to run out of tickets.
  const [lost] = (await chat(ann, 'File the boilers')).actions as [SibboAction];
  const [late] = (await chat(ann, 'File the boilers')).actions as [SibboAction];
  write(() => run(sql`delete from categories where id = ${categoryId}`));
  const confirmed = await ann.ask('POST', '/sibbo/agent/actions/confirm', { ids: [lost.id] });
  expect(confirmed.body).toMatchObject({ data: [{ status: 'failed', failure: 'gone' }] });
  // The priority alone could have been set, but both tickets keep normal: nothing of the card is
  // carried out.
  const priorities = [await ticketOf(ann, first), await ticketOf(ann, second)].map(
    ({ priority }) => priority,
  );
  expect(priorities).toEqual(['normal', 'normal']);

  // One ticket is deleted and the other left out: then nothing is left, however often the page asks.
  await ann.ask('DELETE', `/tickets/${second}`);
  // With Boiler 2 deleted and Boiler 1 dropped, the card has no ticket left and expires. The same
  // request again finds it expired and is no error.
  const leaveOut = () => ann.ask('PATCH', `/sibbo/agent/actions/${late.id}`, { dropTicketIds: [first] });
  expect((await leaveOut()).body).toMatchObject({ status: 'expired' });
  expect((await leaveOut()).body).toMatchObject({ status: 'expired' });
});

test('the draft that waits on a ticket is proposed at once, and is sent as that draft', async () => {
  const { ann, ben, ticket } = await team();
  const id = ticket('The tap drips');
  await ben.ask('PUT', `/tickets/${id}/draft`, { text: 'We come on Tuesday.', seen: null });
  // No words and no chat, so askSibbo goes by waitingReply.
  const reply = (words = '') =>
    ann.ask<SibboAnswer>('POST', '/sibbo/agent/chat', { ask: 'reply', words, focus: { ticketId: id } });
  const [action] = (await reply()).body.actions as [SibboAction];
  expect(action.card).toMatchObject({ body: 'We come on Tuesday.', isDraft: true });
  // The draft was there already, so the engine was not asked at all.
  expect(engine.heard).toEqual([]);
  await ann.ask('PATCH', `/sibbo/agent/actions/${action.id}`, { body: 'We come on Wednesday.' });
  expect(await press(ann, action)).toMatchObject({ status: 'done' });
  // Pressing with other words writes them into the draft on the ticket too, so ticket and email
  // say the same.
  expect((await ticketOf(ann, id)).draft).toMatchObject({ text: 'We come on Wednesday.' });
  // Unlike a reply that the engine wrote, this one began as a draft, and Undo gives it back as
  // one, with the changed words.
  expect(await press(ann, action, 'undo')).toMatchObject({ result: { keptAsDraft: true } });
  const { draft, holds } = await ticketOf(ann, id);
  expect([draft?.text, holds]).toEqual(['We come on Wednesday.', []]);

  // Other words for it are the same draft.
  const [draftCard] = (await reply()).body.actions as [SibboAction];
  // The record carries the card, so proposing skips its look-ups. The payload is copied, which
  // keeps the ticket, and just the body is new.
  proposing(({ card }) => [{ kind: 'ticket.reply', payload: { ...card?.payload, body: 'Wednesday.' } }]);
  const [anew] = (await chat(ann, 'Make it shorter', { insteadOf: draftCard.id })).actions as [SibboAction];
  expect(anew.card).toMatchObject({ body: 'Wednesday.', isDraft: true });

  // A colleague has changed it since.
  const [again] = (await reply()).body.actions as [SibboAction];
  // Ben's change has to be later than the card, or it could not be told from the draft that the
  // card shows.
  moveClock(10);
  await ben.ask('PUT', `/tickets/${id}/draft`, { text: 'We come on Friday.' });
  expect(await press(ann, again)).toMatchObject({ status: 'failed', failure: 'changed' });
  // The failed press has not written over what Ben put there.
  expect((await ticketOf(ann, id)).draft?.text).toBe('We come on Friday.');
});

test('where nobody waits for an answer, Sibbo says so', async () => {
  const { ann, ticket } = await team();
  const focus = { ticketId: ticket('Paint the office', { internal: true }) };
  // There is no customer to write to, so the answer is a sentence with the ticket as its source,
  // and no card.
  const { answer, sources, actions } = await chat(ann, '', { ask: 'reply', focus });
  expect([answer.text, actions]).toEqual(['An internal ticket has no customer to answer.', []]);
  expect(sources).toMatchObject([{ label: '#1 Paint the office', url: `/app/tickets/${focus.ticketId}` }]);
});

test('what answers one customer is looked up among their own', async () => {
  const { ann, ticket } = await team();
  // The ticket belongs to a client, so there is somebody to whom the look-ups can be bound.
  const id = ticket('The tap drips', {
    clientId: 'c0000000-0000-4000-8000-000000000001',
    clientName: 'Helen',
  });
  const other = ticket('Somebody else’s');
  const refusals: unknown[] = [];
  // Asks for three things that reach past this customer: a search among all tickets, the person's
  // day, and somebody else's ticket. Once there are two rounds, it notes the history that it was
  // given and the results of the second.
  engine.teach('sibbo', ({ rounds, history }: AgentEngineInput) => {
    if (rounds.length > 1) {
      refusals.push(history, ...(rounds[1]?.lookups ?? []).map(({ result }) => result));
      return { kind: 'answer', text: 'There is nothing to say.' };
    }
    const search = (clientId: string | null) => ({
      tool: 'tickets.search',
      args: { view: 'all', words: null, clientId, limit: 5 },
    });
    return {
      kind: 'lookup',
      lookups: [
        search(null),
        { tool: 'my_day', args: {} },
        { tool: 'ticket.read', args: { ticketId: other } },
      ],
    };
  });
  // A line about another customer, which must not come near this answer.
  const history = [{ from: 'sibbo', text: 'Rosa owes 300.' }];
  await chat(ann, 'Say how much is open', { ask: 'reply', focus: { ticketId: id }, history });
  const no = { ok: false, refusal: 'not_allowed' };
  // The history arrives empty, and each of the three look-ups is refused. The refusal is a result
  // which the engine can read, so the talk goes on to an answer.
  expect(refusals).toEqual([[], no, no, no]);
});

test('other words take the place of the card, as the person left it', async () => {
  const { ann, ticket } = await team();
  const id = ticket('The tap drips');
  replying('We come on Monday. Please be there.');
  const [long] = (await chat(ann, 'Tell her Monday', { focus: { ticketId: id } })).actions as [SibboAction];
  await ann.ask('PATCH', `/sibbo/agent/actions/${long.id}`, { body: 'We come at noon. Please be there.' });
  // Cuts the card's own words to their first sentence. That noon comes out, and not Monday, shows
  // that the engine was given the text as the person had changed it.
  proposing(({ card }) => {
    const payload = card?.kind === 'ticket.reply' ? card.payload : { body: '' };
    return [{ kind: 'ticket.reply', payload: { ...payload, body: payload.body.split('.')[0] } }];
  });
  const shorter = await chat(ann, 'Make it shorter', { insteadOf: long.id });
  expect(shorter.actions).toMatchObject([{ card: { body: 'We come at noon', to: 'helen@mail.example' } }]);
  // The card that was replaced cannot be pressed any more, so there are not two answers to choose
  // between.
  expect(await press(ann, long)).toMatchObject({ status: 'expired' });
  expect((await ticketOf(ann, id)).holds).toEqual([]);

  // What the person writes meanwhile is not lost to it.
  const [card] = shorter.actions as [SibboAction];
  settings.ai.model = 'slow';
  const asked = chat(ann, 'Make it shorter', { insteadOf: card.id });
  // Waits until the engine has the old words in hand. Changed any earlier, the new ones would have
  // gone into the record.
  await expect.poll(() => engine.heard.at(-1)?.model).toBe('slow');
  await ann.ask('PATCH', `/sibbo/agent/actions/${card.id}`, { body: 'My own words.' });
  // The person's words win: the engine's version gets no card, and missing tells why.
  expect(await asked).toMatchObject({ actions: [], missing: ['changed'] });
  const own = await ann.ask<SibboAction>('GET', `/sibbo/agent/actions/${card.id}`);
  expect(own.body).toMatchObject({ status: 'proposed', card: { body: 'My own words.' } });
});

test('an answer waits in its chat when nobody does, and a lost one is given again', async () => {
  const { ann, ben, ticket } = await team();
  ticket('The tap drips');
  replying('We come on Monday.');
  settings.ai.model = 'slow';
  // The page picks the id of the chat itself, so it can find the chat again even if the first
  // answer gets lost.
  const chatId = crypto.randomUUID();
  const body = { ask: 'chat', words: 'Answer the tap', clientKey: 'one-question' };
  const path = `/sibbo/agent/chat?chat=${chatId}`;
  const asked = ann.ask<SibboAnswer>('POST', path, body);
  // The slow engine is still at work, and the chat is already listed with its first words.
  await expect
    .poll(async () => (await ann.ask<{ data: SavedChatLine[] }>('GET', '/sibbo/agent/chats')).body.data)
    .toMatchObject([{ id: chatId, first: 'Answer the tap', answering: true }]);
  // Waits for the work itself and not for the request, as somebody would who has closed the page
  // and comes back later.
  await allWorked();
  const chatOf = async () => (await ann.ask<SavedChat>('GET', `/sibbo/agent/chats/${chatId}`)).body;
  expect(await chatOf()).toMatchObject({
    answering: false,
    turns: [
      { from: 'person', text: 'Answer the tap' },
      { from: 'sibbo', actions: [{ status: 'proposed' }] },
    ],
  });
  const answer = (await asked).body;
  const heard = engine.heard.length;
  // The same clientKey brings the same answer, and the count of what the engine heard has not
  // moved.
  expect((await ann.ask<SibboAnswer>('POST', path, body)).body).toEqual(answer);
  expect(engine.heard).toHaveLength(heard);
  // Also where the page has named no chat.
  const nameless = () =>
    ann.ask<SibboAnswer>('POST', '/sibbo/agent/chat', { ...body, clientKey: 'another-one' });
  // Twice with one key, and each time one card: the second request has found the first turn again.
  expect((await nameless()).body.actions).toHaveLength(1);
  expect((await nameless()).body.actions).toHaveLength(1);
  // Nobody else goes on with it, also under its own id.
  await ben.ask('PUT', '/ketto-ai/consent', { agree: true });
  expect((await ben.ask('POST', path, { ask: 'chat', words: 'Hello' })).status).toBe(404);

  settings.ai.model = 'wrong';
  expect((await ann.ask('POST', path, { ask: 'chat', words: 'And now?' })).status).toBe(502);
  // The question stays in the chat and is marked as failed, so that it can be asked again.
  expect((await chatOf()).turns.at(-1)).toMatchObject({ text: 'And now?', failed: true });
  settings.ai.model = 'right';
  await chat(ann, 'And now?', {}, chatId);
  // Two questions and two answers. The failed question was taken up by the one with the same words
  // and does not stand there a second time.
  expect((await chatOf()).turns).toHaveLength(4);
  await ann.ask('DELETE', '/sibbo/agent/chats');
  expect((await ann.ask('GET', `/sibbo/agent/chats/${chatId}`)).status).toBe(404);
});

test('chats are forgotten after 90 days without a word', async () => {
  const stop = jobs.start?.();
  // Forgetting is a job, so the jobs have to run and this one has to be begun before time passes.
  beginForgetting();
  settings.ai.url = '';
  const { ann } = await team();
  await chat(ann, 'What’s waiting on me?', {}, crypto.randomUUID());
  const left = async () =>
    (await ann.ask<{ data: SavedChatLine[] }>('GET', '/sibbo/agent/chats')).body.data.length;
  // One day short of the 90, the chat is still there. Two more days make 91, and it goes.
  passTime(89 * DAY_MS);
  expect(await left()).toBe(1);
  passTime(2 * DAY_MS);
  // The job runs in its own time, so the count is polled.
  await expect.poll(left).toBe(0);
  // Gives back the 89 and 2 days, as the clock is shared with the tests that follow.
  moveClock(-91 * DAY_MS);
  stop?.();
});

test('in the morning, whoever wrote last evening has waited for a day', async () => {
  const { ann, ticket } = await team();
  // Hour 32 of today is 08:00 UTC tomorrow. Begun at 10:00, the test goes 22 hours ahead.
  const morning = new Date(nowInMs()).setUTCHours(24 + 8, 0, 0, 0);
  const ahead = morning - nowInMs();
  passTime(ahead);
  // Fifteen hours before 08:00 is 17:00 the evening before.
  const at = fromNow(-15 * HOUR_MS);
  ticket('No hot water', { assigneeId: ann.membershipId }, { at });
  const { items } = (await ann.ask<SibboDay>('GET', '/sibbo/agent/day')).body;
  // Fifteen hours are less than a full day, and still count as one: the days are counted by date
  // and not by 24 hours.
  expect(items).toMatchObject([{ kind: 'reply', ticket: { waitingDays: 1 } }]);
  moveClock(-ahead);
});

test('after four rounds of looking up there is an answer, also where one breaks off', async () => {
  const { ann } = await team();
  let asked = 0;
  // Five times it asks for more, and the sixth time it answers. In each round my_day works and
  // crm.money is refused, as no CRM is connected.
  engine.teach('sibbo', ({ rounds }: AgentEngineInput) => {
    asked += 1;
    // It would go on for ever.
    if (asked < 6)
      return {
        kind: 'lookup',
        lookups: [
          { tool: 'my_day', args: {} },
          { tool: 'crm.money', args: { clientId: null } },
        ],
      };
    const refused = rounds.flatMap(({ lookups }) => lookups).filter(({ result }) => !result.ok);
    return { kind: 'answer', text: `${rounds.length} rounds, ${refused.length} without an answer` };
  });
  // The first four calls fill four rounds, with one refusal in each. The fifth wants yet another
  // and gets no round for it, so the sixth call has to answer: 4 rounds, 4 refusals, 6 calls.
  expect((await chat(ann, 'What is new?')).answer.text).toBe('4 rounds, 4 without an answer');
  expect(asked).toBe(6);
});

test('only what the person typed is remembered', async () => {
  const { ann } = await team();
  engine.teach('sibbo', () => ({ kind: 'answer', text: 'Good.' }));
  // Noticing is a task of its own with its own lesson. It offers two things, and the one that is
  // an email address is not kept.
  engine.teach('sibbo notices', () => ({
    noticed: [{ text: 'Never works on Fridays.' }, { text: 'a@b.example' }],
  }));
  const memories = async () =>
    (await ann.ask<{ data: OwnMemory[] }>('GET', '/sibbo/agent/memories')).body.data;
  // Without typed the words may have come from a button, so nothing is noticed.
  await chat(ann, 'I never work on Fridays');
  expect(await memories()).toEqual([]);
  const { noticed } = await chat(ann, 'I never work on Fridays', { typed: true });
  // Said a second time, it is still one memory.
  await chat(ann, 'I never work on Fridays', { typed: true });
  expect(await memories()).toMatchObject([{ text: 'Never works on Fridays.' }]);
  const [memory] = noticed as [NoticedMemory];
  await ann.ask('DELETE', `/sibbo/agent/memories/${memory.id}`);
  expect(await memories()).toEqual([]);
  const { about, memoryKind, text } = memory;
  // Undo of the deletion sends the memory's content and not its id, as the row is gone.
  await ann.ask('POST', '/sibbo/agent/noticed/restore', { about, memoryKind, text });
  expect(await memories()).toMatchObject([{ text: 'Never works on Fridays.' }]);
  // What was known before is not forgotten by Undo.
  proposing(() => [{ kind: 'memory.save', payload: { about, memoryKind, text } }]);
  const [known] = (await chat(ann, 'Remember that')).actions as [SibboAction];
  // The memory was there before the card, so the press succeeds with nothing to take back: an Undo
  // would delete what the person already had.
  expect(await press(ann, known)).toMatchObject({ status: 'done', undoUntil: null });
});

test('its own buttons are answered without an engine, from what is true', async () => {
  settings.ai.url = '';
  const { ann, ticket } = await team();
  // One ticket with Ann and one with nobody, which is how the inbox is summed up below: 2, of them
  // 1 and 1.
  const id = ticket('The tap drips', { assigneeId: ann.membershipId });
  ticket('A new one');
  // The questions go one after the other, each in a chat of its own, as no chat is named.
  const texts = async (...questions: [string, object?][]) => {
    const answers = [];
    for (const [words, more] of questions) answers.push(await chat(ann, words, more));
    return answers;
  };
  const [waiting, inbox, numbers, reply] = await texts(
    ['What’s waiting on me?'],
    ['Sum up my inbox'],
    ['12 x 40 = 470, 3 jobs at $450 plus 5% GST', { ask: 'numbers' }],
    ['', { ask: 'reply', focus: { ticketId: id } }],
  );
  // Counted from the tickets, so this is no sample although no engine was there.
  expect(waiting).toMatchObject({
    answer: { text: '1 ticket needs a reply from you.', sample: false },
    cards: [{ tool: 'tickets.search', search: { view: 'mine' } }],
  });
  expect(inbox?.answer.text).toMatch(/^2 tickets need a reply: 1 with you, 1 with nobody\./);
  // 12 x 40 is 480, so the claimed 470 is marked wrong. 3 x 450 is 1,350, and 5% of that is 67.50,
  // which makes 1,417.50.
  expect(numbers?.answer.numbers).toMatchObject([
    { answer: '480', ok: false },
    { answer: '$1,417.50', ok: true },
  ]);
  // The words of a reply cannot be counted up, so this one is marked as a sample.
  expect(reply).toMatchObject({
    answer: { sample: true },
    actions: [{ card: { toName: 'Helen Ashworth' } }],
  });
  const day = await ann.ask<SibboDay>('GET', '/sibbo/agent/day');
  // Ann's own ticket came today and has waited 0 days. The one that nobody has is counted as
  // something to sort.
  expect(day.body).toMatchObject({
    firstName: 'Ann',
    items: [
      { kind: 'reply', ticket: { id, waitingDays: 0 } },
      { kind: 'sort', count: 1 },
    ],
  });
});

// Each row has the words and the cards they should lead to: subjects and what is set. The last row
// expects none, as half of the sentence is not understood.
test.each([
  [
    'Give the boiler tickets to Ben and the invoices to Cleo.',
    [
      ['Boiler 2, Boiler 1', { assignee: { name: 'Ben Ray' } }],
      ['Invoice 1', { assignee: { name: 'Cleo Fox' } }],
    ],
  ],
  ['Mark the boiler tickets done', [['Boiler 2, Boiler 1', { status: 'done' }]]],
  ['Set everything about "invoice" to urgent', [['Invoice 1', { priority: 'urgent' }]]],
  // Whoever misses the second half gives away too much.
  ['Give the boiler tickets to Ben and sing a song', []],
])('without an engine, it understands: %s', async (words, cards) => {
  settings.ai.url = '';
  const { ann, ticket } = await team();
  for (const subject of ['Boiler 1', 'Invoice 1', 'Boiler 2']) ticket(subject);
  // Closed already, so it has to stay off the cards though its subject fits.
  ticket('Boiler 3', { status: 'done' });
  const { actions } = await chat(ann, words);
  // A card of any other kind is passed through whole, and so fails the comparison.
  const shown = actions.map(({ card }) =>
    card.kind === 'ticket.update' ? [card.tickets.map(({ subject }) => subject).join(', '), card.set] : card,
  );
  expect(shown).toMatchObject(cards);
  expect(shown).toHaveLength(cards.length);
});

test('without an engine, “this” is the open ticket', async () => {
  settings.ai.url = '';
  const { ann, ticket } = await team();
  const focus = { ticketId: ticket('The tap drips') };
  // Nothing names the ticket, so it can come from the focus alone. The words after that become the
  // body, with a greeting and a capital letter.
  const { actions } = await chat(ann, 'Answer this that we come on Tuesday', { focus });
  expect(actions).toMatchObject([
    { card: { body: 'Hello Helen,\n\nWe come on Tuesday.', ticket: { id: focus.ticketId } } },
  ]);
});

test('e-mails, reminders and nicknames are done as their person may, and leave with them', async () => {
  const { ann, ben, ticket } = await team();
  const id = ticket('The tap drips');
  const at = fromNow(HOUR_MS);
  const toCustomer = { kind: 'ticket_customer', ticketId: id };
  // Four proposals in one answer, of which the note needs a CRM that this team has not connected.
  // The engine puts its own id for the ticket over the real one.
  proposing((record) => [
    {
      kind: 'email.new',
      payload: {
        to: { ...toCustomer, ticketId: seen(record).about('tap')[0] },
        subject: 'Hello',
        body: 'Hi',
        mailboxId: null,
        invoiceId: null,
      },
    },
    { kind: 'ticket.reminder', payload: { ticketId: seen(record).about('tap')[0], at } },
    {
      kind: 'team.nickname',
      payload: { who: { kind: 'teammate', id: seen(record).person('Ann') }, nickname: 'Boss' },
    },
    { kind: 'crm.note', payload: { clientId: id, body: 'Hm' } },
  ]);
  const { actions, missing } = await chat(ann, 'Do it all');
  // The note gets no card and leaves its reason. The other three are proposed all the same, in
  // their order.
  expect(missing).toEqual(['not_connected']);
  const [email, reminder, nickname] = actions as [SibboAction, SibboAction, SibboAction];
  expect(email.card).toMatchObject({
    to: 'helen@mail.example',
    from: expect.stringContaining('@test.example'),
    subject: 'Hello',
  });
  expect(await press(ann, email)).toMatchObject({ status: 'done', result: { email: 'waiting' } });
  // This email belongs to no ticket, so Undo keeps its text among the person's drafts.
  expect(await press(ann, email, 'undo')).toMatchObject({
    result: { email: 'taken_back', keptAsDraft: true },
  });
  expect((await ann.ask('GET', '/emails/drafts')).body).toMatchObject({ data: [{ subject: 'Hello' }] });
  await press(ann, reminder);
  expect((await ticketOf(ann, id)).reminders).toMatchObject([{ at }]);
  expect(await press(ann, nickname)).toMatchObject({ status: 'done' });
  expect((await ann.ask('GET', '/me/nickname')).body).toEqual({ nickname: 'Boss' });

  await ben.ask('PUT', '/ketto-ai/consent', { agree: true });
  const his = await chat(ben, 'Do it all');
  // Ben is no owner, so the same four proposals leave him with one reason more than Ann, and two
  // cards.
  expect(his.missing).toEqual(['not_allowed', 'not_connected']);
  // The card is there, and the right to press it is not any more.
  write(() => update('memberships', { role: 'read_only' }, sql`id = ${ben.membershipId}`));
  const [hisEmail] = his.actions as [SibboAction];
  // Rights are looked at again on the press, and not just when the card is made.
  expect(await press(ben, hisEmail)).toMatchObject({ status: 'failed', failure: 'not_allowed' });
  write(() => endMembership(ben.membershipId));
  // With the membership, both his cards and his chats are gone.
  const left = all(sql`select 1 from sibboActions where membershipId = ${ben.membershipId}
      union all select 1 from sibboChats where membershipId = ${ben.membershipId}`);
  expect(left).toEqual([]);
});
