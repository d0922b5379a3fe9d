import type { StandalonePage } from '#web/foundation/feature.ts';

export const mailStandalonePages: readonly StandalonePage[] = [
  {
    path: '/email-files/:key',
    page: async () => (await import('./email-files/email-files-page.tsx')).EmailFilesPage,
  },
];
