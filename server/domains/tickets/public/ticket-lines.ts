/** Tickets as lists outside of the inbox tell of them. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import type { DayAction, WaitingTicket } from '#shared/records/my-work.ts';
import type { TicketLine } from '#shared/records/tickets.ts';
import type { TicketStatus } from '#shared/vocabulary/tickets.ts';
import { ticketsFound, ticketsSaying, ticketsWithAll } from '../inbox/search.ts';
import { MESSAGE_ROWS } from '../tables.ts';
import { visibleTickets } from './access.ts';

type Row = Pick<TicketLine, 'id' | 'number' | 'subject' | 'status' | 'priority' | 'product'> & {
  automatic: number;
  internal: number;
  liveChat: number;
  customerName: string | null;
  customerEmail: string | null;
};

const columns = sql`tickets.id, tickets.number, tickets.subject, status, automatic, internal, priority, customerName,
    customerEmail, product, liveChat`;

function asLine({ customerName, customerEmail, automatic, internal, liveChat, ...ticket }: Row): TicketLine {
  return {
    ...ticket,
    automatic: automatic === 1,
    internal: internal === 1,
    liveChat: liveChat === 1,
    customer: customerName || customerEmail ? { name: customerName, email: customerEmail } : null,
  };
}

/** Those that the person sees there. `which` is a condition on the table `tickets`, and may end with an order and a limit. */
export const ticketLines = (member: Member, which: Sql): TicketLine[] =>
  all<Row>(sql`select ${columns} from tickets where ${visibleTickets(member)} and ${which}`).map(asLine);

const lastRow = sql`tickets.rowKey * ${MESSAGE_ROWS} + ${MESSAGE_ROWS - 1}`;
/** What an automatic reply says answers nobody. */
const lastAnswer = sql`coalesce((select rowKey from ticketMessages as answers
    where rowKey between tickets.rowKey * ${MESSAGE_ROWS} and ${lastRow} and kind = 'out' and not autoReply
    order by rowKey desc limit 1), tickets.rowKey * ${MESSAGE_ROWS} - 1)`;
/** What came before somebody put the ticket away was dealt with, too. */
const firstUnanswered = sql`(select at from ticketMessages as questions
    where rowKey > ${lastAnswer} and rowKey <= ${lastRow} and kind = 'in'
      and at > coalesce(tickets.statusChosenAt, '') order by rowKey limit 1)`;

/** Since when the ticket's customer waits for an answer: a column for statements on the table `tickets`. */
export const waitingSince = sql`coalesce(${firstUnanswered}, lastMessageAt)`;

/**
 * The tickets with the person that need a reply: urgent ones and those of high priority, then whoever waits longest. Somebody who is
 * away for months may have thousands: `most` spares whoever shows a few.
 */
export function ticketsWaitingFor(member: Member, most = -1): WaitingTicket[] {
  const rows = all<Row & { waitingSince: string }>(
    sql`select ${columns}, ${waitingSince} as waitingSince from tickets
        where ${visibleTickets(member)} and inboxView = 'needs_reply' and assigneeId = ${member.membershipId}
        order by case priority when 'urgent' then 0 when 'high' then 1 else 2 end, waitingSince, tickets.rowKey
        limit ${most}`,
  );
  return rows.map(({ waitingSince, ...ticket }) => ({ ...asLine(ticket), waitingSince }));
}

/**
 * What the words stand for, the latest first, and before them the ticket whose number was typed. Each may stand in its subject, in the
 * customer's name or in a message.
 */
export function findTickets(member: Member, q: string, most: number): TicketLine[] {
  const visible = visibleTickets(member);
  const number = /^\s*#?(\d{1,12})\s*$/.exec(q)?.[1];
  const isIt = number ? sql`tickets.number = ${Number(number)}` : sql`false`;
  const isFound = sql`(tickets.rowKey in (select tickets.rowKey from tickets
      where organizationId = ${member.organizationId} and ${ticketsFound(q)})
    or tickets.rowKey in ${anyOf([...ticketsSaying(q, visible), ...ticketsWithAll(q, visible)])})`;
  return ticketLines(
    member,
    sql`${isFound} and inboxView <> 'deleted' order by ${isIt} desc, lastMessageAt desc, rowKey desc limit ${most}`,
  );
}

const MOST_ACTIONS = 50;

/** What the person did with tickets since then, the latest first. */
export function actionsSince(member: Member, since: string): DayAction[] {
  const rows = all<{
    id: string;
    number: number;
    subject: string;
    at: string;
    kind: string;
    givenToId: string | null;
    name: string | null;
    status: TicketStatus | null;
  }>(
    sql`select tickets.id, number, subject, at, kind, givenToId, detail ->> 'to' as name,
          case kind when 'status' then detail ->> 'to' end as status
        from ticketEvents cross join tickets on tickets.id = ticketId
        where actorId = ${member.membershipId} and at >= ${since} and ${visibleTickets(member)}
          and kind in ('assigned', 'status', 'category', 'client', 'priority', 'snooze', 'deleted', 'restored')
        order by at desc, ticketEvents.rowid desc limit ${MOST_ACTIONS}`,
  );
  return rows.map(({ id, number, subject, at, kind, givenToId, name, status }) => ({
    ticket: { id, number, subject },
    at,
    kind,
    to: kind === 'assigned' && name !== null ? { membershipId: givenToId ?? '', name } : null,
    status,
  }));
}
