/**
 * How a reply that waits becomes a message on its way: in one transaction, after which nothing calls it back. Only then
 * does `deliver` take it to the mail server.
 */
import { now } from '#server/core/clock.ts';
import { all, get, run, type Sql, sql, update, whenWritten } from '#server/core/database.ts';
import { dueJob } from '#server/core/jobs.ts';
import { Refusal } from '#server/core/refusal.ts';
import { releaseFiles } from '#server/domains/files/public/carriers.ts';
import { rememberEmail } from '#server/domains/mail/public/emails.ts';
import { newMessageId } from '#server/domains/mail/public/send-email.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import { attachmentsFrom } from '../messages/attachments.ts';
import { addMessage } from '../messages/messages.ts';
import { recordDelivery } from './deliveries.ts';
import { deliver } from './delivering.ts';
import { finishDraft } from './drafts.ts';
import type { HoldRow } from './hold-row.ts';
import { whyNotTheirs } from './may-go.ts';
import { replySubject } from './reply-email.ts';
import { tellWriter } from './tell-writer.ts';

export const holdIsDue = dueJob('send-reply', ({ id }: { id: string }) => {
  // It may have been sent, undone or moved. Only one with a time of its own can be moved.
  const hold = get<HoldRow>(
    sql`select * from ticketHolds where id = ${id} and messageId is null and (not scheduled or sendAt <= ${now()})`,
  );
  if (!hold) return;
  const messageId = letGo(hold);
  whenWritten(() => void deliver(messageId).catch(console.error));
});

/**
 * Part of a write in which somebody may do less than before: what they cannot send any more does not look until its time as if it
 * would go. It stands on its ticket as not sent. `which`: a condition on the table `ticketHolds`.
 */
export function endLostHolds(which: Sql): void {
  const holds = all<HoldRow>(sql`select * from ticketHolds where messageId is null and ${which}`);
  for (const hold of holds) {
    const deliveryError = whyNotTheirs(hold.ticketId, hold.authorId);
    // At once: whoever may write again a moment later does not find that it has gone before its time.
    if (deliveryError) recordDelivery(letGo(hold), { delivery: 'failed', deliveryError });
  }
}

/** Part of a write: the hold ends, its message begins. Answers the message's id, for `deliver`. */
export function letGo(hold: HoldRow): string {
  const { ticketId, organizationId, authorId, draftId, clientKey } = hold;
  const ticket = get<{ number: number; subject: string; mailboxId: string; address: string }>(
    sql`select number, mailboxId, address, coalesce(
          (select ticketMessages.subject from ticketMessages
            where ticketId = tickets.id and via = 'email' and not automaticAnswer and ticketMessages.subject is not null
            order by at desc limit 1),
          tickets.subject) as subject
        from tickets join mailboxes on mailboxes.id = mailboxId where tickets.id = ${ticketId}`,
  );
  if (!ticket) throw new Error('Only tickets with a mailbox have held replies.');
  const number = settingsOf(organizationId).numberInSubject ? ticket.number : undefined;
  const messageId = addMessage(ticketId, {
    kind: 'out',
    via: 'email',
    subject: replySubject(ticket.subject, number),
    to: [hold.to],
    cc: JSON.parse(hold.cc) as string[],
    bcc: JSON.parse(hold.bcc) as string[],
    text: hold.text,
    authorId,
    clientKey,
    attachments: attachmentsFrom(JSON.parse(hold.fileIds) as string[]),
  });
  const { mailboxId, address } = ticket;
  const email = { organizationId, mailboxId, messageId: newMessageId(address) };
  rememberEmail({ ...email, ticketMessageId: messageId });
  releaseFiles(hold.id);
  update('ticketHolds', { messageId, draftId: null }, sql`id = ${hold.id}`);
  tellWriter(hold);
  if (draftId) finishDraft(draftId, 'sent', { actorId: authorId });
  return messageId;
}

/** Part of a write: an e-mail that could not be sent may go now. `deliver` has to follow. */
export function tryAgain(messageId: string, membershipId: string): void {
  const isFree = run(
    sql`update ticketMessages set delivery = null, deliveryError = null
        where id = ${messageId} and delivery = 'failed'
          and exists (select 1 from ticketHolds where messageId = ticketMessages.id)`,
  );
  if (!isFree) throw new Refusal(409, 'gone', 'This email is on its way again already.');
  const which = sql`messageId = ${messageId}`;
  // What was late is wanted now.
  update('ticketHolds', { handedOver: false, sendAt: now() }, which);
  const hold = get<HoldRow>(sql`select * from ticketHolds where ${which}`);
  // Whoever sends on what a colleague left behind answers for it.
  if (hold && whyNotTheirs(hold.ticketId, hold.authorId)) {
    update('ticketHolds', { authorId: membershipId }, which);
  }
}
