import type { PageRoute, StandalonePage } from '#web/foundation/feature.ts';

export const mailPages: readonly PageRoute[] = [
  { path: 'mailboxes', page: async () => (await import('./mailboxes/mailboxes-page.tsx')).MailboxesPage },
];

export const mailStandalonePages: readonly StandalonePage[] = [
  {
    path: '/email-files/:key',
    page: async () => (await import('./email-files/email-files-page.tsx')).EmailFilesPage,
  },
];
