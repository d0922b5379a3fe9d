/*
 * Runs the helpdesk's routes against a CRM that answers within the same tests, and checks what
 * each side knows afterwards. Tests that need a connected pair start with team(), which makes a
 * new organization, a mailbox and a company in the CRM, and links them. Work that goes on after a
 * request is awaited with expect.poll. Failures are staged by pointing the stored address of the
 * CRM at a closed port or at a small server that misbehaves, and waiting times are skipped with
 * passTime. The server is shared, so each test has to keep to its own organization.
 */
import { once } from 'node:events';
import { createServer as createHttpServer } from 'node:http';
import { createServer } from 'node:net';
import { beforeAll, expect, test } from 'vitest';
import { get, run, sql, update, write } from '#server/core/database.ts';
import { MARLOW_FINCH } from '#server/core/demo.ts';
import { outgoing } from '#server/core/outgoing.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeMailbox, rawMail, receive } from '#server/domains/mail/public/testing.ts';
import { makeKey } from '#server/outside/halvo-crm/answering.ts';
import { DEMO_CRM } from '#server/outside/halvo-crm/demo.ts';
import { domain as halvoCrm } from '#server/outside/halvo-crm/index.ts';
import { answerQuote, makeCrm, prepareEmail, shareToken } from '#server/outside/halvo-crm/testing.ts';
import type { SentMessage } from '#shared/records/chat.ts';
import type { CrmClient, CrmLink, CrmOutboxEmail, CrmShare, CustomerSummary } from '#shared/records/crm.ts';
import type { NewEmailResult } from '#shared/records/emails.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type { Ticket } from '#shared/records/tickets.ts';

const server = openTestServer();
// The tests below wait for work from the outgoing queue, such as linking a client to a ticket, so
// the queue has to run first.
beforeAll(() => outgoing.start?.());

