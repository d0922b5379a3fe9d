import type { FeaturePages } from '#web/foundation/feature.ts';

export const routes: FeaturePages = {
  pages: [{ path: 'language', page: async () => (await import('./language-page.tsx')).LanguagePage }],
};
