/*
 * Declares two routes whose pages are imported only when opened: the settings page, and a
 * standalone popup page that needs nothing.
 */
import type { FeaturePages } from '#web/foundation/feature.ts';

export const routes: FeaturePages = {
  pages: [
    {
      path: 'notifications',
      guests: true,
      page: async () => (await import('./settings/notifications-page.tsx')).NotificationsPage,
    },
  ],
  standalone: [
    {
      path: '/popup',
      needs: 'nothing',
      page: async () => (await import('./delivery/popup-window-page.tsx')).PopupWindowPage,
    },
  ],
};
