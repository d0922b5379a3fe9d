/*
 * Sends e-mails through a test server and checks what becomes of their tickets: which rules file
 * them, who gets them, and what a later reply may still change. Each test starts with an
 * organization of its own from `company`, sets up rules and assignment over the API as its owner,
 * then reads the tickets back. The steps within a test build on one another, because open tickets,
 * turns and match counts carry over from one e-mail to the next.
 */
import { expect, test } from 'vitest';
import { fromNow } from '#server/core/clock.ts';
import { get, sql } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox, rawMail, receive } from '#server/domains/mail/public/testing.ts';
import type { SharedOut, SortingRule, Ticket, TicketListItem } from '#shared/records/tickets.ts';
import type { NewSortingRule, RuleActions, RuleCondition } from '#shared/rules/sorting-rules.ts';
import { DAY_MS, HOUR_MS } from '#shared/vocabulary/durations.ts';
import { makeTicket } from '../public/testing.ts';

const server = openTestServer();

/** A company whose owner sets things up, and the e-mails that reach it. */
function company() {
  const organizationId = server.organization();
  const olga = server.join(organizationId, 'Olga', 'owner');
  const mailboxId = makeMailbox(organizationId);
  // For setup that has to succeed: a refusal fails the test here, not later as a puzzling ticket.
  // Requests that are meant to be refused go through `olga.ask` instead.
  const set = async (method: string, path: string, body: object) => {
    const { status, body: answer } = await olga.ask<{ id: string; name: string }>(method, path, body);
    expect(status).toBeLessThan(300);
    return answer;
  };
  return {
    organizationId,
    olga,
    mailboxId,
    set,
    rule: (name: string, words: string, actions: RuleActions, more: Partial<NewSortingRule> = {}) => {
      const conditions: RuleCondition[] = [{ field: 'subject_or_body', op: 'has_any_word', value: words }];
      return set('POST', '/rules', { name, conditions, actions, ...more });
    },
    category: async (name: string) => (await set('POST', '/categories', { name })).id,
    /** Answers the ticket that it is on. */
    mail: async (
      subject: string,
      headers: Record<string, string> = {},
      text?: string,
      mailbox = mailboxId,
    ) => {
      const receiver = { id: mailbox, organizationId, address: 'service@test.example' };
      await receive(receiver, rawMail({ Subject: subject, ...headers }, text));
      const { body } = await olga.ask<{ data: TicketListItem[] }>('GET', '/tickets?view=all');
      // Relies on the list putting the ticket that was just written to first, and on this view
      // holding spam too.
      const id = body.data[0]?.id ?? '';
      return (await olga.ask<Ticket>('GET', `/tickets/${id}`)).body;
    },
  };
}

/**
 * Cuts events down to what the tests compare; null stands where the detail names no `to`.
 */
const told = ({ events }: Ticket) =>
  events.map(({ kind, rule, detail }) => [kind, rule, 'to' in detail ? detail.to : null]);

test('rules file a new ticket in their order; what is left goes round the team', async () => {
  const { organizationId, olga, set, rule, category, mail } = company();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const reader = server.join(organizationId, 'Rea', 'read_only');
  const billing = await category('Billing');
  await rule('Billing', 'invoice, refund', { categoryId: billing, assigneeMembershipId: ben.membershipId });
  await rule('Junk', 'lottery', { status: 'spam' });
  // Rea stands first in the team but may only read, so no ticket below may reach her.
  const teamMembershipIds = [reader, ann, ben].map(({ membershipId }) => membershipId);
  await set('PATCH', '/varno-settings', { assignment: 'share_evenly', teamMembershipIds });

  const refund = await mail('My refund');
  expect(refund).toMatchObject({ category: { name: 'Billing' }, assignee: { name: 'Ben' } });
  expect(told(refund)).toEqual([
    ['created', null, null],
    ['rule', 'Billing', null],
    ['category', 'Billing', 'Billing'],
    ['assigned', 'Billing', 'Ben'],
  ]);
  // Ben starts with the refund, so Ann, who has none, is next. At one each it goes to Ben, whose
  // turn was longer ago; then Ann has one against his two.
  const others = [await mail('No hot water'), await mail('A leak'), await mail('Another leak')];
  expect(others.map(({ assignee }) => assignee?.name)).toEqual(['Ann', 'Ben', 'Ann']);
  expect(others[0]?.events.at(-1)).toMatchObject({ kind: 'assigned', detail: { to: 'Ann', how: 'shared' } });

  // Neither spam nor automatic mail takes up anybody's turn, although the team shares evenly.
  expect(await mail('You won the lottery')).toMatchObject({ status: 'spam', assignee: null });
  const newsletter = await mail('News', { 'Auto-Submitted': 'auto-generated' });
  expect(newsletter).toMatchObject({ automatic: true, assignee: null });
  const { body } = await olga.ask<{ data: SortingRule[] }>('GET', '/rules');
  // One each: the refund for Billing, the lottery for Junk. The e-mails that no rule matched count
  // for neither.
  expect(body.data.map(({ matched }) => matched)).toEqual([1, 1]);
});

