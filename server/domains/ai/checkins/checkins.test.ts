/*
 * Runs check-ins end to end through the HTTP routes, with a test server, a movable clock and a
 * local engine. Asking only starts work, so the tests drain it with allWorked before they read the
 * list. The first test covers counts, access and the daily limit, the second failed and abandoned
 * writing, the third the Monday job and its news.
 */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { fromNow, moveClock, now, nowInMs } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { allWorked } from '#server/domains/qimo/public/work.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { MyWork } from '#shared/records/my-work.ts';
import type { QimoCheckinList } from '#shared/records/qimo-reviews.ts';
import type { CheckinEngineInput } from '#shared/rules/qimo-reviews.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { beginWeeks } from './weekly.ts';

const server = openTestServer();
const engine = await startAiEngine();
afterAll(engine.stop);
beforeEach(() => {
  // Set back before each test, because the second one points this shared setting at the local
  // engine.
  settings.ai.url = '';
});

/**
 * Ann owns the team but has not agreed to the use of Qimo, Mia manages it and has, and Ben is
 * neither owner nor manager. The tests rely on these differences for who may ask and who may read.
 */
async function team() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann Lee', 'owner');
  const mia = server.join(organizationId, 'Mia Moss', 'manager');
  const ben = server.join(organizationId, 'Ben Ross');
  await ann.ask('PATCH', '/ketto-ai', { enabled: true });
  await ann.ask('PUT', '/ketto-ai/consent', { agree: false });
  await mia.ask('PUT', '/ketto-ai/consent', { agree: true });
  const list = async (who = mia) => (await who.ask<QimoCheckinList>('GET', '/ketto-ai/checkins')).body;
  return { organizationId, ann, mia, ben, list };
}

test('a check-in tells managers true counts, and nothing of a colleague’s own mailbox', async () => {
  const { organizationId, ann, mia, ben, list } = await team();
  // Four days ago falls within the last seven days, and both tickets get the same moment, so just
  // the mailbox sets them apart.
  const at = fromNow(-4 * DAY_MS);
  const old = makeTicket(organizationId, { customerName: 'Tom Hill' }, { at });
  makeTicket(
    organizationId,
    { mailboxId: makeMailbox(organizationId, [ben]), customerName: 'Secret Sam' },
    { at },
  );
  await mia.ask('POST', '/ketto-ai/checkins');
  await allWorked();
  const { checkins, leftToday, canCheckIn } = await list();
  expect([checkins.length, leftToday, canCheckIn]).toEqual([1, 2, true]);
  // Two tickets wait, but the one in Ben's own mailbox must not count: with it the title would
  // speak of 2 tickets.
  expect(checkins[0]).toMatchObject({
    status: 'ready',
    sample: false,
    requestedBy: 'Mia Moss',
    title: '1 ticket needs a reply',
  });
  expect(JSON.stringify(checkins)).not.toContain('Sam');
  const [move] = checkins[0]?.moves ?? [];
  expect(move).toMatchObject({ kind: 'reply', state: 'open', ticket: { id: old } });

  const settle = (state: string) =>
    mia.ask<QimoCheckinList>('PATCH', `/ketto-ai/checkins/${checkins[0]?.id}/moves/${move?.id}`, { state });
  expect((await settle('done')).body.checkins[0]?.moves[0]?.state).toBe('done');
  // The second choice changes nothing, since settleMove touches open moves alone.
  expect((await settle('dismissed')).body.checkins[0]?.moves[0]?.state).toBe('done');
  expect((await ben.ask('GET', '/ketto-ai/checkins')).status).toBe(403);
  await ann.ask('PUT', '/ketto-ai/consent', { agree: false });
  expect((await ann.ask('POST', '/ketto-ai/checkins')).status).toBe(403);

  // The work has to end before the next request: while one is being written, askForCheckin returns
  // the list and begins no other.
  const askAgain = async () => {
    await mia.ask('POST', '/ketto-ai/checkins');
    await allWorked();
    return (await list()).leftToday;
  };
  // Three a day are allowed. One was used above, so two more leave 1 and then 0, and the next is
  // refused with 429.
  expect([await askAgain(), await askAgain()]).toEqual([1, 0]);
  expect((await mia.ask('POST', '/ketto-ai/checkins')).status).toBe(429);
});

