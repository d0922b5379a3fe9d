import type { PageRoute } from '#web/foundation/feature.ts';

export const ticketPages: readonly PageRoute[] = [
  { path: 'tickets/:id', page: async () => (await import('./ticket/ticket-page.tsx')).TicketPage },
];
