/*
 * Adds the share page, whose code loads only when asked for.
 */
import type { FeaturePages } from '#web/foundation/feature.ts';

export const routes: FeaturePages = {
  pages: [{ path: 'share', guests: true, page: async () => (await import('./share-page.tsx')).SharePage }],
};
