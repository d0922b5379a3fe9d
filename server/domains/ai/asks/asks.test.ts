import { randomUUID } from 'node:crypto';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { allowQimo } from '#server/domains/qimo/public/testing.ts';
import { allWorked } from '#server/domains/qimo/public/work.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type {
  AskTicketList,
  HabitOffer,
  OwnerSuggestion,
  QimoAskAnswer,
  ReplyBatch,
  RuleOffer,
} from '#shared/records/qimo-asks.ts';
import type { SortingRule, Ticket } from '#shared/records/tickets.ts';

const server = openTestServer();
const engine = await startAiEngine();
afterAll(engine.stop);
// A test that sets the engine's address would otherwise leave it to the next one, which may count
// on the built-in sample reading.
beforeEach(() => {
  settings.ai.url = '';
});

/**
 * Ann is the owner and has agreed to the AI. Ben joins without a role, so he is staff, and has not
 * agreed: tests use him for what is refused, and for changes by somebody else.
 */
async function team() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann Lee', 'owner');
  const ben = server.join(organizationId, 'Ben Ross');
  await allowQimo(ann);
  const mailboxId = makeMailbox(organizationId);
  // `more` is spread last, so a test can override the mailbox or the sender, as well as set a
  // status.
  const from = (customerEmail: string, more = {}, message = {}) =>
    makeTicket(organizationId, { mailboxId, customerEmail, customerName: null, ...more }, message);
  // Keeps the body alone. Where the status matters, tests call `ann.ask` themselves.
  const ask = async (instruction: string, more = {}) =>
    (await ann.ask<QimoAskAnswer>('POST', '/ketto-ai/ask', { instruction, ...more })).body;
  return { organizationId, ann, ben, from, ask };
}
/**
 * Sorted, because these checks are about which tickets are listed and not about their order.
 */
const idsOf = (list?: AskTicketList) => list?.tickets.map(({ id }) => id).toSorted();
const done = { action: 'done', assigneeId: null, categoryId: null, priority: null };

test('one sentence finds the tickets that would change, among those that the person sees', async () => {
  const { organizationId, ann, ben, from, ask } = await team();
  // Of the five tickets made here, these two are counted. The third from Lakeside is done and goes
  // into `already`, Eve writes from elsewhere, and the last stands in a mailbox for Ben alone,
  // which Ann does not see.
  const [one, two] = [from('tom@lakeside.example'), from('kim@lakeside.example', { status: 'waiting' })];
  from('tom@lakeside.example', { status: 'done' });
  from('eve@other.example');
  from('tom@lakeside.example', { mailboxId: makeMailbox(organizationId, [ben]) });
  const answer = await ask('mark everything from Lakeside done');
  expect(answer).toMatchObject({
    kind: 'do',
    sample: true,
    options: [{ count: 2, already: 1, more: false }],
  });
  expect(idsOf(answer.first)).toEqual([one, two].toSorted());
  // "Them" is what the page sends as `previous`. Ben's name in `target` is looked up among the
  // members and not taken from the sentence.
  const then = await ask('give them to Ben', { previous: [one] });
  expect(then.options).toMatchObject([{ steps: [{ target: 'Ben Ross' }], match: { ticketIds: [one] } }]);
  // Without anything that "them" could be, nothing is picked.
  expect(await ask('give them to Ben')).toMatchObject({ kind: 'help', options: [] });
  // Tom's first ticket and Eve's: those waiting or done need no reply, and the one in Ben's
  // mailbox is not counted for Ann.
  expect(await ask('how many tickets need a reply')).toMatchObject({
    kind: 'answer',
    say: 'I found 2 tickets.',
  });
  expect(await ask('Wie viele brauchen meine Antwort?')).toMatchObject({ kind: 'answer' });
  // What was understood is told in the person's own language.
  expect(answer.options[0]?.label).toBe('Mark tickets done · “Lakeside”');
  // Written straight to the database; the next request of the same session already answers in
  // German.
  write(() => run(sql`update users set language = 'de' where id = ${ann.userId}`));
  expect((await ask('markiere alles von Lakeside als erledigt')).options[0]?.label).toBe(
    'Tickets als erledigt markieren · „Lakeside“',
  );
  // Ben may work on tickets, but asking the engine also takes his own consent, which `team` gets
  // from Ann only.
  expect((await ben.ask('POST', '/ketto-ai/ask', { instruction: 'x' })).status).toBe(403);
  expect((await ann.ask('POST', '/ketto-ai/ask', { instruction: ' ' })).status).toBe(422);
});

