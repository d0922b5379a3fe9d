import type { PageRoute, StandalonePage } from '#web/foundation/feature.ts';

export const chatPages: readonly PageRoute[] = [
  { path: 'chat', page: async () => (await import('./channels/team-chat-page.tsx')).TeamChatPage },
  {
    path: 'chat/scheduled',
    page: async () => (await import('./scheduled/scheduled-page.tsx')).ScheduledPage,
  },
  {
    path: 'chat/:id',
    full: true,
    page: async () => (await import('./conversation/conversation-screen.tsx')).ConversationScreen,
  },
];

export const chatStandalonePages: readonly StandalonePage[] = [
  { path: '/link/:key', page: async () => (await import('./links/link-page.tsx')).LinkPage },
];
