/*
 * Checks the review from outside: tickets are put straight into a test server, then the review is
 * asked for and its groups are compared. One server serves all four tests, and each calls `team()`
 * for an organization of its own, so tickets of one test stay out of another's review. Several
 * expected lists are in a fixed order, so the order in which tickets are made, or how old they
 * are, is part of what is tested. Dismissals, rules, snoozes and reminders go through the same
 * requests that a page would send.
 */
import { expect, test } from 'vitest';
import { fromNow } from '#server/core/clock.ts';
import { sql, update, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { putAiDraft } from '#server/domains/tickets/public/drafting.ts';
import { addTestMessage, makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { QimoReview } from '#shared/records/qimo-reviews.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import type { ReviewKind } from '#shared/vocabulary/qimo-reviews.ts';

const server = openTestServer();

/**
 * Ann joins as owner and Ben without a named role, and the tests lean on that difference: rules
 * are proposed to Ann but not to Ben.
 */
function team() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann Lee', 'owner');
  const ben = server.join(organizationId, 'Ben Ross');
  const mailboxId = makeMailbox(organizationId);
  // `more` is spread after the defaults, so a test can replace even the mailbox, as the one about
  // owners does with `annsOwn`.
  const from = (customerEmail: string, more = {}, message = {}) =>
    makeTicket(organizationId, { mailboxId, customerEmail, customerName: null, ...more }, message);
  /** The team answered, and then the customer wrote this. */
  const answered = (text: string, more = {}, answer = 'We come on Tuesday.') => {
    const id = from('tom@lakeside.example', { customerName: 'Tom Hill', ...more });
    addTestMessage(id, { kind: 'out', text: answer, authorId: ben.membershipId });
    addTestMessage(id, { text });
    return id;
  };
  const review = async (who = ann, scope = 'team') =>
    (await who.ask<QimoReview>('GET', `/ketto-ai/review?scope=${scope}`)).body;
  // A missing group and an empty one both give an empty list here.
  const listed = async (kind: ReviewKind, who = ann, scope = 'team') =>
    (await review(who, scope)).groups.find((group) => group.kind === kind)?.items ?? [];
  const idsIn = async (kind: ReviewKind, who = ann, scope = 'team') =>
    (await listed(kind, who, scope)).map(({ ticket }) => ticket.id);
  return { organizationId, ann, ben, from, answered, review, listed, idsIn };
}

test('a thank-you is finished when it is all that the customer wrote since the answer', async () => {
  const { ann, ben, from, answered, listed, idsIn } = team();
  const withBen = { assigneeId: ben.membershipId };
  const thanks = answered('Thanks Ben!', withBen);
  answered('Thanks, but it still leaks', withBen);
  // Two messages follow the answer, and the first still complains, so the later thanks must not
  // finish the ticket.
  const twice = answered('It still leaks', withBen);
  addTestMessage(twice, { text: 'Thanks!' });
  // Here the team's answer was a question, so the thank-you leaves it open and is expected as
  // uncertain.
  const asked = answered('Thank you!', withBen, 'When can we come?');
  // Nobody has answered them.
  from('eve@other.example', withBen, { text: 'Thank you!' });
  const found = await listed('thanks');
  expect(found.map(({ ticket, uncertain, quote }) => [ticket.id, uncertain, quote])).toEqual([
    [asked, true, 'Thank you!'],
    [thanks, false, 'Thanks Ben!'],
  ]);
  // Both tickets are with Ben, so Ann's own scope is empty while the team's shows them to her.
  expect(await idsIn('thanks', ann, 'mine')).toEqual([]);
  expect(await idsIn('thanks', ben, 'mine')).toHaveLength(2);

  // Whoever changes it is not undone by a page that has not seen that.
  const version = found[1]?.version ?? '';
  const close = () =>
    ann.ask('POST', '/tickets/bulk', { ids: [thanks], action: 'done', versions: { [thanks]: version } });
  // The version was read before this change, so closing with it must count 0 changed tickets.
  await ben.ask('PATCH', `/tickets/${thanks}`, { priority: 'high' });
  expect((await close()).body).toMatchObject({ changed: 0 });

  expect(
    (await ben.ask('POST', '/ketto-ai/review/dismiss', { ticketId: asked, kind: 'no_action' })).status,
  ).toBe(204);
  expect(await idsIn('thanks')).toEqual([thanks]);
  // An owner elsewhere gets 404 for the ticket, since that role counts only in her own
  // organization.
  const stranger = server.join(server.organization(), 'Olga', 'owner');
  expect(
    (await stranger.ask('POST', '/ketto-ai/review/dismiss', { ticketId: thanks, kind: 'no_action' })).status,
  ).toBe(404);
});

test('spam is what its sender is known for, and a rule hits nobody else', async () => {
  const { ann, ben, from, review, idsIn } = team();
  const spam = { status: 'spam' };
  // Two addresses at win.example, one at shop.example and two at gmail.com, so that each way of
  // choosing a rule comes up once.
  for (const sender of ['a@win.example', 'b@win.example', 'c@shop.example', 'd@gmail.com', 'e@gmail.com']) {
    from(sender, spam);
  }
  // One e-mail that is not spam keeps shop.example from getting a rule against the whole domain.
  from('sales@shop.example', { status: 'done' });
  const [win, shop, free] = [from('a@win.example'), from('c@shop.example'), from('d@gmail.com')];
  from('eve@other.example');
  const { groups, canMakeRules } = await review();
  const group = groups.find(({ kind }) => kind === 'spam');
  expect(canMakeRules).toBe(true);
  expect(
    group?.items.map(({ ticket, uncertain, evidence }) => [ticket.id, uncertain, evidence.length]),
  ).toEqual([
    [free, false, 1],
    [shop, false, 1],
    [win, false, 1],
  ]);
  // Matches come newest first, so `false` is the new ticket and each `true` one marked before. The
  // rule for win.example catches both addresses there, hence three. Each sender has one suggested
  // ticket, so the address decides the order of the rules.
  expect(
    group?.rules.map(({ sender, exists, matches }) => [sender, exists, matches.map(({ spam }) => spam)]),
  ).toEqual([
    ['win.example', false, [false, true, true]],
    ['c@shop.example', false, [false, true]],
    ['d@gmail.com', false, [false, true]],
  ]);
  // The proposed conditions are posted as they came, which shows that a proposal is recognized as
  // existing once somebody accepts it.
  const { rules = [] } = group ?? {};
  await ann.ask('POST', '/rules', {
    name: 'Spam',
    conditions: rules[0]?.conditions,
    actions: { status: 'spam' },
  });
  const again = (await review()).groups.find(({ kind }) => kind === 'spam');
  expect(again?.rules.map(({ exists }) => exists)).toEqual([true, false, false]);
  // Of a sender whom somebody called legitimate, nothing is suspected any more.
  await ben.ask('POST', '/ketto-ai/review/dismiss', { ticketId: shop, kind: 'spam' });
  // Written after the dismissal, so this shows that it holds for the sender and not just for the
  // one ticket.
  from('c@shop.example');
  expect(await idsIn('spam')).toEqual([free, win]);
  expect((await review(ben)).groups.find(({ kind }) => kind === 'spam')?.rules).toEqual([]);
});

test('what nobody has goes to whoever answered its sender before and can have it', async () => {
  const { organizationId, ann, ben, from, review, listed, idsIn } = team();
  // A finished ticket whose message went out from that member, which is what counts as having
  // answered the sender.
  const answeredBy = (sender: string, { membershipId: authorId }: typeof ben, more = {}) =>
    from(sender, { status: 'done', ...more }, { kind: 'out', authorId });
  // Tom was answered twice by Ben and once by Ann, so Ben is proposed. Kim has one answer from
  // each, and a tie belongs in `owners_unclear`.
  answeredBy('tom@lakeside.example', ben);
  answeredBy('tom@lakeside.example', ben);
  answeredBy('tom@lakeside.example', ann);
  answeredBy('kim@lakeside.example', ben);
  answeredBy('kim@lakeside.example', ann);
  const [tom, kim] = [from('tom@lakeside.example'), from('kim@lakeside.example')];
  from('tom@lakeside.example', { assigneeId: ann.membershipId });
  from('new@other.example');
  // Only Ann is in this mailbox. Ben answered Tom more often but cannot have the ticket, so Ann is
  // the one candidate left.
  const annsOwn = makeMailbox(organizationId, [ann]);
  const closed = from('tom@lakeside.example', { mailboxId: annsOwn });
  const owners = await listed('owners');
  expect(
    owners.map(({ ticket, owner, candidates }) => [
      ticket.id,
      owner?.person.name,
      candidates.map(({ handled }) => handled),
    ]),
  ).toEqual([
    [tom, 'Ben Ross', [2, 1]],
    [closed, 'Ann Lee', [1]],
  ]);
  expect(await idsIn('owners_unclear')).toEqual([kim]);
  // Ben does not see that mailbox, and whatever is with nobody is not his.
  expect(await idsIn('owners', ben)).toEqual([tom]);
  // With the scope `mine` no owners are looked for, so there are no people to choose from either.
  expect((await review(ben, 'mine')).people).toEqual([]);
});

test('drafts, and what waits, sleeps or carries a reminder', async () => {
  const { ann, ben, from, review, idsIn } = team();
  // `seenRow` is far above any message row of the test, so the draft counts as up to date; the
  // case with 0 is older than the customer's message.
  const draft = {
    noReply: false,
    confident: true,
    clientRecords: false,
    savedReply: null,
    checks: [],
    seenRow: 1e15,
    text: 'Hello',
  };
  const drafted = (more = {}) => {
    const id = from('tom@lakeside.example', { assigneeId: ann.membershipId });
    write(() => putAiDraft(id, { ...draft, ...more }, {}));
    return id;
  };
  const [sure, unsure, outdated, none] = [
    drafted(),
    drafted({ confident: false }),
    drafted({ seenRow: 0 }),
    drafted({ noReply: true }),
  ];
  expect((await idsIn('drafts')).toSorted()).toEqual([sure, none].toSorted());
  expect((await idsIn('drafts_check')).toSorted()).toEqual([unsure, outdated].toSorted());

  // 9e8 ms are about ten days and 9e7 ms are 25 hours. `later` is made and snoozed before `soon`,
  // so the expected order can only come from the time of waking.
  const long = from('a@a.example', { status: 'waiting' }, { at: fromNow(-9e8) });
  const short = from('b@b.example', { status: 'waiting' });
  const [later, soon] = [from('c@c.example'), from('d@d.example')];
  await ben.ask('PUT', `/tickets/${later}/snooze`, { until: fromNow(9e8) });
  await ben.ask('PUT', `/tickets/${soon}/snooze`, { until: fromNow(9e7) });
  await ben.ask('POST', `/tickets/${short}/reminders`, { at: fromNow(9e7) });
  expect(await idsIn('waiting_customer')).toEqual([long, short]);
  expect(await idsIn('snoozed')).toEqual([soon, later]);
  // A reminder is personal: Ben set it, so Ann's list stays empty although she sees the ticket.
  expect([await idsIn('reminders'), await idsIn('reminders', ben)]).toEqual([[], [short]]);

  const old = from('e@e.example', {}, { at: fromNow(-5 * DAY_MS) });
  // The urgent ticket was written just now and still comes before the one that has waited five
  // days. Its wait is under two days, so its text names no number.
  write(() => update('tickets', { priority: 'urgent' }, sql`id = ${sure}`));
  expect((await review()).exceptions.map(({ item: { ticket, reason } }) => [ticket.id, reason])).toEqual([
    [sure, 'Urgent: the customer waits for an answer'],
    [old, 'The customer has waited for 5 days'],
  ]);
});
