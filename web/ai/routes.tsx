import type { FeaturePages } from '#web/foundation/feature.ts';
import { qimoStatusQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

export const routes: FeaturePages = {
  pages: [
    {
      path: 'ketto-ai/settings',
      page: async () => (await import('./settings/settings-page.tsx')).QimoSettingsPage,
      ahead: () => void appQueryCache.prefetchQuery(qimoStatusQuery),
    },
  ],
};
