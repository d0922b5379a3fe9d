/*
 * Follows automatic reply drafts from incoming mail to the news about them, in one long test on
 * one team. Mail schedules a job, the job starts the engine's work, and a finished draft schedules
 * the news; passTime moves the clock over each wait, and polling gives the work time to end. The
 * steps build on each other: later counts include earlier drafts, so their order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { get, sql } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeMailbox, rawMail, receive } from '#server/domains/mail/public/testing.ts';
import { allWorked, goOnWorking } from '#server/domains/qimo/public/work.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { NotificationItem } from '#shared/records/notifications.ts';
import type { QimoStatus } from '#shared/records/qimo.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';

const server = openTestServer();
const engine = await startAiEngine();
settings.ai.url = engine.address;
settings.ai.model = 'right';
let stopJobs: (() => void) | undefined;
// Drafts and their news both begin as due jobs, so without this passTime would bring nothing
// about.
beforeAll(() => {
  stopJobs = jobs.start?.();
});
afterAll(() => stopJobs?.());
afterAll(engine.stop);
afterAll(goOnWorking());

test('each e-mail that needs an answer gets one draft, and several drafts are one piece of news', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  await ann.ask('PATCH', '/ketto-ai', { enabled: true });
  await ann.ask('PATCH', '/ketto-ai', { autoDrafts: true });
  const mailboxId = makeMailbox(organizationId);
  const receiver = { id: mailboxId, organizationId, address: 'service@test.example' };
  const mail = (headers: Record<string, string>) => receive(receiver, rawMail(headers, 'When do you come?'));
  const drafted = () =>
    get<{ count: number }>(
      sql`select count(*) as count from ticketDrafts where organizationId = ${organizationId}`,
    )?.count;

  await mail({ Subject: 'First', 'Message-ID': '<first@mail.example>' });
  const ines = { From: 'Ines <ines@mail.example>' };
  await mail({ Subject: 'Second', 'Message-ID': '<second@mail.example>', ...ines });
  // An automatic reply schedules no draft of its own, and Second must still get the one it was
  // waiting for.
  const away = { 'In-Reply-To': '<second@mail.example>', 'Auto-Submitted': 'auto-replied' };
  await mail({ Subject: 'On holiday', ...away, ...ines });
  await mail({ Subject: 'A machine', 'Auto-Submitted': 'auto-generated' });
  await mail({ Subject: 'Answered', 'Message-ID': '<answered@mail.example>' });
  const answered = get<{ id: string }>(sql`select id from tickets where subject = 'Answered'`);
  // The answer is sent before the minute is over, so the job finds nothing left to answer when it
  // comes due.
  await ann.ask('POST', `/tickets/${answered?.id}/messages`, {
    kind: 'reply',
    text: 'Today.',
    then: 'waiting',
  });
  passTime(MINUTE_MS / 2);
  // Whoever writes on gets one draft to all of it.
  await mail({ Subject: 'Re: First', 'In-Reply-To': '<first@mail.example>' });
  // The clock is now at 61 seconds. Second is due and gets its draft; the first job for First is
  // due as well, but a newer message came at 30 seconds, so it writes nothing.
  passTime(MINUTE_MS / 2 + 1000);
  await expect.poll(drafted).toBe(1);
  // At 121 seconds the job for the follow-up, due at 90, has run too and makes the second draft.
  passTime(MINUTE_MS);
  await expect.poll(drafted).toBe(2);
  await allWorked();
  // Two drafts took two questions: the machine's mail, the holiday reply and the answered ticket
  // never reached the engine.
  expect(engine.heard).toHaveLength(2);
  const { body } = await ann.ask<QimoStatus>('GET', '/ketto-ai');
  expect(body).toMatchObject({ autoDrafts: true, draftsToday: 2, autoDraftsPaused: null });

  // News waits ten minutes from the first draft that nobody was told of, and covers those added
  // meanwhile.
  passTime(10 * MINUTE_MS);
  const news = async () => {
    const { data } = (await ann.ask<{ data: NotificationItem[] }>('GET', '/notifications')).body;
    return data.filter(({ kind }) => kind === 'drafts_ready').length;
  };
  await expect.poll(news).toBe(1);

  // Nobody has looked yet: more of the same is no more news.
  await mail({ Subject: 'Third', From: 'Leo <leo@mail.example>' });
  passTime(MINUTE_MS + 1000);
  await expect.poll(drafted).toBe(3);
  passTime(10 * MINUTE_MS);
  // An empty table shows that the job for the news has run, so the count below is not merely taken
  // too early.
  await expect.poll(() => get(sql`select 1 from untoldDrafts`)).toBeUndefined();
  expect(await news()).toBe(1);

  // Whoever is changing the first draft just now goes on in it.
  const first = () =>
    get<{ id: string; updatedAt: string }>(
      sql`select ticketDrafts.* from ticketDrafts join tickets on tickets.id = ticketId where subject = 'First'`,
    );
  const before = first();
  await mail({ Subject: 'Re: First', 'In-Reply-To': '<first@mail.example>' });
  passTime(MINUTE_MS + 1000);
  // A changed time with the same id means that the draft was written anew in its own row, not
  // replaced by another.
  await expect.poll(() => first()?.updatedAt).not.toBe(before?.updatedAt);
  expect(first()?.id).toBe(before?.id);
});
