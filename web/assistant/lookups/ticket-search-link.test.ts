/*
 * Checks the exact inbox query for a view, words and a client: words are trimmed, blank ones left
 * out, and a space becomes a plus.
 */
import { expect, test } from 'vitest';
import { ticketSearchLink } from './ticket-search-link.ts';

test.each([
  [{ view: 'new', words: ' invoice ', clientId: null }, 'view=needs_reply&who=none&q=invoice&match=words'],
  [{ view: 'waiting', words: null, clientId: null }, 'view=waiting&who=all'],
  [{ view: 'mine', words: '  ', clientId: 'c 1' }, 'view=needs_reply&who=me&client=c+1'],
] as const)('%o', (search, query) => {
  expect(ticketSearchLink(search)).toBe(`/app/inbox?${query}`);
});
