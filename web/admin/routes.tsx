/*
 * Lists the settings pages by path, with a function that loads the component of each. The imports
 * are made inside those functions, so the code of a page is asked for when its function is called
 * and not when this list is read. Three of the pages also have an ahead step that puts their data
 * into the shared cache early.
 */
import { voiceWordsQuery } from '#web/foundation/dictation/queries.ts';
import type { FeaturePages } from '#web/foundation/feature.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { organizationQuery } from './organization/queries.ts';
import { membersQuery } from './team/queries.ts';

export const routes: FeaturePages = {
  pages: [
    {
      path: 'organization',
      page: async () => (await import('./organization/organization-page.tsx')).OrganizationPage,
      // Fills the same cache entry that OrganizationPage reads, so the page can open without its
      // skeleton if the answer is there in time. The promise can be dropped because prefetchQuery
      // does not reject.
      ahead: () => void appQueryCache.prefetchQuery(organizationQuery),
    },
    {
      path: 'appearance',
      guests: true,
      page: async () => (await import('./appearance/appearance-page.tsx')).AppearancePage,
    },
    {
      path: 'team',
      page: async () => (await import('./team/team-page.tsx')).TeamPage,
      ahead: () => void appQueryCache.prefetchQuery(membersQuery),
    },
    { path: 'language', guests: true, page: async () => (await import('./language-page.tsx')).LanguagePage },
    {
      path: 'voice',
      page: async () => (await import('./voice/voice-page.tsx')).VoiceSettingsPage,
      ahead: () => void appQueryCache.prefetchQuery(voiceWordsQuery),
    },
    {
      path: 'connections',
      page: async () => (await import('./connections/connected-apps-page.tsx')).ConnectedAppsPage,
    },
    {
      path: 'integrations',
      page: async () => (await import('./connections/apps-and-api-page.tsx')).AppsAndApiPage,
    },
    {
      path: 'connect/halvo-time',
      page: async () => (await import('./time-tracker/time-connect-page.tsx')).TimeConnectPage,
    },
    {
      path: 'live-chat',
      page: async () => (await import('./live-chat/live-chat-page.tsx')).LiveChatSettingsPage,
    },
  ],
};