test('a rule whose category and person are gone still does the rest', async () => {
  const { olga, organizationId, set, rule, category, mail } = company();
  // Gil can't be given tickets as he may only read, yet the rule that names him is accepted.
  const gil = server.join(organizationId, 'Gil', 'read_only');
  const gone = await category('Gone');
  const actions = { categoryId: gone, assigneeMembershipId: gil.membershipId, priority: 'high' } as const;
  // `keepChecking` lets the next rule see the same e-mail. The first one's priority stands, and
  // the second fills in the category that the first could no longer give.
  await rule('Leaks', 'leak', actions, { keepChecking: true });
  await rule('Later', 'leak', { priority: 'low', categoryId: await category('Later') });
  await olga.ask('DELETE', `/categories/${gone}`);
  // With sharing off, an empty assignee shows that the rule itself gave the ticket to nobody.
  await set('PATCH', '/varno-settings', { assignment: 'none' });
  expect(await mail('A leak')).toMatchObject({
    priority: 'high',
    category: { name: 'Later' },
    assignee: null,
  });
});

test('on replies, rules only fill in what is missing, and read no quotes', async () => {
  const { olga, rule, category, mail } = company();
  const categoryId = await category('Billing');
  const always = { runsOn: 'every_customer_email' } as const;
  await rule('Billing', 'invoice', { categoryId, priority: 'high', status: 'done' }, always);
  // Without the word “invoice” the rule passes this one by, so the category is still missing when
  // the replies come.
  const first = await mail('A question', { 'Message-ID': '<first@mail.example>' });
  const answering = { 'In-Reply-To': '<first@mail.example>' };
  // The word stands in a quoted line only, so the rule must not match.
  const quoting = 'Thank you\n\n> We can send an invoice.\n> Or not.';
  expect(await mail('Re: A question', answering, quoting)).toMatchObject({ id: first.id, category: null });

  // A priority that a person chose counts as filled in, so the rule's `high` must not replace it.
  await olga.ask('PATCH', `/tickets/${first.id}`, { priority: 'low' });
  const sorted = await mail('Re: A question', answering, 'Please send the invoice.');
  // Only the category was missing. The rule's `done` is left out as well, since the customer's new
  // e-mail still needs a reply.
  expect(sorted).toMatchObject({ category: { name: 'Billing' }, priority: 'low', status: 'needs_reply' });
  const again = await mail('Re: A question', answering, 'The invoice?');
  // The third e-mail has the word too, but nothing is left to fill in: no second event, and
  // `matched` stays at 1.
  expect(again.events.filter(({ kind }) => kind === 'rule')).toHaveLength(1);
  const { body } = await olga.ask<{ data: SortingRule[] }>('GET', '/rules');
  expect(body.data[0]?.matched).toBe(1);
});

