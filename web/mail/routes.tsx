/*
 * Maps the paths of the mail pages to their components, each of which is imported only when its
 * page function is called, so its code need not load at the start.
 */
import type { FeaturePages } from '#web/foundation/feature.ts';

export const routes: FeaturePages = {
  pages: [
    { path: 'mailboxes', page: async () => (await import('./mailboxes/mailboxes-page.tsx')).MailboxesPage },
  ],
  standalone: [
    {
      path: '/locked-emails/:key',
      page: async () => (await import('./locked-email/locked-email-page.tsx')).LockedEmailPage,
    },
    {
      path: '/email-files/:key',
      page: async () => (await import('./email-files/email-files-page.tsx')).EmailFilesPage,
    },
  ],
};
