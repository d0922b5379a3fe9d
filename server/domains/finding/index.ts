/** One search for tickets and for all that was said, or for what was said in one conversation. */
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { searchConversation, searchMessages } from '#server/domains/chat/public/search.ts';
import { findTickets } from '#server/domains/tickets/public/ticket-lines.ts';
import type { FoundMessages } from '#shared/records/chat.ts';
import type { SearchResults } from '#shared/records/search.ts';
import { searchQuery } from '#shared/rules/conversations.ts';
import { MOST_FOUND } from '#shared/vocabulary/search.ts';

/**
 * The presence of a conversation decides the shape of the answer: its found messages alone, or
 * tickets and messages together, each with its own upper limit. Guests may ask too, so the member
 * is handed to every search, and what that person may see has to be settled there.
 */
export const domain: Domain = {
  name: 'finding',
  routes: [
    route(
      'GET',
      '/search',
      { guests: true, key: 'read', query: searchQuery },
      ({ member, query: { q, conversation } }): SearchResults | FoundMessages =>
        conversation
          ? searchConversation(member, conversation, q)
          : {
              tickets: findTickets(member, q, MOST_FOUND.tickets),
              messages: searchMessages(member, q, MOST_FOUND.messages),
            },
    ),
  ],
};
