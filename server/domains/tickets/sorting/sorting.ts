/**
 * The road of a new ticket: the organization's rules in their order, then whoever takes the tickets of its mailbox. What
 * a customer writes later passes the rules that look at every e-mail; those fill in what the ticket does not have yet.
 */
import { fromAreas } from '#server/core/areas.ts';
import { all, get, run, sql } from '#server/core/database.ts';
import { takersAmong } from '#server/domains/mail/public/assignment.ts';
import { countSorted, sortingRulesOf } from '#server/domains/settings/public/sorting-rules.ts';
import type { SortingRule } from '#shared/records/tickets.ts';
import type { Priority } from '#shared/vocabulary/tickets.ts';
import { waitingForSomebody } from '../public/giving-out.ts';
import { assignTicket, setCategory, setPriority, setStatus } from '../ticket/edits.ts';
import { recordTicketEvent } from '../ticket/events.ts';
import { matcherOf, type SortedEmail } from './matching.ts';
import { shareNewTicket } from './sharing.ts';

/** Part of a write. Without an e-mail that rules could read, the ticket is only shared. */
export function sortNewTicket(ticketId: string, email?: SortedEmail): void {
  if (email) applyRules(ticketId, email, true);
  shareNewTicket(ticketId);
  const ticket = get<{ organizationId: string }>(
    sql`select organizationId from tickets where id = ${ticketId}`,
  );
  if (!ticket) return;
  const { organizationId } = ticket;
  if (!get(sql`select 1 from tickets where id = ${ticketId} and ${waitingForSomebody(organizationId)}`))
    return;
  for (const [, find] of fromAreas('nobodyTook')) find({ organizationId, ticketId });
}

/** Part of a write. `text`: without the earlier messages, which hold our own words. */
export const sortReply = (ticketId: string, email: SortedEmail): void => applyRules(ticketId, email, false);

function applyRules(ticketId: string, email: SortedEmail, isNew: boolean): void {
  const ticket = get<{ organizationId: string }>(
    sql`select organizationId from tickets where id = ${ticketId}`,
  );
  if (!ticket) return;
  const matches = matcherOf(email);
  for (const rule of sortingRulesOf(ticket.organizationId)) {
    const { enabled, runsOn, conditions, keepChecking } = rule;
    if (!enabled || (!isNew && runsOn === 'new_ticket') || !conditions.every(matches)) continue;
    applyRule(ticketId, rule, isNew);
    if (!keepChecking) return;
  }
}

type Ticket = {
  organizationId: string;
  mailboxId: string | null;
  categoryId: string | null;
  assigneeId: string | null;
  priority: Priority;
  status: string;
};

/** What an earlier rule or a person chose stays, and what the rule names and is gone is left out. */
function applyRule(ticketId: string, { id: ruleId, name, actions }: SortingRule, isNew: boolean): void {
  const ticket = get<Ticket>(sql`select * from tickets where id = ${ticketId}`);
  if (!ticket) return;
  const { categoryId, assigneeMembershipId: assigneeId, priority, status } = actions;
  const by = { rule: name };
  const isLeft = isNew ? () => false : choicesOfPeople(ticketId);
  const hasCategory = sql`select 1 from categories where id = ${categoryId} and organizationId = ${ticket.organizationId}`;
  const steps = [
    !ticket.categoryId &&
      categoryId &&
      !isLeft('category') &&
      get(hasCategory) &&
      (() => setCategory(ticketId, categoryId, by)),
    !ticket.assigneeId &&
      assigneeId &&
      !isLeft('assigned') &&
      takersAmong(ticket.mailboxId, [assigneeId]).length > 0 &&
      (() => assignTicket(ticketId, assigneeId, by)),
    ticket.priority === 'normal' &&
      priority &&
      priority !== 'normal' &&
      !isLeft('priority') &&
      (() => setPriority(ticketId, priority, by)),
    // A customer who writes again is never put away unseen.
    isNew && ticket.status === 'needs_reply' && status && (() => setStatus(ticketId, status, by)),
  ].filter((step) => typeof step === 'function');

  const isFirst = run(
    sql`insert into sortedTickets (ticketId, ruleId) values (${ticketId}, ${ruleId}) on conflict do nothing`,
  );
  if (isFirst) countSorted(ruleId);
  if (isFirst || steps.length > 0) recordTicketEvent(ticketId, { kind: 'rule', detail: { rule: name } }, by);
  for (const step of steps) step();
  if (!actions.askKettoAi) return;
  for (const [, file] of fromAreas('fileTicket')) file({ organizationId: ticket.organizationId, ticketId });
}

/** Whether a person had the last word on it. */
export const wasChosen = (ticketId: string, kind: 'category' | 'priority'): boolean =>
  choicesOfPeople(ticketId)(kind);

/** Whether a person had the last word: they may have wanted no category, nobody or the normal priority. */
function choicesOfPeople(ticketId: string): (kind: 'category' | 'assigned' | 'priority') => boolean {
  const last = all<{ kind: string; actorId: string | null }>(
    sql`select kind, actorId, max(rowid) from ticketEvents
        where ticketId = ${ticketId} and kind in ('category', 'assigned', 'priority') group by kind`,
  );
  return (kind) => last.some((event) => event.kind === kind && event.actorId !== null);
}
