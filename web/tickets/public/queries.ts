/** Whom a typed text can mean, for fields of other features that ask for an address. */
export { useCrmClientEmails, useCustomerSuggestions, useSearched } from '../addresses/queries.ts';