test('one that fails says why and counts for nothing; one that nobody writes any more does not go on for ever', async () => {
  const { organizationId, ann, mia, list } = await team();
  makeTicket(organizationId, { subject: 'Late delivery' });
  settings.ai.url = engine.address;
  settings.ai.model = 'right';
  // A blank title together with a blank summary makes finishCheckin refuse the reply, so the
  // check-in is stored as failed and all 3 of the day remain.
  engine.teach('checkin', () => ({ title: '', summary: ' ', moves: [] }));
  await mia.ask('POST', '/ketto-ai/checkins');
  await allWorked();
  expect(await list()).toMatchObject({
    leftToday: 3,
    checkins: [{ status: 'failed', problem: expect.any(String) }],
  });
  engine.teach('checkin', ({ waitingLongest: [ticket], language }: CheckinEngineInput) => ({
    title: `In ${language}`,
    summary: '',
    moves: [ticket?.ref, 't99'].map((ref) => ({ ref, kind: 'look', text: 'Look', taskTitle: null })),
  }));
  // Qimo is switched off between the request and the work. Whatever becomes of the work, the list
  // must not show the check-in as still being written.
  await mia.ask('POST', '/ketto-ai/checkins');
  await ann.ask('PATCH', '/ketto-ai', { enabled: false });
  await allWorked();
  const { checkins } = await list();
  expect(checkins.filter(({ status }) => status === 'writing')).toEqual([]);
});

test('on Monday at seven it is there for those who run the team, once', async () => {
  const { organizationId, ann, mia, ben, list } = await team();
  // Gives tellOfHabits something to tell, which is where Ann's 'suggestion' news comes from at the
  // end.
  const habit = { id: 'h', organizationId, sender: 'bills@power.example', actions: '{}', text: 'Again?' };
  write(() => insert('habits', { ...habit, seenAt: now() }));
  const news = async (who = mia) =>
    (await who.ask<MyWork>('GET', '/my-work')).body.notifications.map(({ kind, checkin, read }) => [
      kind,
      checkin?.title,
      read,
    ]);
  const monday = new Date(nowInMs());
  // Days until the next Monday, never 0: Wednesday gives (8 - 3) % 7 = 5, Sunday gives 1, and
  // Monday gives 0, which becomes 7. The clock therefore moves forward even when the test runs on
  // a Monday.
  monday.setUTCDate(monday.getUTCDate() + ((8 - monday.getUTCDay()) % 7 || 7));
  monday.setUTCHours(6, 50, 0, 0);
  passTime(monday.getTime() - nowInMs());
  const stop = jobs.start?.();
  beginWeeks();
  // Jobs run by timers.
  const settled = async () => {
    // Real time has to pass for the timers to fire; allWorked then drains what they began.
    await new Promise((resolve) => setTimeout(resolve, 100));
    await allWorked();
  };
  // From 06:50 the three steps lead to 07:05, 07:20 and 07:35. The first passes seven, and the
  // other two would show a second check-in if the job repeated itself.
  const inAQuarter = () => {
    moveClock(15 * 60_000);
    return settled();
  };
  await settled();
  expect((await list()).checkins).toEqual([]);
  await inAQuarter();
  await inAQuarter();
  await inAQuarter();
  const { checkins } = await list();
  expect(checkins).toMatchObject([{ trigger: 'weekly', status: 'ready', requestedBy: null }]);
  expect(await news()).toEqual([['checkin', 'Nobody waits for your team', false]]);
  expect(await news(ben)).toEqual([]);
  // Compared as a set, so neither the order nor the number of Ann's news matters.
  expect(new Set((await news(ann)).map(([kind]) => kind))).toEqual(new Set(['checkin', 'suggestion']));
  await mia.ask('POST', `/ketto-ai/checkins/${checkins[0]?.id}/seen`);
  expect((await news())[0]?.[2]).toBe(true);
  write(() => stop?.());
});
