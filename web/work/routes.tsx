/*
 * Lists two pages whose components are imported only when their page function runs, which keeps
 * them out of the code loaded up front. Of the two, search alone is marked for guests.
 */
import type { FeaturePages } from '#web/foundation/feature.ts';
import { fetchNext } from '#web/foundation/first-moments.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { loadTicketPage } from '#web/tickets/public/ticket-ahead.ts';
import { myTasksQuery } from './public/queries.ts';
import { myWorkQuery } from './queries.ts';

export const routes: FeaturePages = {
  pages: [
    {
      path: 'activity',
      page: async () => {
        fetchNext(loadTicketPage);
        return (await import('./my-work/my-work-page.tsx')).MyWorkPage;
      },
      // Neither prefetch is awaited, and prefetchQuery does not throw on failure.
      ahead: () => {
        void appQueryCache.prefetchQuery(myWorkQuery);
        void appQueryCache.prefetchQuery(myTasksQuery);
      },
    },
    { path: 'search', guests: true, page: async () => (await import('./search/search-page.tsx')).SearchPage },
  ],
};
