import type { PageRoute } from '#web/foundation/feature.ts';

export const adminPages: readonly PageRoute[] = [
  { path: 'language', page: async () => (await import('./language-page.tsx')).LanguagePage },
];
