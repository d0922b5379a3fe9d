/**
 * The ticket messages that mail servers know, each under its Message-ID (here without the angle brackets). Every
 * e-mail that came in or goes out is remembered, so that none is taken in twice, answers find their ticket and
 * delivery reports the message they are about.
 */
import { all, get, insert, sql } from '#server/core/database.ts';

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

/** Mail apps find the conversation by any of them. */
const MOST_REFERENCES = 50;

/** What the ticket's next e-mail names: the conversation so far, and last what it answers. */
export function referencesOf(ticketId: string): string[] {
  const emails = all<{ messageId: string; kind: 'in' | 'out' }>(
    sql`select messageId, kind from emails join ticketMessages on id = ticketMessageId
        where ticketId = ${ticketId} group by messageId order by at`,
  ).slice(-MOST_REFERENCES);
  const answered = emails.findLast(({ kind }) => kind === 'in');
  const others = emails.filter((email) => email !== answered);
  return [...others, ...(answered ? [answered] : [])].map(({ messageId }) => messageId);
}

/** The Message-ID under which one of ours went out. */
export function messageIdOf(ticketMessageId: string): string | undefined {
  return get<{ messageId: string }>(
    sql`select messageId from emails where ticketMessageId = ${ticketMessageId}`,
  )?.messageId;
}
