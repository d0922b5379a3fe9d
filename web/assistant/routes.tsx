/*
 * Registers the memory page, whose code loads on demand, and fetches Sibbo's status into the
 * shared cache ahead of it.
 */
import type { FeaturePages } from '#web/foundation/feature.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { sibboStatusQuery } from './queries.ts';

export const routes: FeaturePages = {
  pages: [
    {
      path: 'sibbo-memory',
      page: async () => (await import('./memory/sibbo-memory-page.tsx')).SibboMemoryPage,
      ahead: () => void appQueryCache.prefetchQuery(sibboStatusQuery),
    },
  ],
};
