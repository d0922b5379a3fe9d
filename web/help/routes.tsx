import type { FeaturePages, PageRoute } from '#web/foundation/feature.ts';

const helpPage: PageRoute['page'] = async () => (await import('./help-page.tsx')).HelpPage;
const publicPage = async () => (await import('./visitors-page/public-help-page.tsx')).PublicHelpPage;

export const routes: FeaturePages = {
  pages: [
    // Guests find it in their menu, too.
    { path: 'help', page: helpPage, guests: true },
    { path: 'help/a/:slug', page: helpPage, guests: true },
    {
      path: 'help/tutorials',
      page: async () => (await import('./material/tutorials-page.tsx')).TutorialsPage,
    },
    {
      path: 'support-access',
      page: async () => (await import('./visits/support-access-page.tsx')).SupportAccessPage,
    },
    {
      path: 'support',
      page: async () => (await import('./console/support-console-page.tsx')).SupportConsolePage,
    },
  ],
  // For everyone. Served by the server it has a start of its own (`visitors-page/start.tsx`).
  standalone: [
    { path: '/help', page: publicPage, needs: 'nothing' },
    { path: '/help/a/:slug', page: publicPage, needs: 'nothing' },
  ],
};
