/*
 * Maps the addresses of Recess to pages, each imported only when its `page` function is called.
 */
import type { FeaturePages } from '#web/foundation/feature.ts';

export const routes: FeaturePages = {
  pages: [
    { path: 'recess', page: async () => (await import('./home/recess-page.tsx')).RecessPage },
    { path: 'recess/breathe', page: async () => (await import('./breathe/breathe-page.tsx')).BreathePage },
    {
      path: 'recess/trivia',
      // No role is asked for here: the page itself redirects.
      page: async () => (await import('./questions/trivia-questions-page.tsx')).TriviaQuestionsPage,
    },
  ],
};
