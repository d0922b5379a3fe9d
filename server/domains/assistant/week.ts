/** "Your week with Sibbo": what was done and not undone, in minutes and in money. */
import type { Member } from '#server/core/accounts.ts';
import { all, get, run, sql } from '#server/core/database.ts';
import { daysAfter, mondayOf, startOfDay } from '#server/core/days.ts';
import { currencyOf, paidSince } from '#server/domains/crm/public/money.ts';
import { timezoneOf, todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { SibboPrefs, SibboReceipt } from '#shared/records/sibbo.ts';
import type { ActionKind } from '#shared/rules/sibbo-actions.ts';
import { RECEIPT_LINES, SAVED_WORK } from '#shared/vocabulary/sibbo-week.ts';
import { howItStands } from './actions/stored.ts';
import { tellPerson } from './tell-person.ts';

/** Until a CRM says otherwise. */
const CURRENCY = 'USD';
/** So many invoices the CRM looks into at once. */
const MOST_REMINDERS = 200;

/**
 * Whoever never set a rate has no row and gets null, which `receiptFor` keeps apart from a worth
 * of 0.
 */
export const prefsFor = ({ organizationId, membershipId }: Member): SibboPrefs => ({
  hourlyRateMinor:
    get<{ hourlyRateMinor: number }>(
      sql`select hourlyRateMinor from sibboPrefs where membershipId = ${membershipId}`,
    )?.hourlyRateMinor ?? null,
  currency: currencyOf(organizationId) ?? CURRENCY,
});

/** Part of a write. */
export function setHourlyRate({ membershipId }: Member, hourlyRateMinor: number): void {
  // The membership is the primary key, so a second rate replaces the first.
  run(sql`insert into sibboPrefs (membershipId, hourlyRateMinor) values (${membershipId}, ${hourlyRateMinor})
      on conflict do update set hourlyRateMinor = excluded.hourlyRateMinor`);
  tellPerson(membershipId);
}

/** `day`: one of the week. */
export async function receiptFor(
  member: Member,
  day = todayOf(member.organizationId),
): Promise<SibboReceipt> {
  const zone = timezoneOf(member.organizationId);
  // Whichever day of the week is given, its Monday is found first.
  const from = mondayOf(day);
  const counts = new Map<ActionKind, number>();
  // From the start of Monday up to the start of the next one, which is no longer part of it. Both
  // are worked out in the team's zone, so a week in which the clocks change is still whole.
  const done = doneBetween(member, startOfDay(from, zone), startOfDay(daysAfter(from, 7), zone));
  // A kind can come several times, since each e-mail has an entry of its own.
  for (const { kind, n } of done) counts.set(kind, (counts.get(kind) ?? 0) + n);
  const lines = RECEIPT_LINES.flatMap((line) => {
    // A kind without an entry in `SAVED_WORK` belongs to no line and saves no minutes.
    const kinds = [...counts].filter(([kind]) => SAVED_WORK[kind]?.line === line);
    const count = kinds.reduce((sum, [, n]) => sum + n, 0);
    const minutes = kinds.reduce((sum, [kind, n]) => sum + n * (SAVED_WORK[kind]?.minutes ?? 0), 0);
    return count > 0 ? [{ line, count, minutes }] : [];
  });
  const minutesSaved = lines.reduce((sum, { minutes }) => sum + minutes, 0);
  const paid = await paidSince(member, remindersIn(done));
  const { hourlyRateMinor, currency } = prefsFor(member);
  // The rate is for an hour: 8 minutes at 7500 make 1000. What was paid is shown only in the same
  // currency, as the two amounts could not be compared otherwise.
  return {
    week: { from, to: daysAfter(from, 6) },
    lines,
    minutesSaved,
    worthMinor: hourlyRateMinor === null ? null : Math.round((minutesSaved * hourlyRateMinor) / 60),
    hourlyRateMinor,
    currency,
    ...(paid?.currency === currency && { paidAfterRemindersMinor: paid.amountMinor }),
  };
}

/**
 * `invoiceId` and `at` come with e-mails alone. Other kinds are already summed up, and no longer
 * know their single times.
 */
type Done = { kind: ActionKind; n: number; invoiceId?: string | null; at?: string };

/** An e-mail with an invoice reminds of it. Of several, the first counts. */
function remindersIn(done: readonly Done[]): { id: string; since: string }[] {
  const reminders = done.flatMap(({ invoiceId, at }) =>
    invoiceId && at ? { id: invoiceId, since: at } : [],
  );
  // Of equal ids a Map keeps the last value. The e-mails come newest first, so that is the
  // earliest reminder, and a payment after any of them counts.
  return [...new Map(reminders.map((reminder) => [reminder.id, reminder])).values()].slice(0, MOST_REMINDERS);
}

function doneBetween({ membershipId }: Member, from: number, to: number): Done[] {
  const time = (ms: number) => new Date(ms).toISOString();
  // Times are kept as ISO text in UTC, so comparing the text compares the times.
  const done = sql`membershipId = ${membershipId} and doneAt >= ${time(from)} and doneAt < ${time(to)} and status = 'done'`;
  // True or false even where there is no result, so each row falls into exactly one of the two
  // queries.
  const isEmail = sql`result ->> 'email' is not null`;
  // An action that changed 3 tickets counts 3, and one that tells no number counts 1.
  const others = all<Done>(
    sql`select kind, sum(coalesce(result ->> 'changed', 1)) as n from sibboActions
        where ${done} and not ${isEmail} group by kind`,
  );
  // `remindersIn` needs this order to find the first reminder of an invoice.
  const emails = all<{ id: string; kind: ActionKind; payload: string; doneAt: string }>(
    sql`select id, kind, payload, doneAt from sibboActions where ${done} and ${isEmail} order by doneAt desc`,
  );
  // An e-mail may have been taken back on its ticket, or no mail server took it. An appointment stands without it.
  const sent = emails.filter((row) => {
    if (row.kind === 'crm.appointment') return true;
    const { email } = howItStands({ ...row, membershipId });
    return email !== 'taken_back' && email !== 'failed';
  });
  return [
    ...others,
    ...sent.map(({ kind, payload, doneAt }) => {
      const { invoiceId } = JSON.parse(payload) as { invoiceId?: string | null };
      return { kind, n: 1, invoiceId, at: doneAt };
    }),
  ];
}
