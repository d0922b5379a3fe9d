/** Whether a person gets quick replies, and whether their own usual ones are among them. */

import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { get, run, sql, update, write } from '#server/core/database.ts';
import { qimoStatus } from '#server/domains/qimo/public/access.ts';
import type { QuickReplyPrefs } from '#shared/records/quick-replies.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

/**
 * A row exists only once somebody has changed or answered something. The defaults here must agree
 * with what prefsOf and mayBeAsked assume where there is no row.
 */
export const prefsTables = {
  'what people want of quick replies': `
  create table quickReplyPrefs (
    membershipId text primary key references memberships on delete cascade,
    strip integer not null default 1,
    usual text,                               -- yes, no; null: they have not said
    askAfter text                             -- not before this time
  ) strict, without rowid;`,
};

type Row = { strip: number; usual: 'yes' | 'no' | null; askAfter: string | null };

const rowOf = ({ membershipId }: Member) =>
  get<Row>(sql`select strip, usual, askAfter from quickReplyPrefs where membershipId = ${membershipId}`);

/**
 * The strip counts as on unless a 0 is stored, so a person without a row sees it. `available`
 * needs all three of the flags from qimoStatus.
 */
export function prefsOf(member: Member): QuickReplyPrefs {
  const { available, enabled, quickReplies } = qimoStatus(member);
  const row = rowOf(member);
  return {
    available: available && enabled && quickReplies,
    strip: row?.strip !== 0,
    usual: row?.usual ?? null,
  };
}

/** Whether it is time to ask if they want their usual replies suggested. */
export function mayBeAsked(member: Member): boolean {
  // Times are compared as text. A missing `askAfter` becomes '', which sorts before any time, so
  // that person may be asked at once.
  const row = rowOf(member);
  return !row || (row.usual === null && (row.askAfter ?? '') <= now());
}

export const changePrefs = (
  member: Member,
  change: { strip?: boolean | undefined; usual?: 'yes' | 'no' | undefined },
): QuickReplyPrefs =>
  write(() => {
    const { membershipId } = member;
    // The update below changes nothing where there is no row, so one with the defaults is put
    // there first. A row that exists is left as it is.
    run(sql`insert or ignore into quickReplyPrefs (membershipId) values (${membershipId})`);
    update('quickReplyPrefs', change, sql`membershipId = ${membershipId}`);
    // A "no" also drops what was counted so far, in the same write. countReplies passes over
    // people with a "no", so it does not fill up again.
    if (change.usual === 'no') forget(membershipId);
    return prefsOf(member);
  });

const A_MONTH_MS = 30 * DAY_MS;

export function answerOffer(member: Member, answer: 'yes' | 'not_now' | 'never'): QuickReplyPrefs {
  // "never" is stored as "no" and therefore deletes the counted replies too.
  if (answer !== 'not_now') return changePrefs(member, { usual: answer === 'yes' ? 'yes' : 'no' });
  // "not_now" leaves `usual` as it was and only moves `askAfter` 30 days ahead. The upsert keeps a
  // stored `strip`, and a new row gets the default.
  return write(() => {
    run(
      sql`insert into quickReplyPrefs (membershipId, askAfter) values (${member.membershipId}, ${fromNow(A_MONTH_MS)})
          on conflict do update set askAfter = excluded.askAfter`,
    );
    return prefsOf(member);
  });
}

/** What was counted goes. They can say yes again later. */
export const forgetReplies = (member: Member): QuickReplyPrefs =>
  write(() => {
    // `usual` goes back to null and not to "no", so counting goes on and the question can return
    // after a month.
    forget(member.membershipId);
    run(
      sql`update quickReplyPrefs set usual = null, askAfter = ${fromNow(A_MONTH_MS)}
          where membershipId = ${member.membershipId}`,
    );
    return prefsOf(member);
  });

function forget(membershipId: string): void {
  run(sql`delete from usualReplies where membershipId = ${membershipId}`);
}
