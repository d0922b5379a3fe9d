import type { FeaturePages } from '#web/foundation/feature.ts';

export const routes: FeaturePages = {
  pages: [
    { path: 'mailboxes', page: async () => (await import('./mailboxes/mailboxes-page.tsx')).MailboxesPage },
  ],
  standalone: [
    {
      path: '/email-files/:key',
      page: async () => (await import('./email-files/email-files-page.tsx')).EmailFilesPage,
    },
  ],
};
