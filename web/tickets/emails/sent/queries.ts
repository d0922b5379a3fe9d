/*
 * Reads the sent e-mails page by page, with one cached list for each mailbox and search text.
 */
import { infiniteQueryOptions, useInfiniteQuery } from '@tanstack/react-query';
import type { SentEmails } from '#shared/records/emails.ts';
import { apiRequest, queryString } from '#web/foundation/api.ts';

const sentEmailsQuery = (mailbox: string, q: string) =>
  infiniteQueryOptions({
    queryKey: ['varno', 'sent', mailbox, q],
    meta: { staleOn: {} },
    queryFn: ({ pageParam: cursor }) =>
      apiRequest<SentEmails>('GET', `/sent${queryString({ mailbox, q, cursor })}`),
    initialPageParam: '',
    // A `next` of null or undefined ends the list and turns `hasNextPage` false.
    getNextPageParam: ({ next }) => next,
    refetchInterval: 30_000,
  });
export const useSentEmails = (mailbox: string, q: string) => useInfiniteQuery(sentEmailsQuery(mailbox, q));
