/*
 * Gives the ticket pages their paths and loads the code of each when it is asked for. The inbox
 * starts its data requests before importing its own code, so both are under way together, and then
 * fetches code for what may be opened next.
 */
import type { FeaturePages } from '#web/foundation/feature.ts';
import { fetchNext } from '#web/foundation/first-moments.tsx';
import { inboxWhoseQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { prefetchInbox } from './inbox/list-ahead.ts';
import { prefetchTicket } from './queries.ts';

/**
 * Shared by the ticket's route and the inbox, which fetches it ahead.
 */
const ticketPage = async () => (await import('./ticket/ticket-page.tsx')).TicketPage;

export const routes: FeaturePages = {
  pages: [
    {
      path: 'inbox',
      page: async () => {
        // If it fails, the page asks again and tells why.
        void appQueryCache.prefetchQuery(inboxWhoseQuery);
        // Nobody awaits this promise, so a rejection has to end here; `prefetchQuery` above does
        // not reject.
        prefetchInbox().catch(() => {});
        const { InboxPage } = await import('./inbox/inbox-page.tsx');
        // Comes after the import, so that these do not compete with the inbox's own code.
        fetchNext(ticketPage);
        fetchNext(() => import('./picking/bulk-bar.tsx'));
        return InboxPage;
      },
    },
    { path: 'tickets/:id', page: ticketPage, ahead: ({ id }) => id && prefetchTicket(id) },
    {
      path: 'saved-replies',
      page: async () => (await import('./saved-replies/saved-replies-page.tsx')).SavedRepliesPage,
    },
    { path: 'sorting', page: async () => (await import('./sorting/sorting-page.tsx')).SortingPage },
  ],
  standalone: [
    {
      path: '/app/tickets/:id/print/:messageId',
      page: async () => (await import('./print/print-email-page.tsx')).PrintEmailPage,
      needs: 'signIn',
    },
  ],
};
