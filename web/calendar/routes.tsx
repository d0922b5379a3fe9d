/*
 * Registers the integrations page, whose code is imported only when asked for.
 */
import type { FeaturePages } from '#web/foundation/feature.ts';

export const routes: FeaturePages = {
  pages: [
    { path: 'integrations', page: async () => (await import('./apps-and-api-page.tsx')).AppsAndApiPage },
  ],
};
