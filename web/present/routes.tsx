/*
 * Lists the pages of presentations that stand alone, as pairs of a path and a loader. A loader
 * imports its page when it is called, so opening one page does not fetch the code of the others.
 */
import { presentationPaths } from '#shared/vocabulary/presentations.ts';
import type { FeaturePages, StandalonePage } from '#web/foundation/feature.ts';

/**
 * Sets `needs` in one place, the same for whatever page is listed through it.
 */
const alone = (path: StandalonePage['path'], page: StandalonePage['page']): StandalonePage => ({
  path,
  page,
  needs: 'nothing',
});

/** Nobody there needs an account. Served by the server they have a start of their own (`web/shell/joining/start.tsx`). */
export const routes: FeaturePages = {
  standalone: [
    alone(presentationPaths.join, async () => (await import('./joining/join-page.tsx')).JoinPage),
    alone(presentationPaths.follow, async () => (await import('./joining/guest-page.tsx')).GuestPage),
    alone(
      presentationPaths.slideWindow,
      async () => (await import('./screens/slide-window-page.tsx')).SlideWindowPage,
    ),
    alone(
      presentationPaths.phoneDisplay,
      async () => (await import('./screens/display-page.tsx')).DisplayPage,
    ),
  ],
};
