import type { FrameParts } from '#web/foundation/feature.ts';
import { afterStart, onDemand } from '#web/foundation/on-demand.tsx';

export const parts: FrameParts = {
  // It would only stand in the way of the page's first second.
  IntroLauncher: afterStart(onDemand(async () => (await import('./intro/intro-dialog.tsx')).IntroLauncher)),
};
