import type { FeaturePages } from '#web/foundation/feature.ts';

export const routes: FeaturePages = {
  pages: [
    { path: 'language', guests: true, page: async () => (await import('./language-page.tsx')).LanguagePage },
    { path: 'voice', page: async () => (await import('./voice/voice-page.tsx')).VoiceSettingsPage },
  ],
};
