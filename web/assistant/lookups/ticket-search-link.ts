/*
 * Turns a ticket search into an inbox address, carrying over its view, words and client.
 */
import type { AnswerCard } from '#shared/records/sibbo.ts';

type TicketSearch = NonNullable<AnswerCard<'tickets.search'>['search']>;

const LONGEST_WORDS = 120;
const WHOSE: { readonly [View in TicketSearch['view']]?: string } = { mine: 'me', new: 'none' };

/** The inbox with what Sibbo looked for. */
export function ticketSearchLink({ view, words, clientId }: TicketSearch): string {
  const who = WHOSE[view];
  const sought = words?.trim().slice(0, LONGEST_WORDS);
  // mine gives view=needs_reply and who=me; a view that WHOSE doesn't name keeps its own name,
  // with who=all.
  const address = new URLSearchParams({
    view: who ? 'needs_reply' : view,
    who: who ?? 'all',
    ...(sought && { q: sought, match: 'words' }),
    ...(clientId && { client: clientId }),
  });
  return `/app/inbox?${address}`;
}
