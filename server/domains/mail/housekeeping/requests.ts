/** What people ask to be done on a mailbox's mail server. */

import { fromNow, now } from '#server/core/clock.ts';
import { all, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { mailHistoryRule, makeRoomRule } from '#shared/rules/mailboxes.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { MAKE_ROOM_BATCH } from '#shared/vocabulary/mailboxes.ts';
import { managedMailbox } from '../connecting/managed.ts';
import type { MailboxRow } from '../mailbox-row.ts';
import { trashEmailsOf } from '../public/deleted-tickets.ts';
import { changeHistory, measureOlder } from './older-mail.ts';
import { housekeepingOf, isReachable } from './settings.ts';
import { queueWork } from './work.ts';

type Mailbox = { id: string; organizationId: string };

const onMailbox = { can: 'varno.manage', sees: { managed: managedMailbox } } as const;

export const housekeepingRoutes = [
  route('POST', '/mailboxes/:managed/tidy', onMailbox, ({ managed }) =>
    write(() => told(managed, { queued: tidy(managed) })),
  ),
  route('POST', '/mailboxes/:managed/make-room', { ...onMailbox, body: makeRoomRule }, ({ managed, body }) =>
    write(() => told(managed, { queued: makeRoom(managed, body.olderThanMonths) })),
  ),
  route('POST', '/mailboxes/:managed/older/measure', onMailbox, ({ managed }) => {
    needRead(managed);
    write(() => measureOlder(managed));
  }),
  route(
    'POST',
    '/mailboxes/:managed/history',
    { ...onMailbox, body: mailHistoryRule },
    ({ managed, body }) => {
      if (body.action === 'start' || body.action === 'resume') needRead(managed);
      write(() => changeHistory(managed, body.action));
    },
  ),
];

/** Nobody would answer whoever waits. */
function needRead(mailbox: MailboxRow): void {
  if (mailbox.status === 'paused') {
    throw new Refusal(409, 'paused', 'This mailbox is paused. Resume it first.');
  }
  if (!isReachable(mailbox)) {
    throw new Refusal(409, 'not_read', 'Halvo Varno does not read this mailbox on its mail server.');
  }
}

/** The mailbox tells how much is still to do. */
function told<Answer>({ organizationId }: Mailbox, answer: Answer): Answer {
  emit({ organizationId }, { type: 'settings' });
  return answer;
}

const TIDY_DAYS = 365;

/** Part of a write: the e-mails that are here are treated as new ones would be. Answers how many. */
function tidy({ id }: Mailbox): number {
  const { afterIntake, serverDelete } = housekeepingOf(id);
  const since = fromNow(-TIDY_DAYS * DAY_MS);
  const recent = sql`select id, mailboxId, ${now()} as due from serverMails
      where mailboxId = ${id} and folder = 'inbox' and at >= ${since}`;
  const treated = afterIntake === 'leave' ? 0 : queueWork(afterIntake, recent);
  if (serverDelete !== 'trash') return treated;
  const deleted = all<{ id: string; deletedAt: string }>(
    sql`select id, deletedAt from tickets where mailboxId = ${id} and deletedAt >= ${since}`,
  );
  return deleted.reduce((sum, ticket) => sum + trashEmailsOf(ticket.id, ticket.deletedAt), treated);
}

/**
 * Part of a write: old e-mails go to the server's Trash, if all that they brought is here and stays. Answers how many;
 * those that are left go the next time.
 */
function makeRoom({ id }: Mailbox, months: number): number {
  const before = new Date(now());
  before.setUTCMonth(before.getUTCMonth() - months);
  const old = sql`select serverMails.id, serverMails.mailboxId, ${now()} as due from serverMails
        join ticketMessages on ticketMessages.id = ticketMessageId
        join tickets on tickets.id = ticketId and deletedAt is null
      where serverMails.mailboxId = ${id} and serverMails.at < ${before.toISOString()}
        and not exists (select 1 from attachments where messageId = ticketMessageId and fileId is null)
        and not exists (select 1 from serverWork where mailId = serverMails.id and action = 'trash')
      order by serverMails.at limit ${MAKE_ROOM_BATCH}`;
  return queueWork('trash', old);
}
