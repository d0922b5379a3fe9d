/** "Which tickets are urgent?", "What is #1042 about?", answered without an AI engine. */

import { ticketsIn } from '#server/domains/assistant/public/found-tickets.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { TicketBrief } from '#shared/rules/sibbo-lookups.ts';
import { shorten } from '#shared/texts/shorten.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { answer, found, lines, lookInto, unsure } from './plain-answers.ts';
import { readList } from './ticket-changes.ts';

/** Nothing where the words are about something else. */
export function ticketLists(input: AgentEngineInput): object | undefined {
  const list = readList(input);
  if (!list) return undefined;
  // The first call finds no lookup and asks for one. A later call reads the same words again and
  // answers from that lookup's result.
  const looked = input.rounds[0]?.lookups[0];
  if (!looked) return lookInto(list.look);
  if (!looked.result.ok) return unsure('You don’t have access to the inbox.');
  const all = ticketsIn(looked);
  const meant = list.meant(all);
  const isMore = looked.tool === 'tickets.search' && looked.result.data.more;
  const n = meant.length;
  // After a search that left tickets out, the answer speaks of the latest ones, since an older
  // ticket may still fit.
  if (n === 0) {
    return unsure(
      isMore ? `None of the latest ${limits.rows} tickets is like that.` : 'I found no ticket like that.',
    );
  }
  // A card shows all that was found.
  if (n === all.length && looked.tool === 'tickets.search') {
    // A card stands for the whole lookup, so it fits where the filter dropped nothing. With 7
    // found and 3 meant, those 3 are listed as sources instead.
    return answer(isMore ? 'These are the latest.' : foundText(n), { cards: [looked.id] });
  }
  const text = lines(
    foundText(n),
    isMore && `I only looked at the latest ${limits.rows}.`,
    n > limits.sources && `These are the first ${limits.sources}.`,
  );
  return answer(text, { sources: sourcesOf(meant, looked.id) });
}

const foundText = (n: number): string => (n === 1 ? 'I found 1 ticket.' : `I found ${n} tickets.`);

const sourcesOf = (tickets: readonly TicketBrief[], lookupId: string) =>
  tickets.slice(0, limits.sources).map(({ id }) => ({ lookupId, kind: 'ticket', id, label: '' }));

/**
 * There is no `i` flag, so the words must come in small letters. "what is #1042 about" gives the
 * number 1042, while "summarise this ticket" matches without one.
 */
const ABOUT =
  /^(?:summari[sz]e|sum up|read(?: me)?|open|what(?:'s| is| does| did| do)|tell me about)\b.*?(?:(?:ticket |#)(?<number>\d{1,9})|\b(?:this|the) (?:ticket|e-?mail|customer))\b/;
const LONGEST_QUOTE = 500;

/** What its customer wrote last: without an AI engine, their own words say it best. */
export function aboutOneTicket(input: AgentEngineInput, said: string): object | undefined {
  const asked = ABOUT.exec(said);
  if (!asked) return undefined;
  const number = asked.groups?.number;
  const read = found(input, 'ticket.read');
  // The read is looked for first, as it is the last step: a number takes a search, then a read,
  // then the answer. Undefined means not asked yet, and another empty value means it failed.
  if (read === undefined) {
    const searched = found(input, 'tickets.search');
    if (number !== undefined && searched === undefined) {
      const args = { view: 'all', words: `#${number}`, clientId: null, limit: 5 } as const;
      return lookInto({ tool: 'tickets.search', args });
    }
    // Whole numbers are compared, so ticket 1042 is passed over when #104 was asked for. A failed
    // search ends here too, as no ticket.
    const numbered = searched?.data.tickets.find((ticket) => String(ticket.number) === number);
    const ticketId = number === undefined ? input.focus.ticketId : (numbered?.id ?? null);
    if (ticketId !== null) return lookInto({ tool: 'ticket.read', args: { ticketId } });
    return unsure(
      number === undefined ? 'Open the ticket, and ask me there.' : 'I found no ticket like that.',
    );
  }
  if (!read) return unsure('I can’t read that ticket.');
  const { ticket, messages } = read.data;
  // Without a message from the customer, the newest of any sender is quoted. Without messages it
  // is the subject, which gets no name before it.
  const last = messages.findLast(({ from }) => from === 'customer') ?? messages.at(-1);
  const who = last?.who ?? ticket.customer;
  const quote = `“${shorten(last?.text.replace(/\s+/g, ' ') ?? ticket.subject, LONGEST_QUOTE)}”`;
  return answer(last && who ? `${who}: ${quote}` : quote, { sources: sourcesOf([ticket], read.id) });
}
