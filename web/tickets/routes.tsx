import type { PageRoute } from '#web/foundation/feature.ts';

export const ticketPages: readonly PageRoute[] = [
  { path: 'inbox', page: async () => (await import('./inbox/inbox-page.tsx')).InboxPage },
  { path: 'tickets/:id', page: async () => (await import('./ticket/ticket-page.tsx')).TicketPage },
];
