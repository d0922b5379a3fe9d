import type { FrameParts } from '#web/foundation/feature.ts';
import { afterStart } from '#web/foundation/first-moments.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useSupportRepMe } from './console/staff/queries.ts';

export const parts: FrameParts = {
  SupportBanner: afterStart(
    onDemand(async () => (await import('./visits/support-banner.tsx')).SupportBanner),
  ),
  useSupportRepMe,
  // It would only stand in the way of the page's first second.
  IntroLauncher: afterStart(onDemand(async () => (await import('./intro/intro-dialog.tsx')).IntroLauncher)),
};
