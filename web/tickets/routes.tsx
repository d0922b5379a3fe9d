import type { PageRoute } from '#web/foundation/feature.ts';
import { inboxWhoseQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

export const ticketPages: readonly PageRoute[] = [
  {
    path: 'inbox',
    page: async () => {
      // The first list waits for it, so it comes together with the page.
      void appQueryCache.prefetchQuery(inboxWhoseQuery);
      return (await import('./inbox/inbox-page.tsx')).InboxPage;
    },
  },
  { path: 'tickets/:id', page: async () => (await import('./ticket/ticket-page.tsx')).TicketPage },
];
