import type { PageRoute } from '#web/foundation/feature.ts';

export const mailPages: readonly PageRoute[] = [
  { path: 'mailboxes', page: async () => (await import('./mailboxes/mailboxes-page.tsx')).MailboxesPage },
];
