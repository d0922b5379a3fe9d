import type { FeaturePages } from '#web/foundation/feature.ts';

export const routes: FeaturePages = {
  pages: [
    {
      path: 'lumra/:id',
      full: true,
      page: async () => (await import('./screen/board-page.tsx')).BoardPage,
    },
  ],
};
