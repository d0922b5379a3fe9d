/*
 * Lets two mailboxes fail at the same moment and mends one before the patience of ten minutes is
 * over. The job that tellOfTrouble schedules looks at each mailbox again when it is due, so one
 * notification is left, and it reaches the owner but not the plain member.
 */
import { expect, test } from 'vitest';
import { fromNow, moveClock } from '#server/core/clock.ts';
import { sql, update, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { NotificationItem } from '#shared/records/notifications.ts';
import { makeMailbox } from '../public/testing.ts';
import { tellOfTrouble } from './tell-of-trouble.ts';

const server = openTestServer();

test('whoever can mend a mailbox hears that it cannot be read, unless it works again soon', async () => {
  const organizationId = server.organization();
  const [olga, ben] = [server.join(organizationId, 'Olga', 'owner'), server.join(organizationId, 'Ben')];
  const stop = jobs.start?.();
  const kindsOf = async ({ ask }: typeof ben) =>
    (await ask<{ data: NotificationItem[] }>('GET', '/notifications')).body.data.map(({ kind }) => kind);
  const failing = { status: 'failing', lastError: 'connection_failed', lastCheckedAt: fromNow(0) };
  const [broken, mended] = [1, 2].map(() => makeMailbox(organizationId, undefined, failing));
  write(() => [broken, mended].forEach((id = '') => tellOfTrouble(id)));
  write(() => update('mailboxes', { status: 'working', lastError: null }, sql`id = ${mended}`));
  // Eleven minutes pass both limits of ten: the job is due, and lastCheckedAt is old enough for
  // its query.
  moveClock(11 * 60_000);
  await expect.poll(() => kindsOf(olga)).toEqual(['mailbox_failing']);
  // Asked only after Olga has hers, so an empty list does not just mean that the job has yet to
  // run.
  expect(await kindsOf(ben)).toEqual([]);
  stop?.();
});
