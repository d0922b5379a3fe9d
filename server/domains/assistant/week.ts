/** "Your week with Sibbo": what was done and not undone, in minutes and in money. */
import type { Member } from '#server/core/accounts.ts';
import { all, get, run, sql } from '#server/core/database.ts';
import { daysAfter, startOfDay } from '#server/core/days.ts';
import { timezoneOf, todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { SibboPrefs, SibboReceipt } from '#shared/records/sibbo.ts';
import type { ActionKind } from '#shared/rules/sibbo-actions.ts';
import { RECEIPT_LINES, SAVED_WORK } from '#shared/vocabulary/sibbo-week.ts';
import { howItStands } from './actions.ts';
import { tellPerson } from './tell-person.ts';

/** Until a CRM says otherwise. */
const CURRENCY = 'USD';

export const prefsFor = ({ membershipId }: Member): SibboPrefs => ({
  hourlyRateMinor:
    get<{ hourlyRateMinor: number }>(
      sql`select hourlyRateMinor from sibboPrefs where membershipId = ${membershipId}`,
    )?.hourlyRateMinor ?? null,
  currency: CURRENCY,
});

/** Part of a write. */
export function setHourlyRate({ membershipId }: Member, hourlyRateMinor: number): void {
  run(sql`insert into sibboPrefs (membershipId, hourlyRateMinor) values (${membershipId}, ${hourlyRateMinor})
      on conflict do update set hourlyRateMinor = excluded.hourlyRateMinor`);
  tellPerson(membershipId);
}

/** `day`: one of the week. */
export function receiptFor(member: Member, day = todayOf(member.organizationId)): SibboReceipt {
  const zone = timezoneOf(member.organizationId);
  const from = daysAfter(day, -((new Date(`${day}T00:00:00Z`).getUTCDay() + 6) % 7));
  const counts = countsBetween(member, startOfDay(from, zone), startOfDay(daysAfter(from, 7), zone));
  const lines = RECEIPT_LINES.flatMap((line) => {
    const kinds = [...counts].filter(([kind]) => SAVED_WORK[kind]?.line === line);
    const count = kinds.reduce((sum, [, n]) => sum + n, 0);
    const minutes = kinds.reduce((sum, [kind, n]) => sum + n * (SAVED_WORK[kind]?.minutes ?? 0), 0);
    return count > 0 ? [{ line, count, minutes }] : [];
  });
  const minutesSaved = lines.reduce((sum, { minutes }) => sum + minutes, 0);
  const { hourlyRateMinor, currency } = prefsFor(member);
  return {
    week: { from, to: daysAfter(from, 6) },
    lines,
    minutesSaved,
    worthMinor: hourlyRateMinor === null ? null : Math.round((minutesSaved * hourlyRateMinor) / 60),
    hourlyRateMinor,
    currency,
  };
}

function countsBetween({ membershipId }: Member, from: number, to: number): Map<ActionKind, number> {
  const time = (ms: number) => new Date(ms).toISOString();
  const done = sql`membershipId = ${membershipId} and doneAt >= ${time(from)} and doneAt < ${time(to)} and status = 'done'`;
  const rows = all<{ kind: ActionKind; n: number }>(
    sql`select kind, sum(coalesce(result ->> 'changed', 1)) as n from sibboActions where ${done} group by kind`,
  );
  const counts = new Map(rows.map(({ kind, n }) => [kind, n]));
  // An e-mail may have been taken back on its ticket, or no mail server took it.
  const emails = all<{ id: string; kind: ActionKind; payload: string }>(
    sql`select id, kind, payload from sibboActions where ${done} and result ->> 'email' is not null`,
  );
  for (const { id, kind, payload } of emails) {
    const { email } = howItStands({ id, membershipId, kind, payload });
    if (email === 'taken_back' || email === 'failed') counts.set(kind, (counts.get(kind) ?? 1) - 1);
  }
  return counts;
}
