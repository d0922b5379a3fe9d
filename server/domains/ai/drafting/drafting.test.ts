/*
 * Runs ticket help, filing by rule and the small email texts through a test server, against a
 * local engine that answers a ticket as the test teaches it. What the engine was asked collects in
 * `engine.heard`, from which the tests count requests and read what went along. A test gets a
 * fresh organization from `team()`, but the settings and the engine are shared by all of them and
 * are set again before each one. The last test takes the engine away and checks what plain rules
 * make of the same requests.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { sql, update, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox, rawMail, receive } from '#server/domains/mail/public/testing.ts';
import { allowQimo } from '#server/domains/qimo/public/testing.ts';
import { allWorked, goOnWorking } from '#server/domains/qimo/public/work.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import { makeCrm } from '#server/outside/halvo-crm/testing.ts';
import type { QimoTaskResult } from '#shared/records/qimo.ts';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';
import type { QimoTaskEngineInput } from '#shared/rules/qimo-tasks.ts';

const server = openTestServer();
const engine = await startAiEngine({ slowMs: 150 });
afterAll(engine.stop);
// `goOnWorking()` is called here at once; only what it returns waits until all tests are done.
afterAll(goOnWorking());

/**
 * Complete in every field, so that a test can spread it and change only what it is about.
 */
const right = {
  task: 'draft_reply',
  title: 'Hot water',
  text: 'Hello Helen, we come today.',
  points: ['The time'],
  category: null,
  priority: null,
  savedReply: null,
  confident: true,
  replyNeeded: true,
};
// Tests change the address, the model and what the engine was taught, and without this the next
// one would inherit it. The list is emptied in place, so a count of requests covers one test
// alone.
beforeEach(() => {
  settings.ai.url = engine.address;
  settings.ai.model = 'right';
  engine.heard.length = 0;
  engine.teach('ticket', () => right);
});

