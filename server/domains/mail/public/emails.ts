/**
 * The ticket messages that mail servers know, each under its Message-ID (here without the angle brackets). Every
 * e-mail that came in or goes out is remembered, so that none is taken in twice, answers find their ticket and
 * delivery reports the message they are about.
 */
import { all, get, run, sql } from '#server/core/database.ts';

type Email = { organizationId: string; mailboxId: string; messageId: string; ticketMessageId: string };

/** Part of a write. A name that some other e-mail has already stays with that one. */
export function rememberEmail(email: Email): void {
  const { organizationId, mailboxId, messageId, ticketMessageId } = email;
  run(
    sql`insert into emails (organizationId, mailboxId, messageId, ticketMessageId)
        values (${organizationId}, ${mailboxId}, ${messageId}, ${ticketMessageId}) on conflict do nothing`,
  );
}

export function isRemembered(mailboxId: string, messageId: string): boolean {
  const email = sql`select 1 from emails where mailboxId = ${mailboxId} and messageId = ${messageId}`;
  return get(email) !== undefined;
}

/**
 * The message of the mailbox's tickets that one of these names, the last one first: references are listed from the
 * oldest to the newest. Other mailboxes' tickets may be seen by other people.
 */
export function referredMessage(
  mailboxId: string,
  messageIds: readonly string[],
):
  | { id: string; ticketId: string; kind: 'in' | 'out'; cc: string; bcc: string; delivery: string | null }
  | undefined {
  return get(
    sql`select ticketMessages.id, ticketId, kind, cc, bcc, delivery
        from json_each(${JSON.stringify(messageIds)}) as named join emails on messageId = value
          join ticketMessages on ticketMessages.id = ticketMessageId join tickets on tickets.id = ticketId
        where emails.mailboxId = ${mailboxId} and tickets.mailboxId = ${mailboxId}
        order by named.key desc limit 1`,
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
