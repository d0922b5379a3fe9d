import type { FeaturePages } from '#web/foundation/feature.ts';

export const routes: FeaturePages = {
  pages: [
    {
      path: 'recess/trivia',
      page: async () => (await import('./questions/trivia-questions-page.tsx')).TriviaQuestionsPage,
    },
  ],
};
