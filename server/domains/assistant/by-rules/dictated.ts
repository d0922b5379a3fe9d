/** Without an AI engine, what somebody dictates becomes a card with their own words. */
import type { Proposed } from '#shared/rules/sibbo-actions.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { TicketBrief } from '#shared/rules/sibbo-lookups.ts';
import { type DictateTarget, sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { answer, found, lookInto } from './plain-answers.ts';
import { replyTo } from './ticket-changes.ts';

export function dictatedByRules(input: AgentEngineInput): object {
  const { words, focus } = input;
  const read = found(input, 'ticket.read');
  if (focus.ticketId !== null && read === undefined) {
    return lookInto({ tool: 'ticket.read', args: { ticketId: focus.ticketId } });
  }
  const card = cards[focus.dictate ?? 'task'](words, read?.data.ticket);
  return typeof card === 'string' ? answer(card, { mood: 'unsure' }) : answer('', { proposals: [card] });
}

type Card = (words: string, ticket: TicketBrief | undefined) => Proposed | string;

const cards: Record<DictateTarget, Card> = {
  reply: (words, ticket) =>
    ticket
      ? {
          kind: 'ticket.reply',
          payload: { ticketId: ticket.id, body: replyTo(ticket, words), then: 'waiting' },
        }
      : 'I can’t read that ticket.',
  email: (words, ticket) =>
    ticket
      ? {
          kind: 'email.new',
          payload: {
            to: { kind: 'ticket_customer', ticketId: ticket.id },
            subject: ticket.subject || beginningOf(words),
            body: replyTo(ticket, words),
            mailboxId: null,
            invoiceId: null,
          },
        }
      : 'Without an AI engine I only write to the customer of the ticket that is open.',
  task: (words, ticket) => {
    const title = beginningOf(words);
    return {
      kind: 'crm.task',
      payload: {
        title,
        notes: title === words ? null : words,
        dueOn: null,
        clientId: ticket?.client?.id ?? null,
      },
    };
  },
  crm_note: (words, ticket) =>
    ticket?.client
      ? { kind: 'crm.note', payload: { clientId: ticket.client.id, body: words } }
      : 'Without an AI engine I only add notes to the client of the ticket that is open.',
};

/** Its first sentence. */
const beginningOf = (words: string): string =>
  (/^.+?(?=[.!?](?:\s|$)|\n|$)/.exec(words)?.[0] ?? words).slice(0, limits.title).toWellFormed().trim();
