import type { FeaturePages } from '#web/foundation/feature.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { myTasksQuery } from './public/queries.ts';
import { myWorkQuery } from './queries.ts';

export const routes: FeaturePages = {
  pages: [
    {
      path: 'activity',
      page: async () => (await import('./my-work/my-work-page.tsx')).MyWorkPage,
      ahead: () => {
        void appQueryCache.prefetchQuery(myWorkQuery);
        void appQueryCache.prefetchQuery(myTasksQuery);
      },
    },
    { path: 'search', guests: true, page: async () => (await import('./search/search-page.tsx')).SearchPage },
  ],
};
