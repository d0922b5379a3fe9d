/** A ticket as the engine reads it: what the customer and the team wrote to each other, in the words that people see. */
import { all, get, sql } from '#server/core/database.ts';
import { shownText } from '#server/domains/mail/public/shown-text.ts';
import type { QimoTaskEngineInput } from '#shared/rules/qimo-tasks.ts';
import { splitQuoted } from '#shared/vocabulary/quoted-text.ts';

/** The newest ones, and the one with which it all began. */
const MOST_MESSAGES = 12;
/**
 * In characters, for each message. Twice as much is read at first, so that up to 6000 can remain
 * once the quoted part is gone.
 */
const LONGEST = 6000;

type Message = {
  kind: 'in' | 'out';
  name: string | null;
  at: string;
  text: string;
  html: string | null;
  /**
   * 1 or 0, as the comparison in the query gives it.
   */
  isFirst: number;
};

type TicketRecord = Pick<QimoTaskEngineInput, 'business' | 'subject' | 'customer' | 'messages'>;

export function ticketRecord(ticketId: string): TicketRecord {
  const ticket = get<{ business: string; subject: string; customer: string | null }>(
    sql`select organizations.name as business, subject, customerName as customer
        from tickets join organizations on organizations.id = organizationId where tickets.id = ${ticketId}`,
  );
  const first = sql`(select min(rowKey) from ticketMessages where ticketId = ${ticketId})`;
  // Eleven at most, which leaves room for the first message within the twelve. Automatic replies
  // take no place here; the first message is read even if it is one.
  const newest = sql`select rowKey from ticketMessages
      where ticketId = ${ticketId} and not autoReply order by rowKey desc limit ${MOST_MESSAGES - 1}`;
  // The left joins keep messages that have no author among the members; their name is then the one
  // the mail came with. A first message that is also among the newest comes once.
  const messages = all<Message>(
    sql`select kind, coalesce(displayName, fromName) as name, ticketMessages.at, text, html, rowKey = ${first} as isFirst
        from ticketMessages
          left join memberships on memberships.id = authorId left join users on users.id = userId
        where ticketId = ${ticketId} and (rowKey = ${first} or rowKey in (${newest})) order by rowKey`,
  );
  // A ticket that is not found gives empty texts and no customer, not an error. Cutting can split
  // a character made of two halves, which `toWellFormed` mends in the messages.
  return {
    business: (ticket?.business ?? '').slice(0, 160),
    subject: (ticket?.subject ?? '').slice(0, 300),
    customer: ticket?.customer?.slice(0, 200) ?? null,
    messages: messages.map(({ kind, name, at, isFirst, ...message }) => {
      const whole = shownText(message, 2 * LONGEST);
      // What the first one quotes stands nowhere else.
      const text = isFirst ? whole : splitQuoted(whole).fresh;
      return {
        from: kind === 'in' ? 'customer' : 'team',
        name: (name ?? '').slice(0, 200),
        at,
        text: text.slice(0, LONGEST).toWellFormed(),
      };
    }),
  };
}
