import { joinPaths, tvPath } from '#shared/vocabulary/boards.ts';
import type { FeaturePages } from '#web/foundation/feature.ts';

const joinPage = async () => (await import('./joining/join-board-page.tsx')).JoinBoardPage;

export const routes: FeaturePages = {
  pages: [
    { path: 'lumra', page: async () => (await import('./list/boards-page.tsx')).LumraPage },
    {
      path: 'lumra/:id',
      full: true,
      page: async () => (await import('./screen/board-page.tsx')).BoardPage,
    },
  ],
  // Nobody there has an account, or is asked for one. Served by the server they have a start of their own (`web/shell/joining/start.tsx`).
  standalone: [
    ...joinPaths.map((path) => ({ path, page: joinPage, needs: 'nothing' }) as const),
    { path: tvPath, page: async () => (await import('./tv/tv-page.tsx')).TvPage, needs: 'nothing' },
  ],
};
