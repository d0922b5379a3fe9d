/*
 * Drives replies and drafts through the routes of a test server and checks the ticket that comes
 * back. Each test makes its own office, sends or saves something, and then uses the hold ids,
 * `updatedAt` values and message ids from earlier answers in its next requests, so the order of
 * the steps within a test matters. `addMessage` inside `write` puts a customer's message in
 * directly, and `moveClock` lets time pass without waiting. Status codes tell the refusals apart:
 * 403, 404, 409 and 422.
 */
import { expect, test } from 'vitest';
import { fromNow, moveClock, now } from '#server/core/clock.ts';
import { write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { DAY_MS, HOUR_MS } from '#shared/vocabulary/durations.ts';
import { addMessage } from '../messages/messages.ts';
import { makeTicket } from '../public/testing.ts';

const server = openTestServer();
type Person = ReturnType<typeof server.join>;
type Office = ReturnType<typeof office>;
/**
 * It has no `at`, so a test that needs a certain time spreads this and adds one.
 */
const anEmail = { kind: 'in', via: 'email', text: 'One more thing' } as const;

/**
 * The mailbox's signature begins with Ann's name on purpose: a reply from Ben has to come out with
 * his name in that line. `columns` is spread after `mailboxId`, so a test can pass `mailboxId:
 * null` for a ticket without one.
 */
function office() {
  const organizationId = server.organization();
  const mailboxId = makeMailbox(organizationId, undefined, { signature: 'Ann\nMarlow & Finch' });
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const ticket = (columns: object = {}, message: object = {}) =>
    makeTicket(organizationId, { mailboxId, ...columns }, message);
  return { organizationId, mailboxId, ann, ben, ticket };
}

/**
 * `reply` is spread last and can replace the text; `{}` sends "At ten." with no key and no chosen
 * time.
 */
const send = ({ ask }: Person, id: string, reply: object) =>
  ask<Ticket>('POST', `/tickets/${id}/messages`, { kind: 'reply', text: 'At ten.', ...reply });

test('a reply waits for Undo, with its writer’s own name under it, and is stored once however often it comes', async () => {
  const { ben, ticket } = office();
  const id = ticket();
  const reply = { then: 'done', clientKey: 'key-of-this-reply' };
  await send(ben, id, reply);
  // The second request finds the hold under the same key and `sendOnce` returns without sending.
  // The status is still `needs_reply`, because `then` counts only once the reply has gone.
  const { body } = await send(ben, id, reply);
  expect(body.status).toBe('needs_reply');
  expect(body.holds).toMatchObject([
    {
      to: 'helen@mail.example',
      text: 'At ten.',
      signature: 'Ben\nMarlow & Finch',
      scheduled: false,
      mine: true,
      then: 'done',
    },
  ]);
  const [hold] = body.holds;
  // About ten seconds for Undo. With 0 digits `toBeCloseTo` allows a difference of less than half
  // a second, which leaves room for the time between working out `sendAt` and storing `at`.
  const wait = Date.parse(hold?.sendAt ?? '') - Date.parse(hold?.at ?? '');
  expect(wait / 1000).toBeCloseTo(10, 0);

  // `holdsOf` sorts by `sendAt`, so the hold for Undo, due in seconds, comes before the one due in
  // an hour.
  const later = await send(ben, id, { sendAt: fromNow(HOUR_MS), clientKey: 'key-of-another' });
  expect(later.body.holds.map(({ scheduled }) => scheduled)).toEqual([false, true]);
});

test('nobody gets an email twice, and it goes to people of this ticket only', async () => {
  const { ann, ticket } = office();
  const id = ticket({}, { cc: ['mia@mail.example'] });
  // In the second case Mia is the recipient, so her copy falls away whatever its capitals, and two
  // spellings of Helen become one: three addresses in `cc` leave one. The refused times lie a
  // minute back and 91 days ahead.
  const cases: [reply: object, status: number, to?: string, cc?: string[]][] = [
    [{}, 200, 'helen@mail.example', []],
    [
      { to: 'Mia@mail.example', cc: ['Helen@mail.example', 'MIA@mail.example', 'helen@mail.example'] },
      200,
      'mia@mail.example',
      ['helen@mail.example'],
    ],
    [{ to: 'somebody@else.example' }, 422],
    [{ sendAt: fromNow(-60_000) }, 422],
    [{ sendAt: fromNow(91 * DAY_MS) }, 422],
    [{ text: '  ' }, 422],
  ];
  // One after another, since every accepted reply adds a hold to the same ticket and `at(-1)` has
  // to be the one just made.
  for (const [reply, status, to, cc] of cases) {
    // Each looks at the latest hold.
    const answer = await send(ann, id, reply);
    // A refused reply has no hold to look at, so `to` and `cc` are undefined, as in the rows that
    // leave them out.
    const hold = status === 200 ? answer.body.holds.at(-1) : undefined;
    expect([reply, answer.status, hold?.to, hold?.cc]).toEqual([reply, status, to, cc]);
  }
});

test('only those who work on tickets answer the ones they see', async () => {
  const { organizationId, ann, ticket } = office();
  const reader = server.join(organizationId, 'Rea', 'read_only');
  const stranger = server.join(server.organization(), 'Sam', 'owner');
  const notChosen = server.join(organizationId, 'Olga', 'owner');
  // Only Ann is chosen for this mailbox, so even an owner of the same organization does not see
  // its tickets.
  const hidden = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId, [ann]) });
  const requests = [
    ['POST', 'messages', { kind: 'reply', text: 'Hello' }],
    ['PUT', 'draft', { text: 'Hello' }],
    ['POST', 'draft/send', {}],
    ['POST', 'draft/drop'],
  ] as const;
  const statuses = ({ ask }: Person, id: string) =>
    Promise.all(
      requests.map(
        async ([method, path, body]) => (await ask(method, `/tickets/${id}/${path}`, body)).status,
      ),
    );
  // The reader sees the ticket but may not work on it, hence 403. The other two do not see theirs
  // and get 404, the same as for a ticket that does not exist.
  expect(await statuses(reader, ticket())).toEqual([403, 403, 403, 403]);
  expect(await statuses(stranger, ticket())).toEqual([404, 404, 404, 404]);
  expect(await statuses(notChosen, hidden)).toEqual([404, 404, 404, 404]);
  // Ann's success shows that the 404 before came from who may see the mailbox, not from the
  // ticket.
  expect((await send(ann, hidden, {})).status).toBe(200);
});

