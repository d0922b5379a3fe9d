import { voiceWordsQuery } from '#web/foundation/dictation/queries.ts';
import type { FeaturePages } from '#web/foundation/feature.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

export const routes: FeaturePages = {
  pages: [
    { path: 'language', guests: true, page: async () => (await import('./language-page.tsx')).LanguagePage },
    {
      path: 'voice',
      page: async () => (await import('./voice/voice-page.tsx')).VoiceSettingsPage,
      ahead: () => void appQueryCache.prefetchQuery(voiceWordsQuery),
    },
    {
      path: 'live-chat',
      page: async () => (await import('./live-chat/live-chat-page.tsx')).LiveChatSettingsPage,
    },
  ],
};