test('what the engine means is looked at before anybody sees it', async () => {
  const { ann, ben, from, ask } = await team();
  const stranger = server.join(server.organization(), 'Olga');
  const [one, two, three] = [from('a@a.example'), from('b@b.example'), from('c@c.example')];
  settings.ai.url = engine.address;
  settings.ai.model = 'right';
  // Sets no condition. An option with this match means whatever the person sees, which is why a
  // bad step beside it must lead to nothing.
  const match = {
    words: null,
    view: 'all',
    assignee: null,
    mailboxId: null,
    categoryId: null,
    olderThanDays: null,
    newerThanDays: null,
    ticketIds: [],
    previous: false,
  };
  type Given = { tickets: { id: string }[]; people: { id: string; name: string }[] };
  // The engine gets the record that was made for it and has to name tickets and people by the ids
  // in there, so the plan is put together from what arrives.
  engine.teach('ask', ({ tickets, people }: Given) => {
    const [newest, next] = tickets.map(({ id }) => id);
    const bens = people.find(({ name }) => name === 'Ben Ross')?.id;
    return {
      kind: 'sort',
      say: '',
      options: [
        {
          label: 'For Ben',
          steps: [{ ...done, action: 'assign', assigneeId: bens }],
          match: { ...match, ticketIds: [newest] },
        },
        { label: 'Over', steps: [done], match: { ...match, ticketIds: [newest, next] } },
        // Somebody else's, and then nobody's: it would take them off whoever has them.
        { label: 'Away', steps: [{ ...done, action: 'assign', assigneeId: stranger.membershipId }], match },
        // Of tickets that were not named, none are meant and not all.
        { label: 'Gone', steps: [{ ...done, action: 'delete' }], match: { ...match, ticketIds: ['t99'] } },
        { label: 'Late', steps: [{ ...done, action: 'snooze', until: '2020-01-01T09:00' }], match },
      ],
    };
  });
  // Sent with both asks below, so that the second counts as the first one repeated.
  const clientKey = randomUUID();
  const answer = await ask('sort my inbox', { clientKey });
  // `from` is the place in the engine's plan, not in what is left of it. The last three options
  // are gone; the first two keep 0 and 1.
  expect(answer.options.map(({ label, steps, from }) => [label, steps[0]?.target, from])).toEqual([
    ['For Ben', 'Ben Ross', 0],
    ['Over', null, 1],
  ]);
  // The newest ticket, `three`, is named by both groups and stays in the first. "Over" named
  // `three` and `two`, and so lists only `two`.
  expect(answer.lists?.map(idsOf)).toEqual([[three], [two]]);
  // Asked again after its answer got lost, it is charged once, and shows the tickets as they are by then.
  await ben.ask('PATCH', `/tickets/${two}`, { status: 'done' });
  // The reading is kept under the key, hence the same `ask` and a single request heard by the
  // engine. The lists are made anew: `two` is done by now, which empties "Over", and a group
  // without tickets is left out.
  const again = await ask('sort my inbox', { clientKey });
  expect([again.ask, again.lists?.map(idsOf), engine.heard.length]).toEqual([answer.ask, [[three]], 1]);
  expect(one).not.toBe(two);
  // `ask` is the id of the row that the reading left in `askOutcomes`; the remaining fields are
  // stored there as JSON.
  const outcome = {
    ask: answer.ask,
    shown: 2,
    took: null,
    how: 'applied',
    groups: 1,
    undone: false,
    followed: false,
    starter: false,
  };
  expect((await ann.ask('POST', '/ketto-ai/ask/outcome', outcome)).status).toBe(204);
});

