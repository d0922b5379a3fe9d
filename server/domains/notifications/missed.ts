/**
 * Tells people by e-mail that something waits for them, when it stayed unread for as long as they chose. Each gets one such
 * e-mail an hour at most, and none while the app is open somewhere.
 */

import { fromNow, now, nowInMs } from '#server/core/clock.ts';
import { all, get, run, sql, whenWritten } from '#server/core/database.ts';
import { canSignIn } from '#server/core/demo.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { note } from '#server/core/no-room.ts';
import { settings } from '#server/core/settings.ts';
import { isOnline } from '#server/domains/live/public/presence.ts';
import { sendAppEmail } from '#server/domains/mail/public/app-email.ts';
import { ts } from '#shared/i18n-server/ts.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import type { NewsKind } from '#shared/vocabulary/notifications.ts';
import { pathIn } from '#shared/vocabulary/paths.ts';
import { type Reader, readersAmong } from './settings.ts';

/** English alone has another form for one; the other languages put the number behind a label. */
const LINES: Readonly<Record<NewsKind, readonly [one: string, several: string] | null>> = {
  mention: ['1 mention', '{n} mentions'],
  direct: ['1 direct message', '{n} direct messages'],
  thread_reply: ['1 reply in a thread you follow', '{n} replies in threads you follow'],
  ticket_discussion: ['1 message in a ticket discussion', '{n} messages in ticket discussions'],
  assigned: ['1 ticket assigned to you', '{n} tickets assigned to you'],
  reminder: ['1 reminder', '{n} reminders'],
  checkin: ['1 check-in', '{n} check-ins'],
  suggestion: ['1 suggestion', '{n} suggestions'],
  // Of these no e-mail tells.
  bounced: null,
  live_chat: null,
  hot_lead: null,
  new_ticket: null,
  product_report: null,
  product_message: null,
  mailbox_full: null,
  mailbox_failing: null,
  mailbox_request: null,
  mailbox_decided: null,
  approval: null,
  approval_update: null,
  game: null,
  drafts_ready: null,
  sibbo_summary: null,
  sibbo_minutes: null,
  call: null,
};

/** Part of a write: something new waits for the person. */
export function waitForMissed(
  { membershipId, settings: { email, emailDelayMin } }: Reader,
  kind: NewsKind,
): void {
  // News of a kind that has no line, or for a person with e-mail off, leaves no mark and plans no
  // job.
  if (!email || !LINES[kind]) return;
  // The row counts as changed when it is new or when waits was false; one that waits already is
  // left alone by the where. So of three messages in a row the first plans the job and the other
  // two join it.
  const isFirst = run(
    sql`insert into missedNews (membershipId, waits) values (${membershipId}, true)
        on conflict do update set waits = true where not waits`,
  );
  if (isFirst) schedule(tellMissed, fromNow(emailDelayMin * 60_000), { membershipId });
}

/**
 * Looks at everything afresh when it runs, since settings, reading and presence may have changed
 * after it was planned. It ends in one of three ways: with nothing to tell it clears waits, when
 * it is too early it plans itself again with waits still set, and otherwise it marks the news as
 * told and mails after the write.
 */
const tellMissed = dueJob('tell-missed-news', ({ membershipId }: { membershipId: string }) => {
  const reader = readersAmong([membershipId]).find(({ userId }) =>
    get(sql`select 1 from users where id = ${userId} and ${canSignIn(sql`id`)}`),
  );
  const { email = false, emailDelayMin = 30 } = reader?.settings ?? {};
  const delay = emailDelayMin * 60_000;
  const missed = all<{ kind: NewsKind; at: string; n: number }>(
    sql`select kind, min(at) as at, count(*) as n from notifications
        where membershipId = ${membershipId} and readAt is null and not emailed group by kind`,
  ).filter(({ kind }) => LINES[kind]);
  // With nothing missed this is Infinity, which goes no further because the next condition
  // returns.
  const oldest = Math.min(...missed.map(({ at }) => Date.parse(at)));
  if (!reader || !email || missed.length === 0) {
    // If waits stayed true here, waitForMissed would take a job for planned and later news would
    // plan none.
    run(sql`update missedNews set waits = false where membershipId = ${membershipId}`);
    return;
  }
  const last = get<{ sentAt: string | null }>(
    sql`select sentAt from missedNews where membershipId = ${membershipId}`,
  );
  // The later of two moments: the oldest news has waited its delay, and an hour has gone by since
  // the last e-mail. News from 10:00 with a delay of 30 minutes and an e-mail sent at 9:50 gives
  // 10:50; with no e-mail before, it gives 10:30.
  const nextAt = Math.max(oldest + delay, last?.sentAt ? Date.parse(last.sentAt) + HOUR_MS : 0);
  const isOpen = isOnline(membershipId);
  if (isOpen || nextAt > nowInMs()) {
    // While the app is open the whole delay starts again from now, whatever the age of the news.
    const at = isOpen ? fromNow(delay) : new Date(nextAt).toISOString();
    schedule(tellMissed, at, { membershipId });
    return;
  }
  run(sql`update missedNews set waits = false, sentAt = ${now()} where membershipId = ${membershipId}`);
  run(sql`update notifications set emailed = true where membershipId = ${membershipId} and readAt is null`);
  whenWritten(() => {
    // The mail server may be away for a while.
    sendAppEmail(emailFor(reader, missed)).catch(() => note(() => tryAgain(membershipId)));
  });
});

/**
 * Takes back the mark on what is still unread, so that the next job counts it again; what was read
 * meanwhile stays out. The time in sentAt remains, but the hour counted from it is over when this
 * job runs.
 */
function tryAgain(membershipId: string): void {
  run(sql`update notifications set emailed = false where membershipId = ${membershipId} and readAt is null`);
  run(sql`update missedNews set waits = true where membershipId = ${membershipId}`);
  schedule(tellMissed, fromNow(HOUR_MS), { membershipId });
}

function emailFor(
  { userId, organizationId, language }: Reader,
  missed: readonly { kind: NewsKind; n: number }[],
) {
  const to = get<{ email: string }>(sql`select email from users where id = ${userId}`)?.email ?? '';
  const name =
    get<{ name: string }>(sql`select name from organizations where id = ${organizationId}`)?.name ?? '';
  // The lines follow the order of LINES, not that of the query, so mentions come first.
  const lines = Object.entries(LINES).flatMap(([kind, line]) => {
    const n = missed.find((its) => its.kind === kind)?.n;
    if (!n || !line) return [];
    const [one, several] = line;
    return `- ${language === 'en' && n === 1 ? one : ts(language, several, { n })}`;
  });
  return {
    to,
    subject: ts(language, 'What you missed in {vavado} on Halvo Varno', { vavado: name }),
    text: [
      ts(language, 'You have new activity in {vavado}:', { vavado: name }),
      lines.join('\n'),
      ts(language, 'Open Halvo Varno: {link}', { link: settings.url + pathIn(organizationId, '/app') }),
      ts(language, 'Change these emails: {link}', {
        link: settings.url + pathIn(organizationId, '/app/notifications'),
      }),
    ].join('\n\n'),
  };
}
