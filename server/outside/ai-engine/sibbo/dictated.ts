/** Without an AI engine, what somebody dictates becomes a card with their own words. */
import type { Proposed } from '#shared/rules/sibbo-actions.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { AgentLookupDone, NamedRef, TicketBrief } from '#shared/rules/sibbo-lookups.ts';
import { type DictateTarget, sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { letterLanguage, letterTo } from './letter-samples.ts';
import { answer, found, lookInto, unsure } from './plain-answers.ts';

/**
 * Each call either asks for a look-up or ends with an answer. What earlier look-ups found comes
 * back in `input.rounds`, so the steps run again from the top and pass those that are done.
 */
export function dictatedByRules(input: AgentEngineInput): object {
  const { words, focus } = input;
  const read = found(input, 'ticket.read');
  // `found` gives undefined while the ticket was not looked up, and null where that was refused.
  // Asking on undefined alone keeps a refused ticket from being asked for again and again.
  if (focus.ticketId !== null && read === undefined) {
    return lookInto({ tool: 'ticket.read', args: { ticketId: focus.ticketId } });
  }
  // A task is the fallback, as it is a card that can be made with neither a ticket nor a client.
  const kind = focus.dictate ?? 'task';
  const ticket = read?.data.ticket;
  // Whoever has no ticket open has said whom it is about.
  const names = ticket || !input.abilities.crm ? [] : namesIn(words);
  const looked = input.rounds.flatMap(({ lookups }) => lookups);
  // Names are looked up only while there is no look-up at all. Without that check, a name that no
  // client has would be looked up again in each round.
  if (names.length > 0 && looked.length === 0) {
    return lookInto(
      ...names.map((name) => ({ tool: 'crm.client', args: { clientId: null, words: name } }) as const),
    );
  }
  // The ticket's own client goes before any that the words name.
  const client = ticket?.client ?? onlyClientIn(looked);
  const letter = (customer: string | null) => letterTo(customer, words, letterLanguage(input.language));
  const card = cards[kind]({ words, ticket, client, letter });
  // A string from a card maker is the sentence that says what is missing, so it is shown in place
  // of a card.
  return typeof card === 'string' ? unsure(card) : answer('', { proposals: [card] });
}

/**
 * Each name costs a look-up of its own. As `namesIn` sorts before it cuts, single words are
 * dropped before whole names.
 */
const MOST_NAMES = 4;

/**
 * "Order the pump for Oakfield School": what has a capital, and does not only begin a sentence. Whole names first, as in German all
 * nouns have one.
 */
const namesIn = (words: string): string[] =>
  [...words.matchAll(/(?:\p{Lu}[\p{L}\p{M}’'-]+)(?: (?:& )?\p{Lu}[\p{L}\p{M}’'-]+)*/gu)]
    .filter(({ 0: name, index }) => name.includes(' ') || !/(?:^|[.!?\n]\s*)$/.test(words.slice(0, index)))
    .map(([name]) => name)
    .toSorted((one, other) => Number(other.includes(' ')) - Number(one.includes(' ')))
    .slice(0, MOST_NAMES);

/** Where two may be meant, it is nobody. */
function onlyClientIn(lookups: readonly AgentLookupDone[]): NamedRef | null {
  // A sure match counts as one client, an unsure one as all its candidates, and a refused look-up
  // as none.
  const clients = lookups.flatMap((lookup): NamedRef[] => {
    if (lookup.tool !== 'crm.client' || !lookup.result.ok) return [];
    const { client, matches } = lookup.result.data;
    return client ? [client] : matches;
  });
  // Keyed by id, so one client found by two names still counts once: “Oakfield” and “Oakfield
  // School” with the same id leave one entry.
  const [only, ...others] = new Map(clients.map(({ id, name }) => [id, { id, name }])).values();
  return only && others.length === 0 ? only : null;
}

type Said = {
  words: string;
  ticket: TicketBrief | undefined;
  client: NamedRef | null;
  /** The words as a letter to somebody. */
  letter: (customer: string | null) => string;
};
type Card = (said: Said) => Proposed | string;

const cards: Record<DictateTarget, Card> = {
  reply: ({ ticket, letter }) =>
    ticket
      ? {
          kind: 'ticket.reply',
          payload: { ticketId: ticket.id, body: letter(ticket.customer), then: 'waiting' },
        }
      : 'I can’t read that ticket.',
  // With a ticket open, its customer, subject and name go before the client's. An empty subject
  // falls back to the beginning of the words too, hence `||`.
  email: ({ words, ticket, client, letter }) =>
    ticket || client
      ? {
          kind: 'email.new',
          payload: {
            to: ticket
              ? { kind: 'ticket_customer', ticketId: ticket.id }
              : { kind: 'crm_client', clientId: client?.id ?? '' },
            subject: ticket?.subject || beginningOf(words),
            body: letter(ticket ? ticket.customer : (client?.name ?? null)),
            mailboxId: null,
            invoiceId: null,
          },
        }
      : 'To whom? Say the whole name of a client, or open their ticket first.',
  // “Call Anna. Ask about the pump.” becomes the title “Call Anna”, with all the words as notes.
  // Notes stay null where the title already says everything.
  task: ({ words, client }) => {
    const title = beginningOf(words);
    return {
      kind: 'crm.task',
      payload: { title, notes: title === words ? null : words, dueOn: null, clientId: client?.id ?? null },
    };
  },
  crm_note: ({ words, client }) =>
    client
      ? { kind: 'crm.note', payload: { clientId: client.id, body: words } }
      : 'About whom? Say the whole name of a client, or open their ticket first.',
};

/** Its first sentence. */
const beginningOf = (words: string): string =>
  (/^.+?(?=[.!?](?:\s|$)|\n|$)/.exec(words)?.[0] ?? words).slice(0, limits.title).toWellFormed().trim();
