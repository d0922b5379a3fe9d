/*
 * Plays through what happens to somebody's work after they leave: who holds it in the meantime,
 * what a successor gets, and what the person finds on coming back. Most tests remove Cleo through
 * the members route and then hand over to Dan, and left() prepares the fullest case of this. The
 * order matters throughout, since a handover needs a membership that has ended, and messages count
 * differently before and after that moment. Background jobs run just in the test that starts them,
 * so the others see what happens within the request itself.
 */
import { expect, test } from 'vitest';
import { now } from '#server/core/clock.ts';
import { all, run, sql, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { makeMailbox, rawMail, receive } from '#server/domains/mail/public/testing.ts';
import { joinOrganization } from '#server/domains/people/public/join-organization.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { ChatSidebar, Conversation, MessagePage } from '#shared/records/chat.ts';
import type { VavadoSettings } from '#shared/records/settings.ts';
import type { FormerMember } from '#shared/records/team.ts';
import type { SortingRule, Ticket } from '#shared/records/tickets.ts';

const server = openTestServer();

/** Cleo worked in a mailbox of her own, two channels and two conversations, and had three tickets. */
async function left() {
  const organizationId = server.organization('Tea house');
  const join = (name: string, role?: 'owner' | 'read_only' | 'guest') =>
    server.join(organizationId, name, role);
  const [ann, ben, cleo, dan] = [join('Ann', 'owner'), join('Ben'), join('Cleo'), join('Dan')];
  const mailbox = makeMailbox(organizationId, [cleo, ben]);
  const tickets = [makeTicket(organizationId), makeTicket(organizationId, { mailboxId: mailbox })];
  const done = makeTicket(organizationId);
  // Cleo takes the tickets herself, so they are hers in the same way as in daily use.
  const assign = (id: string, more = {}) =>
    cleo.ask('PATCH', `/tickets/${id}`, { assigneeMembershipId: cleo.membershipId, ...more });
  await Promise.all(tickets.map((id) => assign(id)));
  // The finished ticket is kept apart from the other two: it is not counted as open, and it keeps
  // her name after she has left.
  await assign(done, { status: 'done' });

  const open = makeConversation([ann, cleo], { name: 'open' });
  const plans = makeConversation([ben, cleo], { name: 'plans', private: true });
  const direct = makeConversation([ben, cleo], { kind: 'direct' });
  const group = makeConversation([ann, ben, cleo], { kind: 'group' });
  // A direct conversation with nobody else in it, which serves as her own notes.
  const notes = makeConversation([cleo], { kind: 'direct' });
  // The message shows later who can read what she wrote. It has to be sent before she is removed.
  await Promise.all([direct, group, notes, plans].map((id) => say(cleo, id, 'Only for you')));
  await ann.ask('DELETE', `/organization/members/${cleo.membershipId}`);
  // Takes a person as join() answers them, so it can also be passed straight to map().
  const handOver = ({ membershipId }: typeof ann) =>
    ann.ask('POST', `/team/former/${cleo.membershipId}/handover`, { toMembershipId: membershipId });
  const former = async () => (await ann.ask<{ data: FormerMember[] }>('GET', '/team/former')).body.data;
  return {
    organizationId,
    join,
    ann,
    ben,
    cleo,
    dan,
    tickets,
    done,
    open,
    plans,
    direct,
    group,
    notes,
    handOver,
    former,
  };
}

/**
 * Takes anybody with an ask function, and so shows the same conversation through the eyes of
 * different people.
 */
const pageOf = async ({ ask }: { ask: ReturnType<typeof server.asking> }, id: string) =>
  (await ask<MessagePage>('GET', `/chat/conversations/${id}/messages`)).body;

test('what somebody leaves behind stands with nobody, and goes to whoever takes their seat', async () => {
  const { ann, ben, dan, tickets, open, plans, direct, group, notes, handOver, former } = await left();
  const [first = '', second = ''] = tickets;
  const assignee = async ({ ask }: typeof ann, id: string) =>
    (await ask<Ticket>('GET', `/tickets/${id}`)).body.assignee;
  expect(await assignee(ann, first)).toBeNull();
  // Two open tickets, the channels open and plans, and the direct conversation with Ben. The group
  // does not count because Ann and Ben go on with it, and neither do the notes, which were for
  // nobody else.
  const waits = { openTickets: 2, channels: 2, conversations: 1, mailboxes: 1, handedOver: null };
  expect(await former()).toMatchObject([{ name: 'Cleo', ...waits }]);

  // The handover gives exactly the numbers that were shown as waiting.
  const given = { tickets: 2, mailboxes: 1, channels: 2, conversations: 1 };
  expect((await handOver(dan)).body).toEqual(given);
  // The answer may have been lost.
  expect((await handOver(dan)).body).toEqual(given);
  expect(await assignee(dan, first)).toMatchObject({ name: 'Dan' });
  expect(await assignee(dan, second)).toMatchObject({ name: 'Dan' });
  // Nothing waits any more, but the entry stays and tells who took over.
  expect(await former()).toMatchObject([
    { openTickets: 0, channels: 0, conversations: 0, mailboxes: 0, handedOver: { to: { name: 'Dan' } } },
  ]);

  const side = (await dan.ask<ChatSidebar>('GET', '/chat/sidebar')).body;
  // Dan is now in both channels, also in the private one, where he can write like any other
  // member.
  expect(side.channels.map(({ title }) => title)).toEqual(['open', 'plans']);
  expect(side.direct.map(({ title }) => title)).toEqual(['Ben, Cleo']);
  expect((await say(dan, plans, 'Hello')).status).toBe(200);
  const read = await pageOf(dan, direct);
  // Her words keep her name. Dan can read the conversation but not write in it, so Ben is never
  // answered by somebody he did not write to.
  expect(read.messages).toMatchObject([{ text: 'Only for you', author: { name: 'Cleo' } }]);
  expect(read.conversation).toMatchObject({ handedOver: true, can: { post: false, addMembers: false } });
  expect((await say(dan, direct, 'Hello')).status).toBe(403);
  // Nobody who could answer is left there.
  expect((await pageOf(ben, direct)).conversation).toMatchObject({ title: 'Cleo', can: { post: false } });
  expect((await say(ben, direct, 'Hello')).status).toBe(403);
  // What others go on with, and what was for nobody else.
  const closed = [group, notes].map((id) => dan.ask('GET', `/chat/conversations/${id}/messages`));
  // The group goes on without her and the notes were hers alone, so Dan is told that neither
  // exists.
  expect((await Promise.all(closed)).map(({ status }) => status)).toEqual([404, 404]);
  expect((await say(ben, group, 'Still here')).status).toBe(200);
  // Ann and Dan: he has taken Cleo's place in the channel and was not added beside her.
  expect((await pageOf(ann, open)).conversation.memberCount).toBe(2);
});

test('a second hand-over gives what is left, and nobody gets what they cannot work with', async () => {
  const { ann, ben, dan, tickets, join, handOver, former } = await left();
  // Somebody who can just read, or a guest, could not work on the tickets. Both are refused, and
  // nothing is handed over by it.
  const refused = [join('Rita', 'read_only'), join('Gus', 'guest')].map(handOver);
  expect((await Promise.all(refused)).map(({ status }) => status)).toEqual([422, 422]);
  // One of the two tickets gets a new assignee before the handover, so one is left to give and Ben
  // keeps his.
  await ann.ask('PATCH', `/tickets/${tickets[0]}`, { assigneeMembershipId: ben.membershipId });
  expect((await handOver(dan)).body).toMatchObject({ tickets: 1 });
  // Dan has everything already. A second successor gets what is still left, which is nothing, and
  // does not take anything from the first.
  expect((await handOver(ben)).body).toEqual({ tickets: 0, mailboxes: 0, channels: 0, conversations: 0 });
  // An empty second handover does not replace the name of the first successor.
  expect(await former()).toMatchObject([{ handedOver: { to: { name: 'Dan' } } }]);
});

test('the tickets of a private mailbox that was removed are for the first successor alone', async () => {
  const organizationId = server.organization();
  const join = (name: string, role?: 'owner') => server.join(organizationId, name, role);
  const [ann, ben, cleo, dan] = [join('Ann', 'owner'), join('Ben'), join('Cleo'), join('Dan')];
  // The mailbox was just Cleo's and is already removed, so the ticket is all that can still be
  // handed over.
  const mailboxId = makeMailbox(organizationId, [cleo], { removedAt: now() });
  const ticket = makeTicket(organizationId, { mailboxId });
  await cleo.ask('PATCH', `/tickets/${ticket}`, { assigneeMembershipId: cleo.membershipId });
  await ann.ask('DELETE', `/organization/members/${cleo.membershipId}`);
  const handOver = async ({ membershipId: toMembershipId }: typeof ann) =>
    (await ann.ask('POST', `/team/former/${cleo.membershipId}/handover`, { toMembershipId })).body;
  // The ticket goes to Dan without its mailbox, hence one and zero.
  expect(await handOver(dan)).toMatchObject({ tickets: 1, mailboxes: 0 });
  expect(await handOver(ben)).toMatchObject({ tickets: 0, mailboxes: 0 });
  const reads = [dan, ben].map(async ({ ask }) => (await ask('GET', `/tickets/${ticket}`)).status);
  // Dan can open the ticket because it was handed to him. Ben came second and does not learn that
  // it exists.
  expect(await Promise.all(reads)).toEqual([200, 404]);
});

test('the new tickets of a mailbox go to the successor too', async () => {
  const organizationId = server.organization();
  const join = (name: string, role?: 'owner') => server.join(organizationId, name, role);
  const [ann, cleo, dan] = [join('Ann', 'owner'), join('Cleo'), join('Dan')];
  const address = 'orders@house.example';
  const mailbox = { id: makeMailbox(organizationId, undefined, { address }), organizationId, address };
  // New tickets of this mailbox go to one fixed person, here Cleo.
  const toCleo = { mode: 'one', membershipIds: [], membershipId: cleo.membershipId };
  expect((await ann.ask('PUT', `/mailboxes/${mailbox.id}/assignment`, toCleo)).status).toBe(200);
  // The subject is also the search word, so each call needs one that was not used before in order
  // to find its own ticket.
  const next = async (subject: string) => {
    await receive(mailbox, rawMail({ Subject: subject }));
    return (await ann.ask<{ data: Ticket[] }>('GET', `/tickets?q=${subject}`)).body.data[0]?.assignee;
  };
  expect(await next('Teapot')).toMatchObject({ name: 'Cleo' });
  await ann.ask('DELETE', `/organization/members/${cleo.membershipId}`);
  // Between leaving and handing over, the mailbox still names Cleo, but a new ticket must not go
  // to somebody who is gone.
  expect(await next('Saucer')).toBeNull();
  const path = `/team/former/${cleo.membershipId}/handover`;
  await ann.ask('POST', path, { toMembershipId: dan.membershipId });
  // The handover changed the mailbox's own setting, so tickets that arrive afterwards go to Dan as
  // well.
  expect(await next('Spoons')).toMatchObject({ name: 'Dan' });
});

test('what others said after somebody had left is not given on as theirs', async () => {
  const { ann, ben, cleo, dan, direct, group, handOver, former } = await left();
  // Moves the time on, so that Ben's message is clearly later than Cleo's leaving.
  passTime(1);
  await say(ben, group, 'Now that Cleo has left');
  await ann.ask('DELETE', `/organization/members/${ben.membershipId}`);
  const waits = (await former()).map(({ name, conversations }) => [name, conversations]);
  // Ben leaves two: the one with Cleo, who is gone as well, and the group, where just Ann is left.
  // For Cleo the group does not count, since others went on talking there without her.
  expect(Object.fromEntries(waits)).toEqual({ Ben: 2, Cleo: 1 });
  expect((await handOver(dan)).body).toMatchObject({ conversations: 1 });
  const reads = async (id: string) => (await dan.ask('GET', `/chat/conversations/${id}/messages`)).status;
  // From Cleo, Dan gets the direct conversation but not the group, which holds words that were
  // said after her time.
  expect([await reads(direct), await reads(group)]).toEqual([200, 404]);
  await ann.ask('POST', `/team/former/${ben.membershipId}/handover`, { toMembershipId: dan.membershipId });
  // Ben was there for those words, so the group comes to Dan with Ben's handover.
  expect(await reads(group)).toBe(200);
  // The conversation with Ben has been given on already and is not offered a second time.
  expect((await former()).find(({ membershipId }) => membershipId === cleo.membershipId)?.conversations).toBe(
    0,
  );
});

test('where the leaver was named for new tickets, the successor is', async () => {
  const organizationId = server.organization();
  const join = (name: string, role?: 'owner') => server.join(organizationId, name, role);
  const [ann, cleo, dan] = [join('Ann', 'owner'), join('Cleo'), join('Dan')];
  // Cleo is named in two lists of the settings, and below in a sorting rule as well. The team list
  // and the rule decide who gets new tickets, while the other list decides who may see something.
  const lists = { teamMembershipIds: [cleo.membershipId], moneyViewerIds: [cleo.membershipId] };
  await ann.ask('PATCH', '/varno-settings', { assignment: 'share_evenly', ...lists });
  const conditions = [{ field: 'subject', op: 'contains', value: 'tea' }];
  const actions = { assigneeMembershipId: cleo.membershipId };
  expect((await ann.ask('POST', '/rules', { name: 'Tea', conditions, actions })).status).toBe(200);
  await ann.ask('DELETE', `/organization/members/${cleo.membershipId}`);
  const toDan = { toMembershipId: dan.membershipId };
  await ann.ask('POST', `/team/former/${cleo.membershipId}/handover`, toDan);
  const { team } = (await ann.ask<VavadoSettings>('GET', '/varno-settings')).body;
  // Dan stands in the list in her place, not next to her.
  expect(team).toEqual([{ membershipId: dan.membershipId, name: 'Dan' }]);
  const [rule] = (await ann.ask<{ data: SortingRule[] }>('GET', '/rules')).body.data;
  expect(rule?.actions.assigneeMembershipId).toBe(dan.membershipId);
  // What only chosen people may see is not handed on.
  expect(settingsOf(organizationId).moneyViewerIds).toEqual([cleo.membershipId]);
});

test('of thousands of tickets the first stand with nobody at once, and the others right after', async () => {
  const organizationId = server.organization();
  const join = (name: string, role?: 'owner') => server.join(organizationId, name, role);
  const [ann, cleo, dan] = [join('Ann', 'owner'), join('Cleo'), join('Dan')];
  // The tickets are made without an assignee and then given to Cleo in one statement, which saves
  // 450 requests.
  for (let place = 0; place < 450; place += 1) makeTicket(organizationId);
  write(() =>
    run(sql`update tickets set assigneeId = ${cleo.membershipId} where organizationId = ${organizationId}`),
  );
  // Counts the tickets by the assignee's name. Those with nobody end up under the key "null",
  // because object keys are strings.
  const held = () => {
    const rows = all<{ name: string | null; count: number }>(
      sql`select (select displayName from memberships join users on users.id = userId where memberships.id = assigneeId) as name,
            count(*) as count from tickets where organizationId = ${organizationId} group by assigneeId`,
    );
    return Object.fromEntries(rows.map(({ name, count }) => [name, count]));
  };
  await ann.ask('DELETE', `/organization/members/${cleo.membershipId}`);
  // The request itself frees 200 tickets and leaves 250 of the 450 to a job. No job runs yet, so
  // the state in between can be seen here.
  expect(held()).toEqual({ null: 200, Cleo: 250 });
  const former = (await ann.ask<{ data: FormerMember[] }>('GET', '/team/former')).body.data;
  // The 200 that stand with nobody and the 250 still under her name are counted together.
  expect(former).toMatchObject([{ openTickets: 450 }]);
  const toDan = { toMembershipId: dan.membershipId };
  const given = await ann.ask('POST', `/team/former/${cleo.membershipId}/handover`, toDan);
  // The answer counts all 450 although most of them have not been moved yet.
  expect(given.body).toMatchObject({ tickets: 450 });
  // From here on the jobs run and work off the rest. Both the freeing and the handover are still
  // waiting, and neither may undo the other: all 450 have to end up with Dan.
  const stop = jobs.start?.();
  await expect.poll(held).toEqual({ Dan: 450 });
  stop?.();
});

test('a customer who writes again finds the team, not somebody who has left', async () => {
  const { organizationId, ann, done, cleo } = await left();
  const shown = async () => (await ann.ask<Ticket>('GET', `/tickets/${done}`)).body;
  // A finished ticket still shows who dealt with it, also after that person has left.
  expect((await shown()).assignee).toMatchObject({ membershipId: cleo.membershipId });
  // Once it is open again somebody has to answer, so it must not stay with a person who will never
  // see it.
  await ann.ask('PATCH', `/tickets/${done}`, { status: 'needs_reply' });
  expect((await shown()).assignee).toBeNull();

  const address = 'tea@house.example';
  const mailbox = { id: makeMailbox(organizationId, undefined, { address }), organizationId, address };
  const eve = server.join(organizationId, 'Eve');
  // The message id is what the reply further down refers to, so that it lands in this ticket and
  // does not open a new one.
  await receive(mailbox, rawMail({ 'Message-ID': '<first@mail.example>', Subject: 'A kettle' }));
  const found = async () => (await ann.ask<{ data: Ticket[] }>('GET', '/tickets?q=kettle')).body.data[0];
  const path = `/tickets/${(await found())?.id}`;
  // Eve takes and finishes the ticket in one request, then leaves. The customer's reply has to
  // open it again without her.
  await eve.ask('PATCH', path, { assigneeMembershipId: eve.membershipId, status: 'done' });
  await ann.ask('DELETE', `/organization/members/${eve.membershipId}`);
  await receive(mailbox, rawMail({ 'In-Reply-To': '<first@mail.example>', Subject: 'Re: A kettle' }));
  // The same rule as above, this time reached through an incoming mail instead of a change by Ann.
  expect((await ann.ask<Ticket>('GET', path)).body).toMatchObject({ status: 'needs_reply', assignee: null });
});

test('whoever comes back has their name and their own words, and nothing that went on without them', async () => {
  const { organizationId, ann, ben, cleo, dan, open, plans, direct, group, notes, handOver, former } =
    await left();
  // A group in which nobody says anything after Cleo has left, to compare with the one where Ben
  // does.
  const quiet = makeConversation([ann, dan, cleo], { kind: 'group' });
  await handOver(dan);
  passTime(1);
  await say(ben, plans, 'Now that Cleo has left');
  await say(ben, group, 'Now that Cleo has left');
  // She comes back with the same user, which is how her earlier membership and words are found
  // again.
  write(() => joinOrganization({ organizationId, userId: cleo.userId, role: 'staff' }));
  // Somebody who is back on the team is no longer listed among those who left.
  expect(await former()).toEqual([]);
  // Her session has to be switched to the organization again before she can ask for anything in
  // it.
  await cleo.ask('POST', '/me/active-organization', { organizationId });

  const side = (await cleo.ask<ChatSidebar>('GET', '/chat/sidebar')).body;
  // Channels are not given back: she has to be added to them again like anybody else.
  expect(side.channels).toEqual([]);
  const reads = async (id: string) => (await cleo.ask('GET', `/chat/conversations/${id}/messages`)).status;
  // The private channel and the group went on without her and stay closed. In the quiet group
  // there is nothing that she missed, so she may read it again.
  expect([await reads(plans), await reads(group), await reads(quiet)]).toEqual([404, 404, 200]);
  expect((await pageOf(cleo, notes)).messages).toMatchObject([{ text: 'Only for you' }]);
  // Asking for a direct conversation with Ben finds the old one and makes no second one. Both can
  // write in it again.
  const again = await cleo.ask<Conversation>('POST', '/chat/direct', { membershipIds: [ben.membershipId] });
  expect(again.body).toMatchObject({ id: direct, title: 'Ben', can: { post: true } });
  // It is between the two of them again.
  expect((await dan.ask('GET', `/chat/conversations/${direct}/messages`)).status).toBe(404);
  // Still Ann and Dan: her return neither puts her back into the channel nor takes Dan's place
  // from him.
  expect((await pageOf(ann, open)).conversation.memberCount).toBe(2);
});
