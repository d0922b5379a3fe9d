/** What colleagues put under a customer's e-mail. The customer is told, so it is there only once that has gone. */
import { createHash } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { messageIdOf, referencesOf, rememberEmail } from '#server/domains/mail/public/emails.ts';
import { newMessageId, sendEmail } from '#server/domains/mail/public/send-email.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import { reactionSentence } from '#shared/vocabulary/emails.ts';
import { linesToHtml } from '#shared/vocabulary/signatures.ts';
import { needAnswerable } from '../replies/replies.ts';
import { replySubject } from '../replies/reply-email.ts';
import { tellOfTicket } from '../ticket/changes.ts';
import type { StoredMessage } from './messages.ts';

type Email = {
  subject: string;
  number: number;
  to: string;
  mailboxId: string;
  address: string;
  name: string;
};

const nameOf = ({ membershipId }: Member, messageId: string, emoji: string) =>
  [messageId, emoji, membershipId].join(' ');

const underway = new Map<string, Promise<void>>();

/** Asked twice at once, as by a press on a slow line and another one, it tells the customer once. */
export function react(member: Member, ticketId: string, messageId: string, emoji: string): Promise<void> {
  const name = nameOf(member, messageId, emoji);
  const reaction =
    underway.get(name) ??
    tellOfReaction(member, ticketId, messageId, emoji).finally(() => underway.delete(name));
  underway.set(name, reaction);
  return reaction;
}

async function tellOfReaction(
  member: Member,
  ticketId: string,
  messageId: string,
  emoji: string,
): Promise<void> {
  const { organizationId, membershipId } = member;
  needAnswerable(ticketId);
  const own = sql`messageId = ${messageId} and emoji = ${emoji} and membershipId = ${membershipId}`;
  if (get(sql`select 1 from messageReactions where ${own}`)) return;
  const about = get<Email>(
    sql`select coalesce(ticketMessages.subject, tickets.subject) as subject, number, fromEmail as "to",
          mailboxId, address, displayName as name
        from ticketMessages join tickets on tickets.id = ticketId join mailboxes on mailboxes.id = mailboxId
          join memberships on memberships.id = ${membershipId} join users on users.id = userId
        where ticketMessages.id = ${messageId} and ticketId = ${ticketId} and kind = 'in' and via = 'email'
          and fromEmail is not null`,
  );
  if (!about) throw notFound('This email is not here any more.');

  const { subject, number, to, mailboxId, address, name } = about;
  const answered = messageIdOf(messageId);
  const text = reactionSentence(name, emoji);
  // The same with every attempt, so that mail apps know one again whose first answer was lost.
  const ownId = newMessageId(
    address,
    createHash('sha256')
      .update(nameOf(member, messageId, emoji))
      .digest('hex'),
  );
  const email = { organizationId, mailboxId, messageId: ownId, ticketMessageId: messageId, alias: true };
  write(() => rememberEmail(email));
  const outcome = await sendEmail(mailboxId, {
    messageId: ownId,
    references: [...referencesOf(ticketId).filter((id) => id !== answered), ...(answered ? [answered] : [])],
    from: { name, address },
    to: [to],
    cc: [],
    subject: replySubject(subject, settingsOf(organizationId).numberInSubject ? number : undefined),
    text,
    html: linesToHtml(text),
    files: [],
  });
  // Where the mail server hung up once it had the whole e-mail, another one would most likely be the customer's second.
  const hasFailed = outcome.delivery === 'failed' && outcome.deliveryError !== 'interrupted';
  if (hasFailed || outcome.delivery === 'bounced') {
    throw new Refusal(502, 'not_sent', 'The email about it could not be sent. Try again.');
  }
  write(() => {
    run(
      sql`insert into messageReactions (messageId, emoji, membershipId, at)
          select id, ${emoji}, ${membershipId}, ${now()} from ticketMessages where id = ${messageId}
          on conflict do nothing`,
    );
    tellOfTicket(ticketId);
  });
}

/** Part of a write: one's own. Nobody is told. */
export function removeReaction(
  { membershipId }: Member,
  { id: messageId, ticketId }: StoredMessage,
  emoji: string,
): void {
  run(
    sql`delete from messageReactions where messageId = ${messageId} and emoji = ${emoji}
          and membershipId = ${membershipId}`,
  );
  tellOfTicket(ticketId);
}