test('where the engine’s own reading cannot be done, nobody is told that it is', async () => {
  const { ask, from } = await team();
  const picked = from('a@a.example');
  from('b@b.example');
  settings.ai.url = engine.address;
  settings.ai.model = 'right';
  const match = {
    words: null,
    view: 'all',
    assignee: null,
    mailboxId: null,
    categoryId: null,
    olderThanDays: null,
    newerThanDays: null,
    ticketIds: [],
    previous: false,
  };
  const late = (until: string) => ({ label: 'Later', steps: [{ ...done, action: 'snooze', until }], match });
  // Teaches the engine anew before each ask. What it says claims that something is done, so the
  // checks can tell whether that claim gets through.
  const answer = (kind: string, ...options: object[]) => {
    engine.teach('ask', () => ({ kind, say: 'I snooze {count} of them.', options }));
    return ask('what now?');
  };
  // The engine forgot that the person had picked one.
  engine.teach('ask', () => ({ kind: 'do', say: '', options: [{ label: 'Over', steps: [done], match }] }));
  // The plan has `previous: false` and no condition, which would take in both tickets. `picked`
  // turns it into `previous`, and only the named one is left.
  expect(idsOf((await ask('done', { previous: [picked], picked: true })).first)).toEqual([picked]);
  // Month 99 cannot be parsed, so the step and with it the only option is dropped. With nothing
  // left to do, the engine's sentence gives way to a fixed one.
  expect(await answer('do', late('2027-99-99T09:00'))).toMatchObject({
    kind: 'help',
    say: expect.stringContaining('picked nothing') as string,
  });
  // The first option lies in the past. The second is left with `from` 1, and since it was only an
  // alternative, it is offered as a choice instead of being taken as what was meant.
  expect(await answer('do', late('2020-01-01T09:00'), { label: 'Over', steps: [done], match })).toMatchObject(
    {
      kind: 'choose',
      say: '',
      options: [{ label: 'Over' }],
    },
  );
  // It refers to picked tickets while none were sent. Had the option been kept without them, the
  // count would have covered the whole inbox.
  expect(await answer('answer', { label: '', steps: [], match: { ...match, previous: true } })).toMatchObject(
    {
      kind: 'help',
    },
  );
});

test('whoever answered the senders before could take them', async () => {
  const { ann, ben, from } = await team();
  // A ticket whose message went out from the given person, which is what counts as having answered
  // its sender.
  const answered = (sender: string, { membershipId: authorId }: typeof ben) =>
    from(sender, { status: 'waiting' }, { kind: 'out', authorId });
  answered('tom@lakeside.example', ben);
  answered('tom@lakeside.example', ben);
  answered('eve@other.example', ann);
  const ids = [from('tom@lakeside.example'), from('tom@lakeside.example'), from('eve@other.example')];
  // Gives Ben one open ticket, seen below as `openTickets`.
  await ben.ask('PATCH', `/tickets/${ids[0]}`, { assigneeMembershipId: ben.membershipId });
  const { people } = (await ann.ask<{ people: OwnerSuggestion[] }>('POST', '/ketto-ai/ask/owners', { ids }))
    .body;
  // Ben answered Tom twice before, and two of the three tickets are Tom's; Ann answered Eve once,
  // and one is hers. `handled` counts the past, `tickets` those asked about.
  expect(people).toMatchObject([
    { person: { name: 'Ben Ross' }, handled: 2, tickets: 2, openTickets: 1 },
    { person: { name: 'Ann Lee' }, handled: 1, tickets: 1 },
  ]);
});

