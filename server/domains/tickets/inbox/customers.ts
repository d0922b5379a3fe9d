/*
 * Finds customers by grouping the matching tickets by lowercase address, so differently typed
 * capitals give one suggestion.
 */
import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import type { CustomerSuggestion } from '#shared/records/addresses.ts';
import { isNoReplyAddress } from '#shared/vocabulary/emails.ts';
import { visibleTickets } from '../public/access.ts';
import { customersFound } from './search.ts';

const MOST_SUGGESTIONS = 20;

/** Customers of the tickets that the person sees, whoever wrote last first. */
export function suggestCustomers(member: Member, search: string): CustomerSuggestion[] {
  // As max is the only aggregate here, SQLite takes customerName from the row with the latest
  // message.
  const customers = all<CustomerSuggestion>(
    sql`select coalesce(customerName, '') as name, lower(customerEmail) as email, max(lastMessageAt) as last
        from tickets
        where ${visibleTickets(member)} and customerEmail is not null and status <> 'spam' and not automatic
          and not liveChat     -- anybody can claim an address there
          and ${customersFound(search)}
        group by lower(customerEmail) order by last desc limit ${MOST_SUGGESTIONS}`,
  );
  // This comes after the limit, so fewer can be left although more customers match: 20 rows with 3
  // no-reply addresses give 17.
  return customers
    .filter(({ email }) => !isNoReplyAddress(email))
    .map(({ name, email }) => ({ name, email }));
}
