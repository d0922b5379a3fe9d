/*
 * Maps two paths to their pages, and imports each page's module when its `page` function is
 * called.
 */
import type { FeaturePages } from '#web/foundation/feature.ts';

export const routes: FeaturePages = {
  pages: [
    { path: 'approvals', page: async () => (await import('./record/approvals-page.tsx')).ApprovalsPage },
    {
      path: 'approval-types',
      page: async () => (await import('./types/approval-types-page.tsx')).ApprovalTypesPage,
    },
  ],
};
