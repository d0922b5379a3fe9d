/*
 * Declares the chat pages; the code of each is imported only when its `page` is called.
 */
import type { FeaturePages } from '#web/foundation/feature.ts';
import { prefetchMessages } from './data/prefetch.ts';

export const routes: FeaturePages = {
  pages: [
    { path: 'chat', page: async () => (await import('./channels/team-chat-page.tsx')).TeamChatPage },
    {
      path: 'chat/scheduled',
      page: async () => (await import('./scheduled/scheduled-page.tsx')).ScheduledPage,
    },
    {
      path: 'chat/:id',
      guests: true,
      full: true,
      // Asks for the messages apart from the page's code, so neither request has to wait for the
      // other.
      ahead: ({ id }) => id && prefetchMessages(id),
      page: async () => (await import('./conversation/conversation-screen.tsx')).ConversationScreen,
    },
  ],
  standalone: [{ path: '/link/:key', page: async () => (await import('./links/link-page.tsx')).LinkPage }],
};
