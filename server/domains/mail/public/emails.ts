/**
 * The ticket messages that mail servers know, each under its Message-ID (here without the angle brackets). Every
 * e-mail that came in or goes out is remembered, so that none is taken in twice, answers find their ticket and
 * delivery reports the message they are about.
 */
import { fromNow } from '#server/core/clock.ts';
import { all, anyOf, get, run, sql } from '#server/core/database.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { linkServerMail } from '../housekeeping/server-mails.ts';
import type { DeliveryReport } from '../reading/delivery-reports.ts';
import { seenAlike } from './access.ts';
import type { IncomingMail, Receiver } from './incoming-mail.ts';

type Email = {
  organizationId: string;
  mailboxId: string;
  messageId: string;
  ticketMessageId: string;
  /** Another name of the message: its mail server gave it one, or it is that of a short e-mail about it. */
  alias?: boolean;
};

/** Part of a write. A name that some other e-mail has already stays with that one. */
export function rememberEmail(email: Email): void {
  const { organizationId, mailboxId, messageId, ticketMessageId, alias = false } = email;
  run(
    sql`insert into emails (organizationId, mailboxId, messageId, ticketMessageId, alias)
        values (${organizationId}, ${mailboxId}, ${messageId}, ${ticketMessageId}, ${alias}) on conflict do nothing`,
  );
}

/** An e-mail refers to others, and older ones can come later than it. */
const MOST_NAMED = 100;

/** Part of the write that puts an e-mail of the mail server on its ticket. */
export function rememberMail(mail: IncomingMail, ticketId: string, ticketMessageId: string): void {
  const { mailbox, messageId, references, serverMailId } = mail;
  const { id: mailboxId, organizationId } = mailbox;
  if (messageId) rememberEmail({ organizationId, mailboxId, messageId, ticketMessageId });
  if (serverMailId !== undefined) linkServerMail(serverMailId, ticketMessageId);
  run(
    sql`insert into namedMails select ${mailboxId}, value, ${ticketId} from ${anyOf(references.slice(-MOST_NAMED))}
        where not exists (select 1 from emails where mailboxId = ${mailboxId} and messageId = value)
        on conflict do nothing`,
  );
}

/** Tickets whose e-mails refer to one of these, which was not here then. */
export function ticketsNaming(mailboxId: string, messageIds: readonly string[]): string[] {
  const rows = all<{ ticketId: string }>(
    sql`select distinct ticketId from namedMails where mailboxId = ${mailboxId} and messageId in ${anyOf(messageIds)}`,
  );
  return rows.map(({ ticketId }) => ticketId);
}

export type KnownMessage = { id: string; kind: 'in' | 'out'; fromEmail: string | null; alias: number };

/** The message that mail servers know by one of these names. */
export function knownMessage(mailboxId: string, messageIds: readonly string[]): KnownMessage | undefined {
  return get(
    sql`select id, kind, fromEmail, alias from emails join ticketMessages on id = ticketMessageId
        where mailboxId = ${mailboxId} and messageId in ${anyOf(messageIds)} order by alias limit 1`,
  );
}

/**
 * The message that one of these names, the last one first: references are listed from the oldest to the newest. It is on a ticket of the
 * mailbox, or of another one that the same people see.
 */
export function referredMessage(
  mailboxId: string,
  messageIds: readonly string[],
):
  | { id: string; ticketId: string; kind: 'in' | 'out'; cc: string; bcc: string; delivery: string | null }
  | undefined {
  const ours = seenAlike(mailboxId);
  return get(
    sql`select ticketMessages.id, ticketId, kind, cc, bcc, delivery
        from json_each(${JSON.stringify(messageIds)}) as named join emails on messageId = value
          join ticketMessages on ticketMessages.id = ticketMessageId join tickets on tickets.id = ticketId
        where emails.mailboxId ${ours} and tickets.mailboxId ${ours}
        order by named.key desc limit 1`,
  );
}

export type ReportedMessage = { id: string; cc: string; bcc: string; delivery: string | null };

/** Mail servers try for some days before they give up. */
const LATEST_REPORT_MS = 7 * DAY_MS;

/**
 * The e-mail of ours that a mail server reports on. Many a report does not name it, or by a name that another server gave
 * it: then it is the latest one to somebody whom it names.
 */
export function reportedMessage(
  { id: mailboxId, organizationId }: Receiver,
  { messageIds, recipients }: DeliveryReport,
): ReportedMessage | undefined {
  const named = get<ReportedMessage>(
    sql`select ticketMessages.id, cc, bcc, delivery
        from json_each(${JSON.stringify(messageIds)}) as named join emails on messageId = value
          join ticketMessages on ticketMessages.id = ticketMessageId
        where mailboxId = ${mailboxId} and kind = 'out' order by named.key desc limit 1`,
  );
  const addresses = recipients.map(({ address }) => address).filter(Boolean);
  if (named || addresses.length === 0) return named;
  return get<ReportedMessage>(
    sql`select ticketMessages.id, cc, bcc, delivery from ticketMessages join tickets on tickets.id = ticketId
        where ticketMessages.organizationId = ${organizationId} and mailboxId = ${mailboxId}
          and kind = 'out' and via = 'email' and autoReply = 0 and at > ${fromNow(-LATEST_REPORT_MS)}
          and exists (select 1 from (select value from json_each("to") union all select value from json_each(cc))
            where lower(value) in ${anyOf(addresses)})
        order by at desc limit 1`,
  );
}

/** Mail apps find the conversation by any of them. */
const MOST_REFERENCES = 50;

/** What the ticket's next e-mail names: the conversation so far, and last what it answers. */
export function referencesOf(ticketId: string): string[] {
  const emails = all<{ messageId: string; kind: 'in' | 'out' }>(
    sql`select messageId, kind from emails join ticketMessages on id = ticketMessageId
        where ticketId = ${ticketId} and not (alias and kind = 'in') group by messageId order by at`,
  ).slice(-MOST_REFERENCES);
  const answered = emails.findLast(({ kind }) => kind === 'in');
  const others = emails.filter((email) => email !== answered);
  return [...others, ...(answered ? [answered] : [])].map(({ messageId }) => messageId);
}

/** The Message-ID under which one of ours went out. */
export function messageIdOf(ticketMessageId: string): string | undefined {
  return get<{ messageId: string }>(
    sql`select messageId from emails where ticketMessageId = ${ticketMessageId} and not alias`,
  )?.messageId;
}
