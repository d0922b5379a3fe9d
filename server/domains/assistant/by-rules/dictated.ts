/** Without an AI engine, what somebody dictates becomes a card with their own words. */
import type { Proposed } from '#shared/rules/sibbo-actions.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { AgentLookupDone, NamedRef, TicketBrief } from '#shared/rules/sibbo-lookups.ts';
import { type DictateTarget, sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { answer, found, lookInto } from './plain-answers.ts';
import { replyTo } from './ticket-changes.ts';

/**
 * Runs in rounds: a call returns either lookups to be made or the final answer, and the next call
 * finds the results in `input`. An open ticket is read first, then named clients are searched, and
 * at last the builder in `cards` for the wanted kind makes the card.
 */
export function dictatedByRules(input: AgentEngineInput): object {
  const { words, focus } = input;
  const read = found(input, 'ticket.read');
  // Tests for `undefined` alone, so a read that was tried and failed is not asked again; the rest
  // then goes on without a ticket.
  if (focus.ticketId !== null && read === undefined) {
    return lookInto({ tool: 'ticket.read', args: { ticketId: focus.ticketId } });
  }
  const kind = focus.dictate ?? 'task';
  const ticket = read?.data.ticket;
  // Whoever has no ticket open has said whom it is about.
  const names = ticket || !input.abilities.crm ? [] : namesIn(words);
  // Counts lookups of every tool. A client search therefore starts only while nothing at all was
  // looked up, and one that came back empty is not repeated.
  const looked = input.rounds.flatMap(({ lookups }) => lookups);
  if (names.length > 0 && looked.length === 0) {
    return lookInto(
      ...names.map((name) => ({ tool: 'crm.client', args: { clientId: null, words: name } }) as const),
    );
  }
  // The client on the ticket wins over one found by name.
  const card = cards[kind](words, ticket, ticket?.client ?? onlyClientIn(looked));
  // A string is the reason why no card could be made.
  return typeof card === 'string' ? answer(card, { mood: 'unsure' }) : answer('', { proposals: [card] });
}

/**
 * Each name costs one lookup in the same round, so this also caps those.
 */
const MOST_NAMES = 4;

/** "Order the pump for Oakfield School": what has a capital, and does not only begin a sentence. */
const namesIn = (words: string): string[] =>
  [...words.matchAll(/(?:\p{Lu}[\p{L}\p{M}’'-]+)(?: (?:& )?\p{Lu}[\p{L}\p{M}’'-]+)*/gu)]
    .filter(({ 0: name, index }) => name.includes(' ') || !/(?:^|[.!?\n]\s*)$/.test(words.slice(0, index)))
    .map(([name]) => name)
    .slice(0, MOST_NAMES);

/** Where two may be meant, it is nobody. */
function onlyClientIn(lookups: readonly AgentLookupDone[]): NamedRef | null {
  // Other tools and failed lookups add nothing. Where a lookup settled on one client, its looser
  // matches are left aside.
  const clients = lookups.flatMap((lookup): NamedRef[] => {
    if (lookup.tool !== 'crm.client' || !lookup.result.ok) return [];
    const { client, matches } = lookup.result.data;
    return client ? [client] : matches;
  });
  // Keyed by id, so two spoken names that lead to the same client count once: ids 7 and 7 give
  // that client, 7 and 9 give null.
  const [only, ...others] = new Map(clients.map(({ id, name }) => [id, { id, name }])).values();
  return only && others.length === 0 ? only : null;
}

type Card = (words: string, ticket: TicketBrief | undefined, client: NamedRef | null) => Proposed | string;

const cards: Record<DictateTarget, Card> = {
  reply: (words, ticket) =>
    ticket
      ? {
          kind: 'ticket.reply',
          payload: { ticketId: ticket.id, body: replyTo(ticket, words), then: 'waiting' },
        }
      : 'I can’t read that ticket.',
  email: (words, ticket, client) =>
    ticket || client
      ? {
          kind: 'email.new',
          payload: {
            to: ticket
              ? { kind: 'ticket_customer', ticketId: ticket.id }
              : { kind: 'crm_client', clientId: client?.id ?? '' },
            subject: ticket?.subject || beginningOf(words),
            body: replyTo({ customer: ticket ? ticket.customer : (client?.name ?? null) }, words),
            mailboxId: null,
            invoiceId: null,
          },
        }
      : 'To whom? Say the whole name of a client, or open their ticket first.',
  // Notes stay null when the title already holds all the words. "Order the pump. Call Ben first."
  // gets the title "Order the pump" and the full text as notes, so nothing said is lost. A missing
  // client is fine here, unlike in `crm_note`.
  task: (words, _, client) => {
    const title = beginningOf(words);
    return {
      kind: 'crm.task',
      payload: { title, notes: title === words ? null : words, dueOn: null, clientId: client?.id ?? null },
    };
  },
  crm_note: (words, _, client) =>
    client
      ? { kind: 'crm.note', payload: { clientId: client.id, body: words } }
      : 'About whom? Say the whole name of a client, or open their ticket first.',
};

/** Its first sentence. */
const beginningOf = (words: string): string =>
  (/^.+?(?=[.!?](?:\s|$)|\n|$)/.exec(words)?.[0] ?? words).slice(0, limits.title).toWellFormed().trim();
