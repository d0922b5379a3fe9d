/**
 * The ticket messages that mail servers know, each under its Message-ID (here without the angle brackets). Every
 * e-mail that came in or goes out is remembered, so that none is taken in twice, answers find their ticket and
 * delivery reports the message they are about.
 */
import { get, insert, sql } from '#server/core/database.ts';

type Email = { organizationId: string; mailboxId: string; messageId: string; ticketMessageId: string };

/** Part of a write. */
export function rememberEmail(email: Email): void {
  insert('emails', email);
}

export function isRemembered(mailboxId: string, messageId: string): boolean {
  const email = sql`select 1 from emails where mailboxId = ${mailboxId} and messageId = ${messageId}`;
  return get(email) !== undefined;
}

/** The message that one of these names, the last one first: references are listed from the oldest to the newest. */
export function referredMessage(
  organizationId: string,
  messageIds: readonly string[],
): { id: string; ticketId: string; mailboxId: string } | undefined {
  return get(
    sql`select ticketMessages.id, ticketId, mailboxId
        from json_each(${JSON.stringify(messageIds)}) join emails on messageId = value
          join ticketMessages on ticketMessages.id = ticketMessageId
        where emails.organizationId = ${organizationId} order by key desc limit 1`,
  );
}
