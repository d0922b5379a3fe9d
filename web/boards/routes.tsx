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
  // Nobody there has an account, or is asked for one.
  standalone: [
    { path: '/j/:key', page: joinPage, needs: 'nothing' },
    { path: '/lumra-join', page: joinPage, needs: 'nothing' },
  ],
};
