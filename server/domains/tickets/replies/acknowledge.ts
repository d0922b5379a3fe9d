/** The mailbox's “we got your email” reply, the last station on a new ticket's road. */
import { get, sql, whenWritten } from '#server/core/database.ts';
import { automaticReplyTo } from '#server/domains/mail/public/automatic-reply.ts';
import type { IncomingMail } from '#server/domains/mail/public/incoming-mail.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { NewMessage } from '../messages/messages.ts';
import { recordTicketEvent } from '../ticket/events.ts';
import { deliver } from './delivering.ts';
import { depart } from './depart.ts';
import { replySubject } from './reply-email.ts';

/** Part of a write. The ticket still waits for a person: neither its status nor who has it changes. */
export function acknowledge(ticketId: string, mail: IncomingMail): void {
  const ticket = get<{ organizationId: string; number: number; subject: string; customerEmail: string }>(
    sql`select organizationId, number, subject, customerEmail from tickets
        where id = ${ticketId} and status <> 'spam' and customerEmail is not null`,
  );
  if (!ticket || mail.isAutomatic) return;
  const { organizationId, number, subject, customerEmail } = ticket;
  const reply = automaticReplyTo(mail.mailbox, customerEmail, mail.at);
  if (!reply) return;
  const message: NewMessage = {
    kind: 'out',
    via: 'email',
    subject: replySubject(subject, settingsOf(organizationId).numberInSubject ? number : undefined),
    to: [customerEmail],
    text: reply.text,
    autoReply: true,
  };
  const messageId = depart(ticketId, message, { signature: reply.signature, then: 'needs_reply' });
  const detail = reply.isOutOfHours ? ({ how: 'out_of_hours' } as const) : {};
  recordTicketEvent(ticketId, { kind: 'acknowledged', detail });
  whenWritten(() => void deliver(messageId).catch(console.error));
}
