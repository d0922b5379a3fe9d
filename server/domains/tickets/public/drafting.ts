/** For whoever writes drafts and files tickets in the team's place: what they may change, and where an answer would go. */
import type { Member } from '#server/core/accounts.ts';
import { all, get, type Sql, sql } from '#server/core/database.ts';
import type { Priority } from '#shared/vocabulary/tickets.ts';
import { newestMessage, wroteAfter } from '../messages/messages.ts';
import { waitingDrafts } from '../replies/drafts.ts';
import { replyAddresses } from '../replies/reply-addresses.ts';
import { wasChosen } from '../sorting/sorting.ts';
import { MESSAGE_ROWS } from '../tables.ts';
import { setCategory, setPriority } from '../ticket/edits.ts';
import { recordTicketEvent } from '../ticket/events.ts';
import { visibleTickets } from './access.ts';

export { dropUntouchedDraft, needNoDraftInTheWay, putAiDraft } from '../replies/drafts.ts';
export { needAnswerable } from '../replies/replies.ts';

type Row = {
  organizationId: string;
  customerName: string | null;
  customerEmail: string | null;
  categoryId: string | null;
  priority: Priority;
};

const rowOf = (ticketId: string) => get<Row>(sql`select * from tickets where id = ${ticketId}`);

/** The addresses that the next reply goes to unless somebody chooses others, copies included. */
export function answerGoesTo(ticketId: string): string[] {
  const ticket = rowOf(ticketId);
  if (!ticket) return [];
  const customer = { name: ticket.customerName, email: ticket.customerEmail };
  const { replyTo, replyAll } = replyAddresses(ticketId, ticket.organizationId, customer);
  return [...(replyTo ? [replyTo.email] : []), ...replyAll];
}

/** The place of the ticket's newest message: who drafts now has read up to there. */
export const newestRow = (ticketId: string): number | null => newestMessage(ticketId)?.rowKey ?? null;

/** Whether nobody wrote since that message, and the customer's e-mail still waits for an answer. Somebody's holiday is no news. */
export const waitsForAnswerTo = (ticketId: string, row: number): boolean =>
  get(
    sql`select 1 from tickets where id = ${ticketId} and inboxView = 'needs_reply' and not liveChat and product is null
          and not exists (select 1 from ticketMessages
            where ticketId = tickets.id and rowKey > ${row} and not automaticAnswer)
          and not exists (select 1 from ticketHolds where ticketId = tickets.id)`,
  ) !== undefined;

/** Whether somebody has answered the ticket's newest message, and the answer still waits for its time. */
export const answerWaits = (ticketId: string): boolean =>
  get(
    sql`select 1 from ticketHolds
        where ticketId = ${ticketId} and messageId is null and seenRow >= ${newestRow(ticketId)}`,
  ) !== undefined;

/** Whether the ticket still lacks a category or a priority of its own, and nobody wanted it so. */
export function lacks(ticketId: string): { category: boolean; priority: boolean } {
  const ticket = rowOf(ticketId);
  return {
    category: ticket?.categoryId === null && !wasChosen(ticketId, 'category'),
    priority: ticket?.priority === 'normal' && !wasChosen(ticketId, 'priority'),
  };
}

/** Part of a write: fills in what the ticket lacks, and nothing else. */
export function fileTicket(
  ticketId: string,
  { category, priority }: { category: { id: string; name: string } | null; priority: Priority | null },
): void {
  const missing = lacks(ticketId);
  const chosen = {
    ...(category && missing.category && { category: category.name }),
    ...(priority && priority !== 'normal' && missing.priority && { priority }),
  };
  if (Object.keys(chosen).length === 0) return;
  recordTicketEvent(ticketId, { kind: 'filed', detail: chosen });
  if (chosen.category && category) setCategory(ticketId, category.id, {});
  if (chosen.priority) setPriority(ticketId, chosen.priority, {});
}

type QimoDraft = {
  ticketId: string;
  id: string;
  updatedAt: string;
  /** Its beginning. */
  text: string;
  noReply: number;
  confident: number;
  /** The customer wrote again since. */
  outdated: number;
  savedReply: string | null;
};

/**
 * What Halvo Qimo wrote and nobody has sent yet, on the tickets that the person sees: whoever waits longest first. `which` is a
 * condition on the table `tickets`.
 */
export const qimoDrafts = (member: Member, which: Sql, most: number): QimoDraft[] =>
  all<QimoDraft>(
    // First which ones: all that wait are put in order, and their texts would be carried along.
    sql`select drafts.ticketId, drafts.id, updatedAt, substr(text, 1, 400) as text, noReply, confident, savedReply,
          -- By their place: what was there before needs no look.
          exists (select 1 from ticketMessages
            where ${wroteAfter(sql`seenRow`)} and rowKey < (place + 1) * ${MESSAGE_ROWS}) as outdated
        from (select ticketId, lastMessageAt, tickets.rowKey as place
            from ${waitingDrafts(member.organizationId)} as waiting cross join tickets on tickets.id = ticketId
            where waiting.madeBy = 'ketto_ai' and inboxView not in ('deleted', 'spam') and ${visibleTickets(member)} and ${which}
            order by lastMessageAt, tickets.rowKey limit ${most}) as first
          cross join ticketDrafts as drafts on drafts.ticketId = first.ticketId
        order by lastMessageAt, place`,
  );
