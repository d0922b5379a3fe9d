/** How much each person can have written down. */

import { randomUUID } from 'node:crypto';
import { fromNow, now } from '#server/core/clock.ts';
import { get, insert, run, sql, update, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { TRANSCRIBE_LIMITS } from '#shared/vocabulary/dictation.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

/**
 * The index by person and time serves both the count of ten minutes and the sum of a day.
 */
export const allowanceTables = {
  'when people talked, and for how long': `
  create table voiceUses (
    id text primary key,
    userId text not null references users on delete cascade,
    at text not null,
    seconds real not null
  ) strict, without rowid;
  create index voiceUsesOfUser on voiceUses (userId, at);`,
};

/** `work` tells how long a recording really is, as soon as it knows. What fails costs nothing. */
export async function withinAllowance<Result>(
  userId: string,
  work: (take: (seconds: number) => void) => Promise<Result>,
): Promise<Result> {
  const id = randomUUID();
  write(() => {
    run(sql`delete from voiceUses where at < ${fromNow(-DAY_MS)}`);
    const { lately = 0 } =
      get<{ lately: number }>(
        sql`select count(*) as lately from voiceUses where userId = ${userId} and at > ${fromNow(-10 * 60_000)}`,
      ) ?? {};
    if (lately >= TRANSCRIBE_LIMITS.perTenMinutes) {
      throw new Refusal(
        429,
        'too_often',
        'That were many recordings in a few minutes. Wait a little, then go on.',
      );
    }
    needTime(userId, 0);
    // The row stands before the length is known, so a recording still at work already counts
    // towards the ten minutes.
    insert('voiceUses', { id, userId, at: now(), seconds: 0 });
  });
  try {
    return await work((seconds) =>
      write(() => {
        // This recording's own row still holds 0 seconds here, so it is not counted twice. A
        // second call of `take` would count it twice.
        needTime(userId, seconds);
        update('voiceUses', { seconds }, sql`id = ${id}`);
      }),
    );
  } catch (error) {
    // Without its row the attempt also drops out of the ten minutes' count.
    write(() => run(sql`delete from voiceUses where id = ${id}`));
    throw error;
  }
}

function needTime(userId: string, more: number): void {
  const { seconds = 0 } =
    get<{ seconds: number }>(
      sql`select total(seconds) as seconds from voiceUses where userId = ${userId} and at > ${fromNow(-DAY_MS)}`,
    ) ?? {};
  const most = TRANSCRIBE_LIMITS.minutesPerDay * 60;
  // If the day had 3,600 seconds and 3,590 were used, 10 more would pass and 11 would not. At
  // 3,600 even 0 more is refused, which lets the first check turn people away before any work is
  // done.
  if (seconds + more <= most && seconds < most) return;
  throw new Refusal(
    429,
    'day_is_full',
    `Voice writes down ${TRANSCRIBE_LIMITS.minutesPerDay} minutes a day for each person. Type for now, and talk again tomorrow.`,
  );
}