// Each row changes one thing about a ticket that Ann could otherwise answer. The 422 means that
// the ticket was found and the reply refused.
test.each<[what: string, columns: object]>([
  ['spam', { status: 'spam' }],
  ['a deleted ticket', { deletedAt: now() }],
  ['an internal ticket', { internal: true }],
  ['a ticket whose mailbox is gone', { mailboxId: null }],
])('%s cannot be answered', async (_, columns) => {
  const { ann, ticket } = office();
  expect((await send(ann, ticket(columns), {})).status).toBe(422);
});

test('files go along only when the sender can read them', async () => {
  const { organizationId, ann, ben, ticket } = office();
  const id = ticket();
  const { id: fileId } = await addFile([Buffer.from('plan')], {
    organizationId,
    name: 'plan.txt',
    uploadedById: ann.membershipId,
  });
  // This has to come before Ann sends: Ben did not upload the file, and no ticket has it yet.
  expect((await send(ben, id, { fileIds: [fileId] })).status).toBe(422);
  // `holdReply` calls `carryFiles` with this ticket as the place. That opens the file to Ben while
  // Ann's reply is still waiting.
  const { body } = await send(ann, id, { fileIds: [fileId] });
  expect(body.holds[0]?.files).toMatchObject([{ name: 'plan.txt' }]);
  // Whoever sees the ticket can send it on.
  expect((await send(ben, id, { fileIds: [fileId] })).status).toBe(200);
});

