/*
 * Checks the start page through real requests to /my-work, against a test server that all the
 * tests share. Each test makes an organization of its own with Ann and Ben, so that nothing from
 * one shows up in another. Tickets, messages and changes are put in place first, and then the page
 * is read as one of the two. Times matter throughout: some rows are dated back, and the clock is
 * moved where order or the end of a day counts.
 */
import { expect, test } from 'vitest';
import { now } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { type Asking, makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { MyWork } from '#shared/records/my-work.ts';
import { DAY_MS, MINUTE_MS } from '#shared/vocabulary/durations.ts';

const server = openTestServer();

function team() {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  return { organizationId, ann, ben };
}
const workOf = async ({ ask }: Asking) => (await ask<MyWork>('GET', '/my-work')).body;

test('lists the tickets that need an answer, the urgent ones and then whoever waits longest', async () => {
  const { organizationId, ann, ben } = team();
  // Makes a ticket of Ann's that is dated back by so many minutes, so that waiting times differ
  // without moving the clock.
  const mine = (subject: string, minutesAgo: number, more: object = {}) =>
    makeTicket(
      organizationId,
      { subject, assigneeId: ann.membershipId, ...more },
      { at: new Date(Date.now() - minutesAgo * MINUTE_MS).toISOString() },
    );
  mine('Short', 5);
  const long = mine('Long', 50);
  mine('Urgent', 1, { priority: 'urgent' });
  // This one must not show up for Ann, since it waits for Ben.
  makeTicket(organizationId, { subject: 'Ben’s', assigneeId: ben.membershipId });
  // Who asks again has waited since the first time.
  write(() => run(sql`update tickets set lastMessageAt = ${now()} where id = ${long}`));

  const { tickets } = await workOf(ann);
  expect(tickets.map(({ subject }) => subject)).toEqual(['Urgent', 'Long', 'Short']);
  // The last message of 'Long' has just been set to now, yet it has waited since its start 50
  // minutes ago. Asking for more than 49 leaves a margin.
  expect(Date.now() - Date.parse(tickets[1]?.waitingSince ?? '')).toBeGreaterThan(49 * MINUTE_MS);
});

test('tells what waits to be read, whole and only to those who may read it', async () => {
  const { ann, ben } = team();
  const channel = makeConversation([ann, ben], { name: 'tea', private: true });
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  // Ann begins the thread, which is why Ben's reply in it concerns her.
  const { body: root } = await say(ann, channel, 'Green or black?');
  await say(ben, channel, 'Green', { parentId: root.id });
  // A second between the two messages makes their order certain: the direct one is newer and is
  // expected first.
  passTime(1000);
  await say(ben, direct, 'Are you in?');
  await ann.ask('POST', `/chat/messages/${root.id}/save`);

  const work = await workOf(ann);
  expect(work.notifications).toMatchObject([
    { kind: 'direct', conversation: { title: 'Ben' } },
    { kind: 'thread_reply', threadId: root.id, message: { text: 'Green' }, conversation: { title: 'tea' } },
  ]);
  expect(work.direct).toMatchObject([{ id: direct, title: 'Ben', unread: 1 }]);
  expect(work.saved).toMatchObject([
    { id: root.id, text: 'Green or black?', author: { name: 'Ann' }, conversation: { id: channel } },
  ]);

  // However many came since, none is left out.
  for (let times = 0; times < 110; times += 1) {
    await say(ben, channel, `@Ann ${times}`, { mentions: [ann.membershipId] });
  }
  // The 110 mentions come on top of the direct message and the thread reply, which are both still
  // unread.
  expect((await workOf(ann)).notifications.filter(({ read }) => !read)).toHaveLength(112);

  // Without their rows in the private channel neither of them may read it. The saved message and
  // 111 notifications go, and the direct one is left.
  write(() => run(sql`delete from conversationMembers where conversationId = ${channel}`));
  const after = await workOf(ann);
  expect([after.saved, after.notifications.length]).toEqual([[], 1]);
});

test('what somebody did with tickets is there until the day is over', async () => {
  const { organizationId, ann, ben } = team();
  const id = makeTicket(organizationId);
  await ann.ask('PATCH', `/tickets/${id}`, { assigneeMembershipId: ben.membershipId });
  await ann.ask('PATCH', `/tickets/${id}`, { status: 'done' });
  const { recent } = await workOf(ann);
  // The newest action comes first. A change of status names nobody in `to`, and an assignment has
  // no status.
  expect(recent).toMatchObject([
    { kind: 'status', status: 'done', to: null, ticket: { id } },
    { kind: 'assigned', status: null, to: { membershipId: ben.membershipId, name: 'Ben' } },
  ]);
  // Ben was given the ticket but did nothing himself, and only a person's own actions count.
  expect((await workOf(ben)).recent).toEqual([]);
  // A whole day leads past midnight at whatever hour the test runs.
  passTime(DAY_MS);
  expect((await workOf(ann)).recent).toEqual([]);
});
