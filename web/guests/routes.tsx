/*
 * Registers the standalone /invite page, whose module is imported only when page() is called.
 */
import type { FeaturePages } from '#web/foundation/feature.ts';

export const routes: FeaturePages = {
  standalone: [
    {
      path: '/invite',
      page: async () => (await import('./invite/invite-page.tsx')).InvitePage,
      needs: 'who',
    },
  ],
};