/** A team whose Owner, Ann, is an Owner in the CRM too, where Ben is one of the staff. */
async function team() {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann', 'owner'), server.join(organizationId, 'Ben')];
  // Built from the organization's id, so mail of one test cannot land in the mailbox of another.
  const address = `${organizationId}@office.example`;
  const mailbox = { id: makeMailbox(organizationId, undefined, { address }), organizationId, address };
  const crm = makeCrm();
  crm.employ(ann.userId, 'owner');
  crm.employ(ben.userId, 'staff');
  // Connects through the real route, so each test that calls team() also checks that a valid link
  // is accepted.
  expect((await ann.ask<CrmLink>('PUT', '/crm-link', crm.link())).body).toMatchObject({
    status: 'connected',
    organizationName: 'Test company',
  });
  // Returns the id of the first ticket in the list, and so relies on the newest being first. With
  // no ticket at all it gives an empty string, which fails later in the test.
  const receiveFrom = async (from: string) => {
    await receive(mailbox, rawMail({ From: from, Subject: 'No hot water' }));
    const { data } = (await ann.ask<{ data: Ticket[] }>('GET', '/tickets')).body;
    return data[0]?.id ?? '';
  };
  const ticket = async (id: string) => (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body;
  return { organizationId, ann, ben, mailbox, crm, receiveFrom, ticket };
}

test('only a key of the CRM connects it, and for one organization', async () => {
  const { ann, crm } = await team();
  const link = crm.link();
  // Replaces the last three characters, so the key keeps its length and beginning but is not one
  // the CRM gave.
  const wrong = { ...link, key: `${link.key.slice(0, -3)}abc` };
  expect(await ann.ask('PUT', '/crm-link', wrong)).toMatchObject({
    status: 422,
    body: { error: { details: [{ path: 'key' }] } },
  });
  // Nothing is expected to listen on port 9, so the connection fails at once. The message has to
  // name host and port, as a person would look for the mistake there.
  const elsewhere = { ...link, crmUrl: 'http://127.0.0.1:9/' };
  expect(await ann.ask('PUT', '/crm-link', elsewhere)).toMatchObject({
    status: 422,
    body: { error: { message: 'No Halvo CRM answers at 127.0.0.1:9. Check the address.' } },
  });
  // The organization is connected already through team(); connecting it again is allowed.
  expect((await ann.ask('PUT', '/crm-link', link)).status).toBe(200);
  const olga = server.join(server.organization(), 'Olga', 'owner');
  // The same link that just worked for Ann is refused for a second organization.
  expect((await olga.ask('PUT', '/crm-link', link)).status).toBe(422);
  expect((await ann.ask('DELETE', '/crm-link')).status).toBe(204);
  // After the link is gone the route still answers, with a status instead of an error.
  expect((await ann.ask<CrmLink>('GET', '/crm-link')).body.status).toBe('not_connected');
});

test('a customer whom the CRM knows is linked, and what they owe is for those who may see it there', async () => {
  const { ann, ben, crm, receiveFrom, ticket } = await team();
  const client = crm.addClient('Helen Ashworth', 'helen@mail.example');
  crm.addInvoice(client);
  // The sender is written with a capital H while the CRM has it in lower case: the match must not
  // depend on that.
  const id = await receiveFrom('Helen <Helen@mail.example>');
  // The mail is stored before the CRM is asked about its sender, so the client appears a little
  // later.
  await expect
    .poll(async () => (await ticket(id)).client)
    .toMatchObject({ id: client, name: 'Helen Ashworth' });
  // "matched" tells a link made by address from one that a person chose.
  expect((await ticket(id)).events.at(-1)).toMatchObject({
    kind: 'client',
    detail: { to: 'Helen Ashworth', how: 'matched' },
  });
  const customer = async ({ ask }: typeof ann) =>
    (await ask<CustomerSummary>('GET', `/tickets/${id}/customer`)).body;
  // Ann is an Owner in the CRM and sees the sums. They are in minor units: 120,000 stands for
  // 1,200.00, all of it overdue.
  expect(await customer(ann)).toMatchObject({
    moneyHidden: false,
    summary: { tier: { level: 'top' }, money: { owingMinor: 120_000, overdueMinor: 120_000 } },
  });
  const told = await customer(ben);
  expect(told).toMatchObject({ moneyHidden: true, summary: { money: null, payments: null } });
  // The fields are null, but the sum could still slip through elsewhere in the answer, so the
  // whole body is searched for its digits.
  expect(JSON.stringify(told)).not.toContain('120000');
  // The CRM keeps a summary of the ticket, and learns what becomes of it.
  await ann.ask('PATCH', `/tickets/${id}`, { status: 'done' });
  // Polled, as the CRM hears of the change after the request has been answered.
  await expect.poll(() => crm.record('ticket', id)).toMatchObject({ clientId: client, status: 'done' });

  // What somebody chose stays, also when the customer writes again.
  await ann.ask('PUT', `/tickets/${id}/client`, { clientId: null });
  // The match by address is still offered, but as a suggestion: it does not undo the choice of no
  // client.
  expect((await ticket(id)).suggestions).toEqual([{ id: client, name: 'Helen Ashworth' }]);
  // Taking the client away has to reach the CRM as well, or its summary would stay with Helen.
  await expect.poll(() => crm.record('ticket', id)?.clientId).toBeNull();
  expect((await ann.ask('PUT', `/tickets/${id}/client`, { clientId: client })).status).toBe(200);
});

test('of two clients with one address a person has to choose, and a new client is made once', async () => {
  const { ann, crm, receiveFrom, ticket } = await team();
  crm.addClient('Clara', 'clara@mail.example');
  crm.addClient('Clara’s Practice', 'clara@mail.example');
  const id = await receiveFrom('clara@mail.example');
  // Both clients are offered and neither is linked, since the address alone cannot decide.
  await expect.poll(async () => (await ticket(id)).suggestions).toHaveLength(2);
  expect((await ticket(id)).client).toBeNull();

  const other = await receiveFrom('new@mail.example');
  // The clientKey marks both requests below as one and the same creation.
  const create = { create: { name: 'Newcomer', clientKey: 'one-and-the-same' } };
  const made = await ann.ask<Ticket>('PUT', `/tickets/${other}/client`, create);
  // Takes the client off first, so that the equal result below comes from repeating the creation
  // and not from a link that was still there.
  await ann.ask('PUT', `/tickets/${other}/client`, { clientId: null });
  const again = await ann.ask<Ticket>('PUT', `/tickets/${other}/client`, create);
  expect(again.body.client).toEqual(made.body.client);

  // The answer was lost, and they chose another name.
  const renamed = { name: 'Nora Newcomer', clientKey: 'another-name', insteadOf: ['one-and-the-same'] };
  // A new key would normally mean a new client. insteadOf names the earlier key, so the client
  // made with it gets the new name.
  const { body } = await ann.ask<Ticket>('PUT', `/tickets/${other}/client`, { create: renamed });
  expect(body.client?.name).toBe('Nora Newcomer');
  const found = await ann.ask<{ data: CrmClient[] }>('GET', '/crm/clients?q=newcomer');
  // The search word is in both names, so a second client left over from the first attempt would
  // show up here.
  expect(found.body.data.map(({ name }) => name)).toEqual(['Nora Newcomer']);
  await ann.ask('PUT', `/tickets/${other}/client`, { clientId: null });
  // The suggestion, too, has the new name, although the ticket was unlinked in between.
  expect((await ticket(other)).suggestions).toEqual([{ id: body.client?.id, name: 'Nora Newcomer' }]);
});

test('nobody waits twice for a CRM that does not answer', async () => {
  const { organizationId, ann, crm, receiveFrom, ticket } = await team();
  const client = crm.addClient('Helen', 'helen@mail.example');
  const id = await receiveFrom('helen@mail.example');
  await expect.poll(async () => (await ticket(id)).client).not.toBeNull();
  let calls = 0;
  // Accepts each connection, counts it and drops it. A closed port would fail just as well, but
  // could not tell how often somebody tried.
  const dead = createServer((socket) => {
    calls += 1;
    socket.destroy();
  }).listen(0, '127.0.0.1');
  await new Promise((resolve) => {
    dead.once('listening', resolve);
  });
  const { port } = dead.address() as { port: number };
  // Changes the row directly, because the route refuses an address where no CRM answers.
  write(() =>
    run(
      sql`update crmLinks set url = ${`http://127.0.0.1:${port}`} where organizationId = ${organizationId}`,
    ),
  );
  const state = async () => (await ann.ask<CustomerSummary>('GET', `/tickets/${id}/customer`)).body.crm;
  expect(await state()).toBe('unreachable');
  const before = calls;
  // The values are worked out from left to right, so calls is read after both requests. It has not
  // grown: the failure is remembered, also for the ticket itself.
  expect([await state(), (await ticket(id)).crm, calls]).toEqual(['unreachable', 'unreachable', before]);
  // After a little more than a minute the CRM is tried again, which the count below shows.
  passTime(61_000);
  await state();
  expect(calls).toBeGreaterThan(before);
  // Whoever the ticket suggests is known here.
  await ann.ask('PUT', `/tickets/${id}/client`, { clientId: null });
  // The CRM is still dead here. The choice works because the client was linked before and is known
  // on this side.
  expect((await ann.ask('PUT', `/tickets/${id}/client`, { clientId: client })).status).toBe(200);
  dead.close();
});

test('a customer who wrote while the CRM was away is linked once it is back', async () => {
  const { organizationId, ann, crm, receiveFrom, ticket } = await team();
  const client = crm.addClient('Helen', 'helen@mail.example');
  const here = sql`organizationId = ${organizationId}`;
  // Changes the address alone; the key stays valid, so moving back is enough to be connected
  // again.
  const move = (url: string) => write(() => update('crmLinks', { url }, here));
  // The row of the queue that still has to link this ticket; its count of tries shows that one
  // attempt has failed.
  const waiting = () =>
    get<{ tries: number }>(sql`select tries from outgoing where ${here} and kind = 'crm-client-of-ticket'`);
  // Has to happen before the mail arrives, or the customer would be linked at once.
  move('http://127.0.0.1:9');
  const id = await receiveFrom('helen@mail.example');
  await expect.poll(() => waiting()?.tries).toBe(1);
  // Lets the pause after the failure run out, so that the look at the customer can try the CRM
  // again and fail again.
  passTime(61_000);
  // Somebody looks at it meanwhile.
  await ann.ask('GET', `/tickets/${id}/customer`);
  move(crm.link().crmUrl);
  // The first answer tells that it is back.
  await ann.ask('GET', '/crm/clients?q=helen');
  // No time is skipped after the move, so the link has to come from the successful answer above
  // and not from waiting for the next try.
  await expect.poll(async () => (await ticket(id)).client?.id).toBe(client);
});

test('a CRM that stumbles over one client is asked for the others', async () => {
  const { organizationId, ann, crm, receiveFrom, ticket } = await team();
  for (const name of ['helen', 'clara']) crm.addClient(name, `${name}@mail.example`);
  const [helens, claras] = [await receiveFrom('helen@mail.example'), await receiveFrom('clara@mail.example')];
  const clients = async () => [(await ticket(helens)).client, (await ticket(claras)).client];
  // Both need their client before the CRM starts to fail, as the summaries are asked for by
  // client.
  await expect.poll(clients).not.toContain(null);
  // A set, so that asking twice for one path counts once.
  const asked = new Set<string | undefined>();
  // Answers everything with 500. Unlike the dropped connections above, this is a CRM that can be
  // reached but has trouble with a request.
  const stumbling = createHttpServer((request, response) => {
    asked.add(request.url);
    response.writeHead(500).end();
  }).listen(0, '127.0.0.1');
  await once(stumbling, 'listening');
  const { port } = stumbling.address() as { port: number };
  write(() =>
    update('crmLinks', { url: `http://127.0.0.1:${port}` }, sql`organizationId = ${organizationId}`),
  );
  const stateFor = async (id: string) =>
    (await ann.ask<CustomerSummary>('GET', `/tickets/${id}/customer`)).body.crm;
  expect([await stateFor(helens), await stateFor(claras)]).toEqual(['unreachable', 'unreachable']);
  // Two different summary paths, one for each client: trouble with Helen's did not keep Clara's
  // from being asked for.
  expect([...asked].filter((path) => path?.includes('summary'))).toHaveLength(2);
  stumbling.close();
});

test('data from before there was a CRM get its demo clients when the server starts', async () => {
  const ann = server.join(server.organization(), 'Ann', 'owner');
  // Gives the organization the name of the demo company before the start below runs.
  write(() => update('organizations', { name: MARLOW_FINCH }, sql`id = ${ann.organizationId}`));
  // Started by hand, because the data it should fill in were put there by the line before.
  halvoCrm.start?.();
  // The key is made directly for the demo company, since no makeCrm with its link() is used here.
  const link = { crmUrl: 'http://crm.localhost', key: write(() => makeKey(DEMO_CRM)) };
  expect((await ann.ask<CrmLink>('PUT', '/crm-link', link)).body.organizationName).toBe(MARLOW_FINCH);
  const found = await ann.ask<{ data: CrmClient[] }>('GET', '/crm/clients?q=ashworth');
  // The test adds no client itself, so this one can only have come from the start.
  expect(found.body.data).toMatchObject([{ name: 'Helen Ashworth' }]);
});

test('a file is put into the CRM once, also when the answer was lost', async () => {
  const { ann, ben, mailbox, crm } = await team();
  const client = crm.addClient('Helen', 'helen@mail.example');
  // The name of the file has a letter outside ASCII, so filing has to cope with more than plain
  // names.
  const csv = { 'Content-Type': 'text/csv; name=Übersicht.csv', 'Content-Disposition': 'attachment' };
  await receive(mailbox, rawMail({ From: 'helen@mail.example', ...csv }, 'a;b'));
  const { data } = (await ann.ask<{ data: Ticket[] }>('GET', '/tickets')).body;
  // Reads the ticket anew each time, so the checks see what is stored and not what an earlier
  // answer said.
  const attachment = async () =>
    (await ann.ask<Ticket>('GET', `/tickets/${data[0]?.id}`)).body.messages[0]?.attachments[0]?.file;
  const file = await attachment();
  const path = `/files/${file?.id}/crm`;
  const filing = { clientId: client, clientKey: 'the-same-filing' };
  const first = await ann.ask<FileInfo>('POST', path, filing);
  expect(first.body.crm?.url).toContain(client);
  // Same key and same client: the repeat gets the first result instead of a second document.
  expect((await ann.ask<FileInfo>('POST', path, filing)).body.crm).toEqual(first.body.crm);
  const otherClient = { ...filing, clientId: crm.addClient('Ines', 'ines@mail.example') };
  // The same key for another client is no repeat, and must not be answered as if it had worked.
  // The next check shows that the first filing still stands.
  expect((await ann.ask('POST', path, otherClient)).status).toBe(409);
  expect((await attachment())?.crm).toEqual(first.body.crm);
  // Without any key, and from another person, the file counts as already filed, and the message
  // says so.
  const refused = await ben.ask<{ error: { message: string } }>('POST', path, { clientId: client });
  expect([refused.status, refused.body.error.message]).toEqual([409, 'This file is already in Halvo CRM.']);
});

test('a record that a page of the CRM shares goes with words, in its own organization alone', async () => {
  const { ann, crm } = await team();
  const client = crm.addClient('Helen', 'helen@mail.example');
  const shared = shareToken(crm.company, 'document', await crm.addDocument(client, 'Plan'));
  const { body: share } = await ann.ask<CrmShare>('POST', '/crm/shares/redeem', { token: shared?.token });
  // The document comes with its file, which by now is also kept on this side.
  expect(share).toMatchObject({
    card: { title: 'Plan', subtitle: 'Helen' },
    file: { name: 'Plan.txt', size: 4 },
  });
  // Sends the sealed token and not the card, as the message route opens it with cardOf.
  const say = (person: typeof ann, conversation: string) =>
    person.ask<SentMessage>('POST', `/chat/conversations/${conversation}/messages`, {
      text: 'Look',
      crmCard: share.cardToken,
      clientKey: crypto.randomUUID(),
    });
  expect((await say(ann, makeConversation([ann]))).body).toMatchObject({ text: 'Look', crmCard: share.card });
  const olga = server.join(server.organization(), 'Olga', 'owner');
  // Olga writes in a conversation of her own, so the refusal is about the token, which belongs to
  // Ann's organization.
  expect((await say(olga, makeConversation([olga]))).status).toBe(422);
});

test('a quote leaves with a ticket, which comes back when the client says yes', async () => {
  const { ann, mailbox, crm, ticket } = await team();
  const client = crm.addClient('Helen', 'helen@mail.example');
  const quoteId = crm.addQuote(client);
  // The CRM takes shorter names than people may have.
  write(() => update('users', { displayName: 'Ann '.repeat(50).trim() }, sql`id = ${ann.userId}`));
  // From now on it knows us by another key.
  expect((await ann.ask('PUT', '/crm-link', crm.link())).status).toBe(200);
  // The CRM prepares the email and keeps it in its outbox; the id is what opening, sending and
  // cancelling refer to.
  const emailId = await prepareEmail('quote', quoteId, { userId: ann.userId, name: 'Ann' });
  const { body: opened } = await ann.ask<CrmOutboxEmail>('POST', `/crm/outbox/${emailId}/open`);
  const { item, file } = opened;
  expect(item).toMatchObject({ mailboxId: mailbox.id, kind: 'quote', buttons: [{ label: 'Accept' }, {}] });
  // Built from what opening returned, as the browser would do it. The clientKey is what marks a
  // second sending as a repeat.
  const email = {
    mailboxId: mailbox.id,
    to: item.to,
    subject: item.subject,
    text: item.text,
    fileIds: [file.id],
    crmClientId: client,
    clientKey: crypto.randomUUID(),
  };
  const send = (given: object) => ann.ask<NewEmailResult>('POST', `/crm/outbox/${emailId}/send`, given);
  const sent = await send(email);
  const id = sent.body.ticket?.id ?? '';
  // The answer was lost, and then another window tries.
  expect((await send(email)).body).toEqual(sent.body);
  // Another key means another attempt, and the email has already left, so it is refused instead of
  // sent twice.
  expect((await send({ ...email, clientKey: crypto.randomUUID() })).status).toBe(409);
  expect((await ann.ask('POST', `/crm/outbox/${emailId}/open`)).status).toBe(409);
  // Cancelling too late is no error: the answer says that it was sent, so the CRM's page can show
  // that.
  expect((await ann.ask('POST', `/crm/outbox/${emailId}/cancel`)).body).toEqual({ sent: true });
  const first = await ticket(id);
  // The ticket waits for the client from the start, because the first message in it is ours.
  expect(first).toMatchObject({ status: 'waiting', category: { name: 'Quote sent' } });
  await expect.poll(async () => (await ticket(id)).client).toMatchObject({ id: client, name: 'Helen' });
  // The button of the outbox email has become a link in the HTML, with the answer in its address.
  expect(first.messages[0]?.html).toMatch(/<a href="http:\/\/crm\.localhost[^"]+answer=accepted"/);
  await expect.poll(() => crm.record('email', emailId)?.outcome).toEqual({ ok: true, ticketId: id });
  // Arrives although Ann's display name is now 199 characters long, 50 times "Ann " without the
  // last space.
  await expect.poll(() => crm.record('ticket', id)?.lastReply?.byUserId).toBe(ann.userId);

  const quote = crm.record('quote', quoteId);
  if (!quote) throw new Error('The quote is gone.');
  // Without a name, the sentence in the ticket falls back to the client's name, or to "The
  // client".
  const answer = { kind: 'accepted', name: null, note: 'When can you start?' } as const;
  expect(await answerQuote(quote, answer)).toBe(true);
  const back = await ticket(id);
  // The answer lands in the ticket the quote left with, and turns it from waiting to needs_reply.
  // The note is looked for as a part of the text, since a sentence about the quote stands before
  // it.
  expect([back.status, back.messages.at(-1)]).toMatchObject([
    'needs_reply',
    {
      via: 'crm',
      from: { email: 'helen@mail.example' },
      text: expect.stringContaining('When can you start?'),
    },
  ]);
  // An empty object would also break the rule for answers; 401 shows that the key is checked
  // first.
  const stranger = await server.fetch('/api/crm/quote-answers', { method: 'POST', body: '{}' });
  expect(stranger.status).toBe(401);
  // This row is what a repeated answer would be recognized by.
  expect(get(sql`select 1 from crmAnswers where ticketId = ${id}`)).toBeDefined();
});