async function team() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  await allowQimo(ann);
  const mailboxId = makeMailbox(organizationId);
  const read = async (id: string) => (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body;
  const help = (id: string, task: string, more: object = {}) =>
    ann.ask<QimoTaskResult & { error?: { code: string; message: string } }>(
      'POST',
      `/tickets/${id}/ketto-ai`,
      { task, ...more },
    );
  // Lets an email come in as from outside and gives the id of the ticket at the top of the list.
  // It relies on the newest ticket standing first there.
  const mail = async (subject: string, headers: Record<string, string> = {}, text?: string) => {
    const receiver = { id: mailboxId, organizationId, address: 'service@test.example' };
    await receive(receiver, rawMail({ Subject: subject, ...headers }, text));
    const { data } = (await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets?view=all')).body;
    return data[0]?.id ?? '';
  };
  return { organizationId, ann, mailboxId, read, help, mail };
}

test('a draft waits on its ticket, and takes the place of nobody’s words unasked', async () => {
  const { ann, organizationId, mailboxId, read, help } = await team();
  const id = makeTicket(organizationId, { mailboxId });
  // The same key sent twice counts as one press: the second request succeeds without another
  // question to the engine, so `heard` stays at one.
  const clientKey = 'key-of-one-press';
  const asked = { instruction: 'Today', clientKey };
  expect((await help(id, 'draft_reply', asked)).body).toEqual({
    draft: { noReply: false, text: right.text },
  });
  await help(id, 'draft_reply', asked);
  expect(engine.heard).toHaveLength(1);
  const { draft, events } = await read(id);
  expect(draft).toMatchObject({ madeBy: 'ketto_ai', edited: false, confident: true, checks: ['The time'] });
  expect(events.at(-1)).toMatchObject({
    kind: 'draft',
    actor: { name: 'Ann' },
    detail: { action: 'drafted' },
  });
  // No `replace` is needed here: the draft in the way is the engine's own, unchanged, and the same
  // person asked for it.
  expect((await help(id, 'draft_reply')).status).toBe(200);

  // `seen` carries the time of the draft that was read. After this change the text counts as a
  // person's, so the next request is refused until it says `replace`.
  const changed = { text: 'We come at ten.', seen: (await read(id)).draft?.updatedAt, newestMessageId: null };
  await ann.ask('PUT', `/tickets/${id}/draft`, changed);
  expect((await help(id, 'draft_reply')).body.error).toEqual({
    code: 'draft',
    message: 'This ticket already has a draft someone wrote or changed.',
    details: [],
  });
  expect((await read(id)).draft?.text).toBe('We come at ten.');
  expect((await help(id, 'draft_reply', { replace: true })).status).toBe(200);

  // Answers by what it is asked: without `replyAnyway` no reply is needed and the text gives the
  // reason, with it there is a real answer.
  engine.teach('ticket', ({ replyAnyway }: QimoTaskEngineInput) => ({
    ...right,
    text: replyAnyway ? 'You are welcome.' : 'They only say thank you.',
    replyNeeded: replyAnyway,
  }));
  expect((await help(id, 'draft_reply')).body.draft).toEqual({
    noReply: true,
    text: 'They only say thank you.',
  });
  expect((await help(id, 'draft_reply', { replyAnyway: true })).body.draft?.noReply).toBe(false);
});

test('what a colleague writes while the engine does stays', async () => {
  const { ann, organizationId, mailboxId, read, help } = await team();
  const id = makeTicket(organizationId, { mailboxId });
  settings.ai.model = 'slow';
  const helping = help(id, 'draft_reply');
  // Waiting for the request puts the change between the two checks in `writeReplyDraft`: the first
  // has passed before the engine is asked, so it is the second, made when the answer counts, that
  // refuses.
  await vi.waitFor(() => expect(engine.heard).toHaveLength(1));
  await ann.ask('PUT', `/tickets/${id}/draft`, { text: 'Mine', seen: null, newestMessageId: null });
  expect((await helping).body.error?.code).toBe('draft');
  expect((await read(id)).draft?.text).toBe('Mine');
});

test('a client’s invoices go along only where the answer is all theirs', async () => {
  const { ann, read, help, mail } = await team();
  const crm = makeCrm();
  await ann.ask('PUT', '/crm-link', crm.link());
  const client = crm.addClient('Helen Ashworth', 'helen@mail.example');
  crm.addInvoice(client);
  const from = { From: 'Helen <helen@mail.example>' };
  // Gives the records that went to the engine for one email, joined into one text, and checks on
  // the way that the draft's own mark agrees with them.
  const draftFor = async (headers: Record<string, string>) => {
    const id = await mail('My invoice', { ...from, ...headers }, 'What do I owe you?');
    // Every case is tied to the same client by hand, so that only the addresses the reply goes to
    // make the difference.
    write(() => update('tickets', { clientId: client, clientName: 'Helen' }, sql`id = ${id}`));
    // Without this, `heard[0]` would still be the request of the case before.
    engine.heard.length = 0;
    await help(id, 'draft_reply');
    const { clientRecords } = JSON.parse(engine.heard[0]?.text ?? '{}') as QimoTaskEngineInput;
    expect((await read(id)).draft?.clientRecords).toBe(clientRecords.length > 0);
    return clientRecords.join(' ');
  };
  expect(await draftFor({})).toContain('INV-7');
  // With Reply-To the answer goes to the stranger, with Cc to Helen and the stranger. In both
  // cases one address is not the client's, and one is enough to hold back all records.
  expect(await draftFor({ 'Reply-To': 'eve@stranger.example' })).toBe('');
  expect(await draftFor({ Cc: 'eve@stranger.example' })).toBe('');
});

test('where a rule wants it, a new ticket gets the category and the priority that it lacks', async () => {
  const { ann, read, mail } = await team();
  const category = async (name: string) =>
    (await ann.ask<{ id: string }>('POST', '/categories', { name })).body.id;
  // Only the first id is needed; Billing is there so that the engine's word has to pick between
  // two.
  const [boilers] = [await category('Boilers'), await category('Billing')];
  const conditions = [{ field: 'subject', op: 'contains', value: 'water' }];
  const rule = { name: 'Water', conditions, actions: { askKettoAi: true } };
  expect((await ann.ask('POST', '/rules', rule)).status).toBe(200);
  // Written in small letters on purpose: names are compared without regard to case, so `boilers`
  // still finds Boilers.
  engine.teach('ticket', () => ({ ...right, task: 'sort', category: 'boilers', priority: 'high' }));
  const id = await mail('No hot water');
  // Receiving the mail only starts the filing; the category and the priority are there once the
  // work has run.
  await allWorked();
  const filed = await read(id);
  expect(filed).toMatchObject({ category: { id: boilers }, priority: 'high', draft: null });
  expect(filed.events).toContainEqual(
    expect.objectContaining({ kind: 'filed', detail: { category: 'Boilers', priority: 'high' } }),
  );

  // What somebody chose while it read stays.
  settings.ai.model = 'slow';
  // The slow engine leaves time to set the priority before its answer comes. Its `high` then finds
  // `low` in place, while the category, still lacking, is filled in.
  const other = await mail('Cold water');
  await ann.ask('PATCH', `/tickets/${other}`, { priority: 'low' });
  await allWorked();
  expect(await read(other)).toMatchObject({ category: { id: boilers }, priority: 'low' });
});

test('without an engine plain rules answer, and say nothing that is not there', async () => {
  const { ann, organizationId, mailboxId, help } = await team();
  settings.ai.url = '';
  await ann.ask('POST', '/categories', { name: 'Invoices' });
  await ann.ask('POST', '/saved-replies', {
    name: 'Copy of an invoice',
    text: 'Here is the copy of your invoice.',
  });
  // Of its sentences only the one about the copy is longer than 15 characters; `It is urgent.` has
  // 13. So the summary has one point, while the urgent word still decides the priority.
  const text = 'Hello,\nplease send me a copy of the invoice from 3 May. It is urgent.\nThanks';
  const id = makeTicket(organizationId, { mailboxId, subject: 'Invoice' }, { text });
  expect((await help(id, 'summary')).body.answer).toEqual({
    title: 'Invoice',
    text: '',
    points: ['please send me a copy of the invoice from 3 May.'],
    sample: false,
  });
  expect((await help(id, 'sort')).body.suggestion).toMatchObject({
    categoryName: 'Invoices',
    priority: 'urgent',
  });
  expect((await help(id, 'draft_reply')).body.draft?.text).toBe('Here is the copy of your invoice.');
  const said = await help(id, 'draft_reply', { instruction: 'it comes tomorrow' });
  expect(said.body.draft?.text).toMatch(/^Hello .+,\n\nIt comes tomorrow\.$/);
  // The greeting ends with a comma and is passed over. What follows has exactly ten words, so it
  // stays whole and gets no `…`, only its full stop goes.
  const words = 'Hello Helen,\nwe can come on Tuesday to look at the boiler.';
  expect((await ann.ask('POST', '/emails/suggest-subject', { text: words })).body).toEqual({
    subject: 'we can come on Tuesday to look at the boiler',
  });
  const signature = await ann.ask('POST', '/ketto-ai/signature', {
    name: 'Ann',
    title: 'Owner',
    disclaimer: false,
  });
  expect(signature.body).toMatchObject({ title: 'Owner', disclaimer: null, sample: true });
});
