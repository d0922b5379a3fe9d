/** How many minutes of meetings an organization has each month, as its Halvo Account counts them. */
import { now } from '#server/core/clock.ts';
import { get, run, sql, update } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { onLoopback, settings } from '#server/core/settings.ts';
import type { MinutesAllowance, SibboMeeting } from '#shared/records/meetings.ts';
import type { MeetingRow } from './meetings.ts';

export const minuteTables = {
  'minutes of meetings in each month': `
  create table meetingMinutes (
    meetingId text primary key,               -- they count also when the meeting is gone
    organizationId text not null references organizations on delete cascade,
    month text not null,
    minutes integer not null
  ) strict, without rowid;
  create index minutesOfMonth on meetingMinutes (organizationId, month);`,
};

const monthOf = (at: string): string => at.slice(0, 7);

function startOfNextMonth(at: string): string {
  const [year = 0, month = 0] = at.split('-').map(Number);
  return new Date(Date.UTC(year, month)).toISOString();
}

/** Null where there is no limit. */
export function allowanceOf(organizationId: string): MinutesAllowance | null {
  const total = settings.meetings.minutes;
  if (total === 0) return null;
  const at = now();
  const { used = 0 } =
    get<{ used: number }>(
      sql`select total(minutes) as used from meetingMinutes
          where organizationId = ${organizationId} and month = ${monthOf(at)}`,
    ) ?? {};
  const [over, warn] = [used >= total, used >= total * 0.8];
  const common = { used, total, left: Math.max(0, total - used), over, warn };
  return { ...common, resetsAt: startOfNextMonth(at), ...(warn && !over && { warning: '80' }) };
}

/** A meeting that runs always finishes, so only a new one is refused. */
export function needMinutes(organizationId: string): void {
  if (!allowanceOf(organizationId)?.over) return;
  throw new Refusal(409, 'quota_exceeded', 'You have used all your Sibbo minutes for this month.');
}

export function startCheckFor(organizationId: string): SibboMeeting['startCheck'] {
  const minutes = allowanceOf(organizationId);
  if (!minutes) return null;
  return {
    reason: minutes.warn ? 'warn_80' : 'within_allowance',
    warning: minutes.warning ?? null,
    leftMinutes: minutes.left,
    // On this computer Halvo Account is a stand-in.
    allowance: onLoopback() ? 'sample' : 'halvo_account',
  };
}

/** Part of a write: `seconds` of sound have come so far. */
export function countMinutes(
  { id, organizationId, announcedAt, createdAt }: MeetingRow,
  seconds: number,
): void {
  const minutes = Math.ceil(seconds / 60);
  run(
    sql`insert into meetingMinutes values (${id}, ${organizationId}, ${monthOf(announcedAt ?? createdAt)}, ${minutes})
        on conflict do update set minutes = excluded.minutes`,
  );
  update('meetings', { billedMinutes: minutes }, sql`id = ${id}`);
}
