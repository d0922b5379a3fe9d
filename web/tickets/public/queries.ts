/*
 * Looks up addresses while somebody types. useSearched turns keystrokes into a settled text, and
 * the two query hooks take such a text as q, ask the server for matches and cache them per text.
 */
import { useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import type { CrmClientEmail, CustomerSuggestion } from '#shared/records/addresses.ts';
import { queryString, readList } from '#web/foundation/api.ts';

const SHORTEST_SEARCH = 2;
/** A pasted list of addresses is nobody's name. */
const LONGEST_SEARCH = 200;
const PAUSE_MS = 250;

/** What is typed into a field, once its writer pauses. */
export function useSearched(typed: string): string {
  const [searched, setSearched] = useState('');
  const trimmed = typed.trim();
  useEffect(() => {
    // Each change of the trimmed text cancels the timer before it, so quick typing leads to one
    // search, 250 ms after the last key.
    const timer = setTimeout(() => setSearched(trimmed), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [trimmed]);
  // An emptied field offers nothing any more.
  return trimmed === '' ? '' : searched;
}

/**
 * Both ends count: one character is too short, 2 to 200 are searched, 201 are not.
 */
const canBeFound = (q: string) => q.length >= SHORTEST_SEARCH && q.length <= LONGEST_SEARCH;

export const useCustomerSuggestions = (q: string, isWanted: boolean) =>
  useQuery({
    queryKey: ['varno', 'customers', 'suggest', q],
    meta: { staleOn: {} },
    queryFn: () => readList<CustomerSuggestion>(`/customers/suggest${queryString({ q })}`),
    enabled: isWanted && canBeFound(q),
  });

/**
 * A failed search is not repeated, unlike the query library's default.
 */
export const useCrmClientEmails = (q: string, isWanted: boolean) =>
  useQuery({
    queryKey: ['varno', 'crm', 'client-emails', q],
    meta: { staleOn: {} },
    queryFn: () => readList<CrmClientEmail>(`/crm/clients/emails${queryString({ q })}`),
    enabled: isWanted && canBeFound(q),
    retry: false,
  });