test('a live chat gets its answer at once, and whoever gave it has the ticket', async () => {
  const { ann, ticket } = office();
  const id = ticket({ liveChat: true, mailboxId: null }, { via: 'chat' });
  const drafted = ticket({ liveChat: true, mailboxId: null }, { via: 'chat' });
  await ann.ask('PUT', `/tickets/${drafted}/draft`, { text: 'At ten.' });
  const sent = await ann.ask<Ticket>('POST', `/tickets/${drafted}/draft/send`, {});
  // Two messages are the customer's first and the answer. The draft is finished at once, as no
  // hold keeps it for Undo.
  expect([sent.body.draft, sent.body.messages.length]).toEqual([null, 2]);
  const { body } = await send(ann, id, { clientKey: 'the-first-answer' });
  await send(ann, id, { clientKey: 'the-first-answer' });
  expect(body.messages.slice(1)).toMatchObject([
    { kind: 'out', via: 'chat', text: 'At ten.', author: { name: 'Ann' } },
  ]);
  expect(body).toMatchObject({ status: 'waiting', assignee: { name: 'Ann' }, holds: [] });
});

// `status` is where the ticket should end although the reply asks for `done`. The first email is
// dated a minute back but stored after the reply was written, and it still counts as unread. An
// automatic answer does not count, and a status that Ben picks while the reply waits wins over
// `then`.
test.each<[what: string, status: string, meanwhile: (office: Office, ticketId: string) => unknown]>([
  [
    'the customer’s next email, which came before the reply and was read in after it',
    'needs_reply',
    (_, id) => write(() => addMessage(id, { ...anEmail, at: fromNow(-60_000) })),
  ],
  ['their holiday', 'done', (_, id) => write(() => addMessage(id, { ...anEmail, automaticAnswer: true }))],
  [
    'what somebody chose meanwhile',
    'waiting',
    ({ ben }, id) => ben.ask('PATCH', `/tickets/${id}`, { status: 'waiting' }),
  ],
])('%s: where a reply then leaves its ticket', async (_, status, meanwhile) => {
  const place = office();
  const { ann, ben, ticket } = place;
  const id = ticket();
  const [hold] = (await send(ann, id, { then: 'done' })).body.holds;
  // One second is well within the ten for Undo, so the hold still waits when Ben sends it.
  moveClock(1000);
  await meanwhile(place, id);
  const { body } = await ben.ask<Ticket>('POST', `/tickets/${id}/holds/${hold?.id}/send`);
  // Ben let it go, but the ticket falls to Ann, who wrote it.
  expect(body).toMatchObject({ status, assignee: { name: 'Ann' }, holds: [] });
});

