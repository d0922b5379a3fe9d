/*
 * Registers the two assistant pages, each loading its code on demand, with a shared step that can
 * fetch the assistant's status into the query cache ahead of the page.
 */
import type { FeaturePages } from '#web/foundation/feature.ts';
import { qimoStatusQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

const ahead = () => void appQueryCache.prefetchQuery(qimoStatusQuery);

export const routes: FeaturePages = {
  pages: [
    {
      path: 'ketto-ai',
      page: async () => (await import('./review/home-page.tsx')).QimoHomePage,
      ahead,
    },
    {
      path: 'ketto-ai/settings',
      page: async () => (await import('./settings/settings-page.tsx')).QimoSettingsPage,
      ahead,
    },
  ],
};
