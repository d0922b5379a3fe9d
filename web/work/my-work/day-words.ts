/*
 * Puts the records of the start page into words: what the person did, how long somebody has
 * waited, and one sentence on all that waits. The functions keep no state, and `now` can be passed
 * in, which lets a test fix the time.
 */
import type { DayAction, MyWork } from '#shared/records/my-work.ts';
import { HOUR_MS, MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { isMentionOrReply } from '#shared/vocabulary/notifications.ts';
import { STATUS_LABELS } from '#shared/vocabulary/tickets.ts';
import { translate, withCommas } from '#web/foundation/words.ts';

/** What the person did, as the title of its row. */
export function myDayActionText(
  { kind, to, status }: DayAction,
  ownMembershipId: string | undefined,
): string {
  if (kind === 'assigned') {
    if (!to) return translate('Gave it to nobody');
    return to.membershipId === ownMembershipId
      ? translate('Took it')
      : translate('Gave it to {name}', { name: to.name });
  }
  if (status === 'waiting') return translate('Set to Waiting');
  if (status) return translate('Marked {status}', { status: translate(STATUS_LABELS[status]) });
  return translate('Changed it');
}

/** How long somebody has waited, to stand in a sentence. */
export function waitedText(since: string, now = Date.now()): string {
  const waited = now - Date.parse(since);
  // Less than a minute still reads as 1: after 10 seconds the division gives 0, which is raised.
  if (waited < HOUR_MS) return translate('{n} min', { n: Math.max(1, Math.floor(waited / MINUTE_MS)) });
  const hours = Math.floor(waited / HOUR_MS);
  // Hours go on up to 47, then whole days are counted, rounded down: 50 hours read as 2 days.
  return hours < 48 ? translate('{n} h', { n: hours }) : translate('{n} days', { n: Math.floor(hours / 24) });
}

/** All that waits, in one sentence. */
export function summaryText({ tickets, notifications, direct }: MyWork, openTasks: number): string {
  // Unread news of other kinds, such as an assignment, is not counted here.
  const unread = notifications.filter(({ read, kind }) => !read && isMentionOrReply(kind)).length;
  const parts = [
    several(tickets.length, translate('1 ticket needs your reply'), (n) =>
      translate('{n} tickets need your reply', { n }),
    ),
    several(unread, translate('1 new mention or reply'), (n) =>
      translate('{n} new mentions and replies', { n }),
    ),
    several(direct.length, translate('1 unread conversation'), (n) =>
      translate('{n} unread conversations', { n }),
    ),
    several(openTasks, translate('1 open task'), (n) => translate('{n} open tasks', { n })),
  ].filter((part) => part !== null);
  return parts.length > 0 ? `${withCommas(parts)}.` : translate('Nothing new since you last looked.');
}

/**
 * Null for zero lets `summaryText` drop the part, so the sentence names nothing of which there is
 * none.
 */
const several = (n: number, one: string, many: (n: number) => string): string | null =>
  n === 0 ? null : n === 1 ? one : many(n);