test('a customer’s email that the writer’s page did not show yet still needs a reply', async () => {
  const { ann, ticket } = office();
  const chat = { liveChat: true, mailboxId: null };
  for (const [columns, message] of [
    [{}, {}],
    [chat, { via: 'chat' }],
  ]) {
    const id = ticket(columns, message);
    // Taken before the customer's next message is added, this id plays the part of a page that has
    // not been refreshed.
    const { newestMessageId } = (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body;
    write(() => addMessage(id, anEmail));
    await ann.ask('PUT', `/tickets/${id}/draft`, { text: 'At ten.', newestMessageId });
    const { draft, holds } = (await send(ann, id, { then: 'done', newestMessageId })).body;
    // A live chat has no holds, so the loop does nothing there; the email goes out here.
    for (const hold of holds) await ann.ask('POST', `/tickets/${id}/holds/${hold.id}/send`);
    const { body } = await ann.ask<Ticket>('GET', `/tickets/${id}`);
    // The three messages are the customer's two and the reply. `then: 'done'` gives way because
    // the second was not on the writer's page, and the draft is outdated for the same reason.
    expect([draft?.outdated, body.messages.length, body.status]).toEqual([true, 3, 'needs_reply']);
    // Closing the ticket by hand follows the same rule: 409 with the old id, 200 with the newest.
    const putAway = async (shown: string | null) =>
      (await ann.ask('PATCH', `/tickets/${id}`, { status: 'done', newestMessageId: shown })).status;
    expect([await putAway(newestMessageId), await putAway(body.newestMessageId)]).toEqual([409, 200]);
  }
});

test('a reply that was changed after its answer was lost takes the place of the first', async () => {
  const { ann, ben, ticket } = office();
  const id = ticket();
  // The second key is never sent before it is named in `insteadOf`; it stands for a request that
  // is still on its way.
  const [first, second, third] = ['the-first-key', 'the-second-key', 'the-third-key'];
  const begun = await send(ann, id, { text: 'At nine.', clientKey: first });
  // By this its writer’s page knows that it arrived.
  expect(begun.body.holds[0]?.clientKey).toBe(first);
  const changed = { text: 'At ten.', clientKey: third, insteadOf: [first, second] };
  // The first key has a hold, which is undone as replaced. The second has nothing yet and is only
  // remembered as stopped, so that it is refused when it arrives. Sending the change again stops
  // at the third key, before `insteadOf` is looked at.
  await send(ann, id, changed);
  const { holds } = (await send(ann, id, changed)).body;
  expect(holds.map(({ text }) => text)).toEqual(['At ten.']);
  // Another window still shows the first one.
  expect((await ann.ask('POST', `/tickets/${id}/holds/${begun.body.holds[0]?.id}/undo`)).status).toBe(409);
  // What was only slow comes after all.
  expect((await send(ann, id, { text: 'At nine.', clientKey: first })).status).toBe(409);
  expect((await send(ann, id, { text: 'At half past.', clientKey: second })).status).toBe(409);

  const { messages } = (await ben.ask<Ticket>('POST', `/tickets/${id}/holds/${holds[0]?.id}/send`)).body;
  // `holdsOf` and the messages give the key to the writer only; Ben does not get it, and Ann does
  // below.
  expect(messages.at(-1)?.clientKey).toBeUndefined();
  const late = { text: 'At eleven.', clientKey: 'the-fourth-key', insteadOf: [third] };
  // The third reply has left, so it cannot be replaced: `stopEarlier` refuses before the new text
  // is stored.
  expect((await send(ann, id, late)).status).toBe(409);
  const { body } = await ann.ask<Ticket>('GET', `/tickets/${id}`);
  expect([body.holds, body.messages.slice(1)]).toMatchObject([[], [{ text: 'At ten.', clientKey: third }]]);
});

test('a draft is everyone’s, and nobody’s words are written over or sent unread', async () => {
  const { ann, ben, ticket } = office();
  const id = ticket();
  const path = `/tickets/${id}/draft`;
  // Null says that the person saw no draft. Leaving `seen` out skips the comparison altogether.
  const save = ({ ask }: Person, text: string, seen?: string | null) =>
    ask<Ticket>('PUT', path, { text, seen });
  const first = (await save(ann, 'Hello Helen', null)).body.draft;
  expect(first).toMatchObject({ text: 'Hello Helen', updatedBy: { name: 'Ann' }, edited: false });
  expect((await save(ben, 'Dear Helen', null)).status).toBe(409);
  // The answer was lost.
  expect((await save(ann, 'Hello Helen', null)).status).toBe(200);
  // `updatedAt` serves as the draft's version, so Ben's change needs a later time than Ann's to be
  // told from it.
  moveClock(1000);
  const second = (await save(ben, 'Dear Helen', first?.updatedAt)).body.draft;
  expect((await save(ann, 'Hi', first?.updatedAt)).status).toBe(409);
  expect((await ann.ask('POST', `${path}/send`, { seen: first?.updatedAt })).status).toBe(409);

  const sending = { seen: second?.updatedAt, then: 'waiting', clientKey: 'key-of-the-draft' };
  await ann.ask('POST', `${path}/send`, sending);
  const { body } = await ann.ask<Ticket>('POST', `${path}/send`, sending);
  expect(body.holds).toMatchObject([{ text: 'Dear Helen', draftId: second?.id }]);
  expect(body.draft?.text).toBe('Dear Helen');
  // None of these passes `seen`, so what refuses them is the hold on the draft, not an old
  // version.
  const others = [save(ben, 'Hi'), ben.ask('POST', `${path}/send`, {}), ben.ask('POST', `${path}/drop`)];
  expect((await Promise.all(others)).map(({ status }) => status)).toEqual([409, 409, 409]);

  const sent = (await ann.ask<Ticket>('POST', `/tickets/${id}/holds/${body.holds[0]?.id}/send`)).body;
  expect(sent.draft).toBeNull();
  // Ben's change left no event: `saveDraft` records one when a draft begins, not when it is
  // updated.
  expect(sent.events.filter(({ kind }) => kind === 'draft').map(({ detail }) => detail)).toEqual([
    { action: 'written' },
    { action: 'sent' },
  ]);
});