test('on replies, what somebody undid stays undone', async () => {
  const { olga, rule, category, mail } = company();
  const actions = {
    categoryId: await category('Leaks'),
    priority: 'urgent',
    assigneeMembershipId: olga.membershipId,
  } as const;
  await rule('Leaks', 'leak', actions, { runsOn: 'every_customer_email' });
  const { id } = await mail('A leak', { 'Message-ID': '<leak@mail.example>' });
  // These are the values of a ticket that was never filed. The reply says “leak” again, so only
  // what is remembered of the undoing can keep the rule from filling them in anew.
  const undone = { categoryId: null, priority: 'normal', assigneeMembershipId: null };
  expect((await olga.ask('PATCH', `/tickets/${id}`, undone)).status).toBe(200);
  const again = await mail('Re: A leak', { 'In-Reply-To': '<leak@mail.example>' }, 'The leak is dry.');
  expect(again).toMatchObject({ id, category: null, priority: 'normal', assignee: null });
});

test('a mailbox gives its tickets to whom it names, for as long as they see it', async () => {
  const { organizationId, olga, set, mail } = company();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  // Only Olga and Ann see this mailbox, which is why naming Ben for it is refused with 422.
  const own = makeMailbox(organizationId, [olga, ann]);
  const assign = (body: object) => olga.ask('PUT', `/mailboxes/${own}/assignment`, body);
  expect((await assign({ mode: 'one', membershipId: ben.membershipId })).status).toBe(422);
  await set('PUT', `/mailboxes/${own}/assignment`, { mode: 'one', membershipId: ann.membershipId });
  const ticket = await mail('Hello', {}, undefined, own);
  expect(ticket.assignee?.name).toBe('Ann');
  // `mailbox` instead of `shared` tells that the mailbox named one person and no turn was taken.
  expect(ticket.events.at(-1)?.detail).toEqual({ to: 'Ann', how: 'mailbox' });
});

test('what waits with nobody is shared out, but for mailboxes that give nothing away', async () => {
  const { organizationId, olga, set, mailboxId } = company();
  const ann = server.join(organizationId, 'Ann');
  const byHand = makeMailbox(organizationId);
  await set('PUT', `/mailboxes/${byHand}/assignment`, { mode: 'none' });
  // Ann is the whole team, so whatever is shared out below goes to her and can be counted.
  await set('PATCH', '/varno-settings', {
    assignment: 'share_evenly',
    teamMembershipIds: [ann.membershipId],
  });
  const old = makeTicket(organizationId, { mailboxId }, { at: fromNow(-DAY_MS) });
  for (const mailbox of [mailboxId, mailboxId, byHand]) makeTicket(organizationId, { mailboxId: mailbox });
  const since = fromNow(-HOUR_MS);
  const path = `/tickets/share-unassigned?since=${encodeURIComponent(since)}`;
  // The two in the shared mailbox and the one in `byHand`; the ticket from yesterday came before
  // `since`. Counting doesn't ask whether anybody would take them, so the POST then leaves the one
  // in `byHand`.
  expect((await olga.ask('GET', path)).body).toEqual({ waiting: 3 });
  expect((await olga.ask<SharedOut>('POST', '/tickets/share-unassigned', { since })).body).toEqual({
    shared: 2,
    left: 1,
  });
  expect((await olga.ask<Ticket>('GET', `/tickets/${old}`)).body.assignee).toBeNull();

  // Whoever gets many at once is told of the first few; the others wait in their list.
  for (let place = 0; place < 30; place += 1) makeTicket(organizationId, { mailboxId });
  await olga.ask('POST', '/tickets/share-unassigned', { since });
  const { membershipId } = ann;
  // A silent assignment still puts a notification in her list: 2 from the first round and 30 from
  // the second.
  expect(get(sql`select count(*) as n from notifications where membershipId = ${membershipId}`)).toEqual({
    n: 32,
  });
  // Pushes stop after five in each round, and the count begins anew with each request: 2 from the
  // first and 5 of the 30 make 7.
  expect(
    get(sql`select count(*) as n from jobs where job = 'push-news' and instr(data, ${membershipId}) > 0`),
  ).toEqual({ n: 7 });
  // Sharing out takes the right to manage, which Ann as an ordinary member lacks.
  expect((await ann.ask('POST', '/tickets/share-unassigned', {})).status).toBe(403);
});
