/** Each Monday at seven, by the clocks of the organization, Halvo Qimo writes a check-in and tells what habits it noticed. */
import { now, nowInMs } from '#server/core/clock.ts';
import { all, get, run, sql } from '#server/core/database.ts';
import { clockTimeAt, daysAfter, mondayOf } from '#server/core/days.ts';
import { demoTeam, MARLOW_FINCH } from '#server/core/demo.ts';
import { dueJob, repeatingJob, schedule } from '#server/core/jobs.ts';
import { isQimoOn } from '#server/domains/qimo/public/access.ts';
import { tellOfHabits } from '../asks/habits.ts';
import { addCheckin, finishCheckin } from './checkins.ts';
import { plainCheckin } from './plain-checkin.ts';
import { weekRecord } from './week-record.ts';
import { beginCheckin, languageNameOf } from './writing.ts';

/** Clocks differ by quarters of an hour. */
const QUARTER_MS = 15 * 60_000;
const SEVEN = '07:00';

const untilNextQuarter = () => QUARTER_MS - (nowInMs() % QUARTER_MS);

/** Where it is Monday, and seven or later: a server that was stopped then makes up for it the same day. */
export const beginWeeks = repeatingJob('weekly-checkins', untilNextQuarter, () => {
  const organizations = all<{ id: string; timezone: string }>(
    sql`select id, timezone from organizations join qimoSwitches on organizationId = id
        where enabled and deletedAt is null`,
  );
  for (const { id: organizationId, timezone } of organizations) {
    const [today = '', clock = ''] = clockTimeAt(nowInMs(), timezone).split('T');
    if (mondayOf(today) !== today || clock < SEVEN) continue;
    const week = daysAfter(today, -7);
    const isThere = get(
      sql`select 1 from checkins where organizationId = ${organizationId} and trigger = 'weekly' and week = ${week}`,
    );
    if (!isThere) schedule(writeWeekly, now(), { organizationId, week });
  }
});

/** One for each organization, so that requests get their turn in between. */
const writeWeekly = dueJob(
  'weekly-checkin',
  ({ organizationId, week }: { organizationId: string; week: string }) => {
    const isThere = sql`organizationId = ${organizationId} and trigger = 'weekly' and week = ${week}`;
    if (!isQimoOn(organizationId) || get(sql`select 1 from checkins where ${isThere}`)) return;
    run(
      sql`delete from checkins where organizationId = ${organizationId} and week < ${daysAfter(week, -180)}`,
    );
    beginCheckin({ organizationId, trigger: 'weekly', week }, ownerOf(organizationId));
    tellOfHabits(organizationId);
  },
);

const ownerOf = (organizationId: string): string | undefined =>
  get<{ id: string }>(
    sql`select id from members where organizationId = ${organizationId} and role = 'owner' order by createdAt limit 1`,
  )?.id;

/** The demo company's last one, of its own tickets. */
export function writeDemoCheckin(): void {
  const { organizationId, idOf } = demoTeam(MARLOW_FINCH);
  const week = daysAfter(mondayOf(now().slice(0, 10)), -7);
  const id = addCheckin({ organizationId, trigger: 'weekly', week });
  finishCheckin(id, plainCheckin(weekRecord(organizationId, languageNameOf(idOf('Nora')))));
}