test('a rule is offered where all such mail went one way, and never for everybody at Gmail', async () => {
  const { ann, ben, from } = await team();
  const offer = async (ids: string[], who = ann) =>
    (await who.ask<RuleOffer>('POST', '/ketto-ai/ask/rule', { ids, steps: [done] })).body;
  // Two senders who share only their domain, so the condition has to be `ends_with`.
  const news = ['a', 'b'].map((name) => from(`${name}@news.example`, { status: 'done' }));
  const first = await offer(news);
  expect(first).toMatchObject({
    rule: {
      conditions: [{ field: 'from', op: 'ends_with', value: '@news.example' }],
      actions: { status: 'done' },
    },
    exists: false,
    canSave: true,
    said: 'New tickets from news.example: mark them done.',
  });
  expect(first.matches).toHaveLength(2);
  // The offer is posted just as it came, which shows that the rules route accepts its shape.
  expect((await ann.ask('POST', '/rules', first.rule)).status).toBe(200);
  expect((await offer(news)).exists).toBe(true);
  expect((await offer(news, ben)).canSave).toBe(false);
  // One ticket from that domain that is not done is enough: such mail no longer went one way,
  // though the ids asked about are the same.
  from('c@news.example');
  expect((await offer(news)).rule).toBeNull();
  // Strangers share this domain, so a rule for it would catch far more than these two senders. The
  // same address twice, as below, does get a rule, for that address alone.
  const gmail = ['a', 'b'].map((name) => from(`${name}@gmail.com`, { status: 'done' }));
  expect((await offer(gmail)).rule).toBeNull();
  const one = [1, 2].map(() => from('shop@gmail.com', { status: 'done' }));
  expect((await offer(one)).rule?.conditions).toEqual([{ field: 'from', op: 'is', value: 'shop@gmail.com' }]);
});

test('a habit becomes a rule once somebody in charge says yes', async () => {
  const { ann, ben, from } = await team();
  // Ben finishes five from one sender, while five from Eve stay open and must not show up as a
  // second habit.
  for (let left = 5; left > 0; left -= 1) {
    await ben.ask('PATCH', `/tickets/${from('bills@power.example')}`, { status: 'done' });
    from('eve@other.example');
  }
  const read = async () => (await ann.ask<{ offers: HabitOffer[] }>('GET', '/ketto-ai/habits')).body.offers;
  const [habit, ...more] = await read();
  expect([habit?.text, more]).toEqual([expect.stringContaining('bills@power.example'), []]);
  expect((await ben.ask('GET', '/ketto-ai/habits')).status).toBe(403);
  const yes = () => ann.ask('POST', `/ketto-ai/habits/${habit?.id}/answer`, { answer: 'yes' });
  // The second yes gets the same answer as the first, and the list below holds a single rule, so a
  // repeated click adds none.
  expect([(await yes()).body, (await yes()).body]).toEqual([{ state: 'accepted' }, { state: 'accepted' }]);
  expect((await ann.ask<{ data: SortingRule[] }>('GET', '/rules')).body.data).toMatchObject([
    { source: 'halvo_qimo_habit', actions: { status: 'done' } },
  ]);
  expect(await read()).toEqual([]);
});

test('what changed after the person looked is left alone', async () => {
  const { ann, ben, from, ask } = await team();
  const ids = [from('tom@lakeside.example'), from('tom@lakeside.example')];
  const { first } = await ask('mark everything from Lakeside done');
  // Times are told apart by the millisecond.
  moveClock(1);
  await ben.ask('PATCH', `/tickets/${ids[0]}`, { priority: 'high' });
  // For each ticket, the time at which Ann's list was made. Ben's change to the first is later
  // than that, so it is skipped; the second is unchanged and makes up `changed: 1`.
  const versions = Object.fromEntries(ids.map((id) => [id, first?.at ?? '']));
  const { body } = await ann.ask('POST', '/tickets/bulk', { ids, action: 'done', versions });
  expect(body).toMatchObject({ changed: 1, skipped: [{ id: ids[0] }] });
});

