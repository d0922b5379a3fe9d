/** The tickets and e-mails of an organization, without their subjects and texts. */
import { all, anyOf, get, joinSql, type Sql, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { ownWords } from '#server/domains/mail/public/shown-text.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import type {
  VisitEmail,
  VisitPage,
  VisitTicket,
  VisitTicketThread,
} from '#shared/records/support-visits.ts';
import type { VisitTicketView } from '#shared/vocabulary/support-visits.ts';
import { shownIds } from '../shown.ts';
import type { VisitRow } from '../tables.ts';
import { cutPage, PAGE_AND_MORE } from './find.ts';
import { firstNameOrNull, nameSeen, withoutAddresses } from './harmless.ts';

type TicketRow = Pick<VisitTicket, 'id' | 'number' | 'lastMessageAt' | 'status' | 'deletedAt' | 'files'> & {
  customerName: string | null;
  customerEmail: string | null;
  mailbox: string | null;
};

const ticketColumns = sql`tickets.id, tickets.number, tickets.lastMessageAt, tickets.status, tickets.deletedAt,
    customerName, customerEmail, (select name from mailboxes where mailboxes.id = mailboxId) as mailbox,
    (select count(*) from ticketMessages join attachments on messageId = ticketMessages.id
      where ticketId = tickets.id) as files`;

const asTicket = ({ customerName, customerEmail, mailbox, ...ticket }: TicketRow): VisitTicket => ({
  ...ticket,
  customer: nameSeen(customerName, customerEmail),
  mailboxName: withoutAddresses(mailbox ?? ''),
});

const OPEN = ['needs_reply', 'waiting', 'automatic', 'snoozed'];
/** The views of the inbox that each shows. */
const VIEWS: Record<VisitTicketView, readonly string[]> = {
  open: OPEN,
  deleted: ['deleted'],
  all: [...OPEN, 'done', 'spam', 'deleted'],
};

/** Those with the latest message first. With the first page come all of which the team shows an e-mail, however old they are. */
export function ticketsOf(
  { id: visitId, organizationId }: VisitRow,
  { view, before }: { view: VisitTicketView; before?: string | undefined },
): VisitPage<VisitTicket> {
  const withShown = sql`(select ticketId from ticketMessages where id in ${shownIds(visitId, 'email')})`;
  const views = VIEWS[view];
  const shown = before
    ? []
    : all<TicketRow>(
        // Few are shown, so they are found by their ids.
        sql`select ${ticketColumns} from tickets
            where id in ${withShown} and +organizationId = ${organizationId} and +inboxView in ${anyOf(views)}`,
      );
  // Of each view only the newest, which the index of the inbox has side by side.
  const newest = views.map(
    (its) => sql`rowKey in (select rowKey from tickets
        where organizationId = ${organizationId} and inboxView = ${its} and lastMessageAt < ${before ?? '9'}
          and id not in ${withShown}
        order by lastMessageAt desc limit ${PAGE_AND_MORE})`,
  );
  const found = all<TicketRow>(
    sql`select ${ticketColumns} from tickets where ${joinSql(newest, ' or ')}
        order by lastMessageAt desc, rowKey desc limit ${PAGE_AND_MORE}`,
  );
  const { page, next } = cutPage(found, ({ lastMessageAt }) => lastMessageAt);
  const listed = [...shown, ...page].toSorted((a, b) => (a.lastMessageAt < b.lastMessageAt ? 1 : -1));
  return { data: listed.map(asTicket), next };
}

/** Of an e-mail: more than anybody writes. */
const MOST_WORDS = 100_000;

type EmailRow = Pick<VisitEmail, 'id' | 'at' | 'delivery' | 'files'> & {
  kind: 'in' | 'out';
  fromName: string | null;
  fromEmail: string | null;
  author: string | null;
  byQimo: number;
};

export function ticketThread(visitId: string, ticketId: string): VisitTicketThread {
  const ticket = get<TicketRow>(sql`select ${ticketColumns} from tickets where id = ${ticketId}`);
  if (!ticket) throw notFound('This ticket is not here any more.');
  const emails = all<EmailRow>(
    sql`select id, at, delivery, kind, fromName, fromEmail, byQimo, ${memberName(sql`authorId`)} as author,
          (select count(*) from attachments where messageId = ticketMessages.id) as files
        from ticketMessages where ticketId = ${ticketId} order by at, rowKey`,
  );
  const shown = new Map(
    all<{ id: string; subject: string | null; text: string; html: string | null }>(
      sql`select id, subject, text, html from ticketMessages
          where ticketId = ${ticketId} and id in ${shownIds(visitId, 'email')}`,
    ).map((email) => [email.id, email]),
  );
  return {
    ticket: asTicket(ticket),
    messages: emails.map(({ id, at, delivery, files, ...email }) => {
      const its = shown.get(id);
      return {
        id,
        hidden: !its,
        from: writerOf(email),
        at,
        files,
        delivery,
        subject: its?.subject ?? null,
        // The e-mails that it quotes were shown by nobody.
        text: its ? ownWords(its, MOST_WORDS) : null,
      };
    }),
    events: eventsOf(ticketId),
  };
}

function writerOf({
  author,
  byQimo,
  fromName,
  fromEmail,
}: Omit<EmailRow, 'id' | 'at' | 'delivery' | 'files'>) {
  return byQimo ? 'Halvo Qimo' : nameSeen(author ?? fromName, fromEmail) || 'Halvo Varno';
}

/** Of the details only words that the app itself has for them: the others name clients, rules and addresses. */
const harmlessDetail: Sql = sql`case kind when 'status' then detail ->> 'to' when 'priority' then detail ->> 'to'
    when 'snooze' then detail ->> 'action' end`;

const eventsOf = (ticketId: string): VisitTicketThread['events'] =>
  all<VisitTicketThread['events'][number] & { name: string | null; actorName: string | null }>(
    sql`select id, at, kind, ${memberName(sql`actorId`)} as name, actorName, ${harmlessDetail} as detail
        from ticketEvents where ticketId = ${ticketId} order by at, rowid`,
  ).map(({ name, actorName, ...event }) => ({
    ...event,
    // "Halvo Support" has no first name.
    byFirstName: firstNameOrNull(name) ?? (actorName && withoutAddresses(actorName)),
  }));