test('drafts for several tickets are written once each, and those that nobody touched can be dropped', async () => {
  const { ann, ben, from } = await team();
  settings.ai.url = engine.address;
  settings.ai.model = 'right';
  // Drafts come from the task `ticket`, not `ask`. The text repeats the instruction, so a draft
  // shows by whose words it was written, and the subject "Odd" makes the engine unsure.
  engine.teach('ticket', ({ instruction, subject }: { instruction: string; subject: string }) => ({
    task: 'draft_reply',
    title: subject,
    text: `${instruction}!`,
    points: [],
    category: null,
    priority: null,
    savedReply: null,
    confident: subject !== 'Odd',
    replyNeeded: true,
  }));
  const [one, two, odd, written, hidden, instructed] = [
    from('a@a.example'),
    from('b@b.example'),
    from('c@c.example', { subject: 'Odd' }),
    from('d@d.example'),
    from('e@e.example', { mailboxId: makeMailbox(ann.organizationId, [ben]) }),
    from('f@f.example'),
  ] as const;
  await ann.ask('PUT', `/tickets/${written}/draft`, { text: 'My own' });
  await ben.ask('PUT', '/ketto-ai/consent', { agree: true });
  const asked = { task: 'draft_reply', instruction: 'Sorry, never', clientKey: randomUUID() };
  expect((await ben.ask('POST', `/tickets/${instructed}/ketto-ai`, asked)).status).toBe(200);
  // The ids include tickets that must be skipped. With the one key, starting again answers the
  // same batch instead of writing the drafts twice.
  const body = {
    ids: [one, two, odd, written, hidden, instructed],
    words: 'We come on Tuesday',
    clientKey: randomUUID(),
  };
  const start = async () => (await ann.ask<ReplyBatch>('POST', '/ketto-ai/ask/replies', body)).body;
  const { id } = await start();
  expect((await start()).id).toBe(id);
  // The batch is answered before its drafts are written, so its items are read only after the work
  // has ended.
  await allWorked();
  const batch = (await ann.ask<ReplyBatch>('GET', `/ketto-ai/ask/replies/${id}`)).body;
  expect(batch).toMatchObject({ done: true, dropped: null });
  // Items stand in the order of `ids`. An unsure draft is still written, and only marked.
  expect(batch.items.map(({ state, unsure, reason }) => [state, unsure, reason])).toEqual([
    ['drafted', false, null],
    ['drafted', false, null],
    ['drafted', true, null],
    ['skipped', false, 'This ticket already has a draft someone wrote or changed.'],
    ['skipped', false, 'This ticket is not here any more.'],
    // Ben had it written by his own instructions.
    ['skipped', false, 'This ticket already has a draft someone wrote or changed.'],
  ]);
  const draftOf = async (ticketId: string) =>
    (await ann.ask<Ticket>('GET', `/tickets/${ticketId}`)).body.draft?.text;
  expect(await draftOf(one)).toBe('We come on Tuesday!');
  await ann.ask('PUT', `/tickets/${two}/draft`, { text: 'We come on Wednesday' });
  const drop = () => ann.ask<ReplyBatch>('POST', `/ketto-ai/ask/replies/${id}/drop`);
  // Four tickets are not touched: Ann has changed `two`, and three were skipped. Of the three
  // drafted, `one` and `odd` are dropped. The second call answers 2 again and not 0.
  expect([(await drop()).body.dropped, (await drop()).body.dropped]).toEqual([2, 2]);
  expect([await draftOf(one), await draftOf(two), await draftOf(written), await draftOf(instructed)]).toEqual(
    [undefined, 'We come on Wednesday', 'My own', 'Sorry, never!'],
  );
});
